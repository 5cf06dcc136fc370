const digitsOf = (text: string): string => text.replace(/\D/g, '');

/**
 * What was typed or pasted into an old number that should have given way to it, such as "3" for "12,50" and "12,503".
 * Null when the text needs no help: the old number is gone, or the user took something away from it.
 */
export function insertedIntoNumber(before: string, now: string, inserted: string | null): string | null {
  if (!before || now.length <= before.length) return null;
  // A longer number in the place of a shorter one: what both have in common is chance.
  if (inserted && digitsOf(now) === digitsOf(inserted)) return null;
  let start = 0;
  while (start < before.length && before[start] === now[start]) start += 1;
  let end = 0;
  while (end < before.length - start && before.at(-1 - end) === now.at(-1 - end)) end += 1;
  return now.slice(start, now.length - end) || null;
}
