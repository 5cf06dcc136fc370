import type { ScanFrame } from './barcode-reading/services';
import type { ScanTarget } from './services';

/** The till also takes the short codes of goods that are weighed. */
const codeRules: Partial<Record<ScanTarget, RegExp>> = { outage: /^\d{1,15}$/ };
const productCode = /^\d{6,32}$/;

/** Two products in the picture: nobody knows which one is meant. */
export function validatedBarcodeFrameCodes({ codes }: Pick<ScanFrame, 'codes'>, target: ScanTarget): string[] {
  const different = [...new Set(codes.map((code) => code.trim()))];
  const [code = ''] = different;
  return different.length === 1 && (codeRules[target] ?? productCode).test(code) ? [code] : [];
}
