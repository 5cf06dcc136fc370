import type { PrintedReceipt } from './receipt-printer';

/** The scanner that a handheld terminal has built in. */
interface StandIn {
  /**
   * Pulls its trigger before a code: `await standIn.scan('7793017017545')` in the console or in a test. True when the
   * page took the code. `type` is what the terminal calls the kind of code, such as "EAN-13" or "QR".
   */
  scan(value: string, type?: string): Promise<boolean>;
  /** The receipts that lie in front of its printer. */
  readonly printed: readonly PrintedReceipt[];
}

declare global {
  interface Window {
    /** What a person does with the device itself. */
    standIn?: StandIn;
  }
}

const typesByLength: Readonly<Record<number, string>> = { 8: 'EAN-8', 12: 'UPC-A', 13: 'EAN-13' };

/** Whether the page wants the codes handed over. Otherwise the terminal types them, as other scanners do. */
let isHandingOver = false;

export function setScanOptions(isWanted: boolean): { ok: true } {
  isHandingOver = isWanted;
  return { ok: true };
}

export const scanner: Pick<StandIn, 'scan'> = {
  async scan(value, type = typesByLength[value.length] ?? 'CODE-128') {
    const isTaken = (await window.VarnoSunmiHandheld?.receiveHardwareScan({ value, type })) ?? false;
    return isTaken || (!isHandingOver && typeCode(value));
  },
};

/** Into whatever has the cursor, with Enter at the end; false where nothing can be typed. */
function typeCode(code: string): boolean {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement)) return false;
  const press = (key: string): boolean =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  for (const digit of code) if (press(digit)) document.execCommand('insertText', false, digit);
  if (press('Enter')) field.form?.requestSubmit();
  return true;
}
