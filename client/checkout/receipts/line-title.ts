import type { CheckoutReceiptLine } from '../../../contract/checkout';

/** Names often end in the size already, and sizes in zeros that take room on the paper. */

/** Control characters would steer the printer. */
export const cleaned = (text: unknown, longest: number): string =>
  String(text ?? '')
    .replace(/\p{Cc}/gu, ' ')
    .trim()
    .slice(0, longest);

const withoutBlanks = (text: string): string => text.replace(/\s/g, '').toLowerCase();

/** "ACEITE 1.5L" for the name "ACEITE" or "ACEITE 1.500L" with the size "1.500" and the unit "L". */
export function receiptLineTitle(item: Pick<CheckoutReceiptLine, 'name' | 'specification' | 'unit'>): string {
  const name = cleaned(item.name, 180);
  const specification = cleaned(item.specification, 80);
  const unit = cleaned(item.unit, 20);
  const long = withUnit(specification, unit);
  const short = withUnit(withoutLastZeros(specification), unit);
  if (startOfEnding(name, short) !== null) return name;
  const start = startOfEnding(name, long);
  return start === null ? [name, short].filter(Boolean).join(' ') : name.slice(0, start) + short;
}

const withUnit = (text: string, unit: string): string =>
  text && withoutBlanks(text).includes(withoutBlanks(unit)) ? text : text + unit;

/** "1.500KG" as "1.5KG", "2,00 L" as "2 L". */
function withoutLastZeros(specification: string): string {
  const [, whole, mark, decimals = '', tail] = /^(\d+)([.,])(\d+)([^\d.,]*)$/.exec(specification) ?? [];
  if (whole === undefined) return specification;
  const left = decimals.replace(/0+$/, '');
  return whole + (left && mark + left) + tail;
}

/** Where the name's end begins that reads like this size; null when it ends otherwise: "11.5L" is not "1.5L". */
function startOfEnding(name: string, size: string): number | null {
  const wanted = withoutBlanks(size);
  let start = name.length;
  for (let found = ''; found !== wanted; found = withoutBlanks(name.slice(start))) {
    if (start === 0 || found.length > wanted.length) return null;
    start -= 1;
  }
  return /^\d/.test(wanted) && /[\d.,]/.test(name[start - 1] ?? '') ? null : start;
}
