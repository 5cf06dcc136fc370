import type { SalesDocuments } from '../../../contract/sales';

/** What the receipts are narrowed to: any number of registers, cashiers and ways of paying at once. */

export const filterKinds = ['register', 'operator', 'payment_method'] as const;
export type FilterKind = (typeof filterKinds)[number];

/** Codes, in the order in which they were chosen. */
type FilterChoices = Readonly<Record<FilterKind, readonly string[]>>;

export const noChoices: FilterChoices = { register: [], operator: [], payment_method: [] };

export const mostChoices: Readonly<Record<FilterKind, number>> = { register: 50, operator: 50, payment_method: 15 };
const longestQuery = 4000;

export const onlyOne = '服务器暂时只能每类选一项，请减少后再试';
const tooLong = '选择的内容太多，请减少几项后重试。';
const otherFilters = '服务器没有按所选条件筛选，请重新查询';

/** One code as it is, several as the JSON text of their sorted list: so they are sent, and sent back. */
export function joinedCodes(codes: readonly string[]): string {
  return codes.length > 1 ? JSON.stringify([...codes].sort()) : (codes[0] ?? '');
}

const hasLists = (choices: FilterChoices): boolean => filterKinds.some((kind) => choices[kind].length > 1);

/** Throws with a message for the user when the server couldn't read it. */
export function writeChoices(
  query: URLSearchParams,
  choices: FilterChoices,
  areListsSupported: boolean,
): URLSearchParams {
  if (!areListsSupported && hasLists(choices)) throw new Error(onlyOne);
  const sent = filterKinds.map((kind) => [kind, joinedCodes(choices[kind])] as const);
  if (sent.reduce((length, [, text]) => length + text.length, 0) > longestQuery) throw new Error(tooLong);
  for (const [kind, text] of sent) {
    if (text) query.set(kind, text);
    else query.delete(kind);
  }
  return query;
}

/** Refuses receipts that were chosen by other lists than those that were sent. */
export function assertApplied(choices: FilterChoices, applied: Partial<SalesDocuments['applied_filters']> = {}): void {
  if (hasLists(choices) && filterKinds.some((kind) => applied[kind] !== joinedCodes(choices[kind]))) {
    throw new Error(otherFilters);
  }
}
