import { LINEAR_BARCODE_FORMATS, type ReadInputBarcodeFormat, type ReadResult } from 'zxing-wasm/reader';
import type { BarcodeDetection, BarcodeReadOptions } from '../barcode-reading/services';

/** The engine's names of the formats that a scanner may ask for. */
const formatNames: Readonly<Record<string, ReadInputBarcodeFormat>> = {
  ean_13: 'EAN13',
  ean_8: 'EAN8',
  upc_a: 'UPCA',
  upc_e: 'UPCE',
  code_128: 'Code128',
  code_39: 'Code39',
  code_93: 'Code93',
  codabar: 'Codabar',
  itf: 'ITF',
  qr_code: 'QRCode',
  data_matrix: 'DataMatrix',
  aztec: 'Aztec',
  pdf417: 'PDF417',
};

/** Bars that few lines of the picture agree on are often read wrong. */
export const fewestLines = 4;

export function engineFormats(formats: readonly string[]): ReadInputBarcodeFormat[] {
  const names = formats.map((format) => {
    const name = formatNames[format.trim().toLowerCase()];
    if (!name) throw new Error(`Unsupported barcode format: ${format}`);
    return name;
  });
  return [...new Set(names)];
}

/** Null when the engine is too unsure of what it has read. */
export function detectionOf(
  result: ReadResult,
  asked: readonly ReadInputBarcodeFormat[],
  { geometry = false, includeFormat = false }: BarcodeReadOptions,
): BarcodeDetection | null {
  if (!isCertain(result)) return null;
  const { topLeft, topRight, bottomRight, bottomLeft } = result.position;
  const cornerPoints = [topLeft, topRight, bottomRight, bottomLeft].map(({ x, y }) => ({ x, y }));
  if (geometry && !cornerPoints.every(({ x, y }) => Number.isFinite(x) && Number.isFinite(y))) return null;
  return {
    rawValue: codeOf(result, asked),
    ...(includeFormat ? { format: result.format } : {}),
    ...(geometry ? { cornerPoints } : {}),
  };
}

function isCertain({ isValid, error, format, lineCount }: ReadResult): boolean {
  const isLinear = (LINEAR_BARCODE_FORMATS as readonly string[]).includes(format);
  return isValid && !error && (!isLinear || lineCount >= fewestLines);
}

/** The digits as they stand under the bars: the engine tells the short retail codes in their long form. */
function codeOf({ text, format, extra }: ReadResult, asked: readonly ReadInputBarcodeFormat[]): string {
  const short = asked.includes('UPCE') && extra ? String(JSON.parse(extra).UPCE ?? '') : '';
  if (/^\d{8}$/.test(short)) return short;
  return asked.includes('UPCA') && format === 'EAN13' && /^0\d{12}$/.test(text) ? text.slice(1) : text;
}
