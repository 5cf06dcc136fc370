import { isBarcode } from '../../core/values/barcode';
import { plainSigns } from '../../ui/numbers/plain-signs';
import { type ImportField, isInDollars, isPrice, isText, mayBeNegative } from './fields';
import { parseNumber, withoutCurrency } from './numbers';

const wrongBarcode = '条码必须是完整数字，请将Excel条码列保存为文本';

const longestPrintedCode = 14;

/** Lists print codes in groups, as they stand below the bars: "7 790000 000003". Longer ones are several codes. */
export function codeIn(text: string): string {
  const code = plainSigns(text).trim();
  const joined = code.replace(/(?<=\d)\s+(?=\d)/g, '');
  return joined.length > longestPrintedCode ? code : joined;
}

/** Fails with what is wrong with the value; undefined for an empty one. */
export function readValue(field: ImportField, text: string, isPlain: boolean, format: string): string | undefined {
  if (field === 'barcode') {
    const code = codeIn(text);
    if (!isBarcode(code)) throw new Error(wrongBarcode);
    return code;
  }
  if (isText(field)) return text.trim() || undefined;
  const amount = isPrice(field) ? withoutCurrency(text, isInDollars(field)) : plainSigns(text);
  return parseNumber(amount, isPlain, format, mayBeNegative(field)) ?? undefined;
}
