import { groupThousands } from './amounts';
import { editingNumber, parseNumber } from './argentine-numbers';

/** A first group of zeros groups nothing: 0.750 is three quarters. */
const displayForm = /^-?(?!0)\d{1,3}(?:\.\d{3})+(?:,\d{0,2})?$/;

export const withoutPoints = (text: string): string => text.replaceAll('.', '');

/** A text on its way to a number: "", "-", "5," and ",5" too. */
export function isAcceptable(text: string, decimals: number): boolean {
  const parts = /^-?\d*(?:[.,](\d*))?$/.exec(text);
  return parts !== null && (parts[1] ?? '').length <= decimals;
}

/** Points between the thousands of a text that has a comma as its decimal mark or none: "-1234,5" gives "-1.234,5". */
export function groupWholePart(text: string): string {
  const [whole = '', ...decimals] = text.split(',');
  return [groupThousands(whole), ...decimals].join(',');
}

/** Where the caret stands after so many characters; grouping points don't count. */
export function caretAfter(characters: number, grouped: string): number {
  let index = 0;
  for (let counted = 0; counted < characters && index < grouped.length; index += 1) {
    if (grouped[index] !== '.') counted += 1;
  }
  return index;
}

const pointsGroup = /^-?(?!0)\d{1,3}(?:\.\d{3})+(?:,\d*)?$/;
const commasGroup = /^-?(?!0)\d{1,3}(?:,\d{3})+\.\d*$/;
/** Until a third digit follows, the last point may be the decimal mark. */
const lastPointDivides = /^-?\d{1,3}(?:\.\d{3})+\.\d{0,2}$/;

/**
 * Keys on their way to a number, as a text with a comma as its decimal mark or none; null when they make no number. The
 * first mark is taken for the decimal one until the keys after it show that it stands between thousands: "1.990,50".
 */
export function readTyped(keys: string, decimals: number): string | null {
  if (isAcceptable(keys, decimals)) return keys.replace('.', ',');
  let plain = '';
  if (pointsGroup.test(keys)) plain = withoutPoints(keys);
  else if (commasGroup.test(keys)) plain = keys.replaceAll(',', '').replace('.', ',');
  else if (lastPointDivides.test(keys)) {
    const last = keys.lastIndexOf('.');
    plain = `${withoutPoints(keys.slice(0, last))},${keys.slice(last + 1)}`;
  }
  return plain && isAcceptable(plain, decimals) ? plain : null;
}

interface Edit {
  /** What the field shows after the edit. */
  value: string;
  caret: number;
  /** The grouped text that it showed before; its points are grouping points. */
  grouped: string;
  inputType: string;
}

export interface Regrouped {
  text: string;
  caret: number;
}

/**
 * The edited text without the grouping points that stood in the field before. What the user put in keeps its place and
 * its marks, so that a point typed or pasted there can be told from a grouping point.
 */
function splitEdit({ value, caret, grouped }: Edit): { before: string; inserted: string; after: string } {
  const longestAfter = Math.min(grouped.length, value.length - caret);
  let after = 0;
  while (after < longestAfter && value.at(-1 - after) === grouped.at(-1 - after)) after += 1;
  const longestBefore = Math.min(grouped.length - after, caret);
  let before = 0;
  while (before < longestBefore && value[before] === grouped[before]) before += 1;
  return {
    before: withoutPoints(value.slice(0, before)),
    inserted: value.slice(before, value.length - after),
    after: withoutPoints(value.slice(value.length - after)),
  };
}

/**
 * The text after the edit with its points where they belong, and the caret after the same digit; null when refused.
 * `typeAtEnd` answers what a text becomes with further keys at its end.
 */
export function regroup(
  edit: Edit,
  decimals: number,
  typeAtEnd: (shown: string, added: string) => string | null,
): Regrouped | null {
  const { before, inserted, after } = splitEdit(edit);
  let plain: string | null;
  if (edit.inputType === 'insertFromPaste') plain = readPasted(before + inserted + after, decimals);
  else if (inserted && !after) plain = typeAtEnd(before, inserted);
  else plain = before + inserted.replace('.', ',') + after;
  if (plain === null || !isAcceptable(plain, decimals)) return null;
  const text = groupWholePart(plain);
  const caret = caretAfter(plain.length - after.length, text);
  // The deleted grouping point is back: the caret goes past it, else the key would do nothing for ever.
  const skipped = edit.inputType === 'deleteContentForward' && text[caret] === '.' ? 1 : 0;
  return { text, caret: caret + skipped };
}

/** A pasted number in either convention as editing text; null when it is no number. */
function readPasted(text: string, decimals: number): string | null {
  const trimmed = text.trim();
  if (displayForm.test(trimmed)) return withoutPoints(trimmed);
  if (!trimmed.includes('.') && isAcceptable(trimmed, decimals)) return trimmed;
  const number = parseNumber(trimmed);
  return number === null ? null : editingNumber(number);
}
