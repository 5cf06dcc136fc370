/** Ids come as numbers and as texts. */
export const isSameId = (one: unknown, other: unknown): boolean => String(one ?? '') === String(other ?? '');
