/** What terminals call the kinds of code, in capitals and without signs. */

const barcodes: ReadonlySet<string> = new Set([
  ...['EAN13', 'EAN8', 'UPCA', 'UPCE', 'UPCE0', 'UPCE1'],
  ...['CODE128', 'GS1128', 'CODE93', 'CODE39', 'CODE11', 'CODABAR'],
  ...['ITF', 'I25', 'INTERLEAVED2OF5', 'MSI', 'MSIPLESSEY'],
  ...['DATABAR', 'GS1DATABAR', 'DATABARLIMITED', 'DATABAREXPANDED', 'RSS14'],
]);
/**
 * Kept apart from the barcodes because receiveHardwareScan ignores these while QR reading is
 * switched off.
 */
const qrCodes: ReadonlySet<string> = new Set(['QR', 'QRCODE']);

/**
 * 'ean-13' becomes 'EAN13' and gives 'barcode'; 'QR_Code' becomes 'QRCODE' and gives 'qr'.
 * Anything but a string becomes empty, matches neither set and gives null.
 */
export function symbologyOf(type: unknown): 'barcode' | 'qr' | null {
  const name = typeof type === 'string' ? type.toUpperCase().replace(/[^A-Z\d]/g, '') : '';
  if (qrCodes.has(name)) return 'qr';
  return barcodes.has(name) ? 'barcode' : null;
}
