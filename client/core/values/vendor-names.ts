/**
 * Names of older sales software that the shop's computer may mention in its messages and that nobody needs to read. Words
 * in Latin letters are found in any case, and with any room between them.
 */
const vendorNames: readonly string[] = [];

const neutralName = '原收银系统';

const escaped = (word: string): string => word.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

export function withoutVendorNames(text: string, names = vendorNames): string {
  if (names.length === 0) return text;
  const patterns = names.map((name) => name.trim().split(/\s+/).map(escaped).join('\\s*'));
  return text.replace(new RegExp(patterns.join('|'), 'gi'), neutralName);
}
