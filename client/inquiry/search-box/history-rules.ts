import { inquiryTextCollator } from '../../ui/columns/row-order';

const searchHistoryLimit = 6;

const longestEntry = 120;

/** Words alone: what the history shows finds the same products, however it was typed. */
function cleanSearchHistoryEntry(text: unknown): string {
  return String(text ?? '')
    .normalize('NFKC')
    .replace(/[^\p{L}\p{N}\s]/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, longestEntry);
}

/** Whatever is stored there, read as a list of entries. */
export function searchHistoryEntries(stored: unknown): string[] {
  if (!Array.isArray(stored)) return [];
  return stored.map(cleanSearchHistoryEntry).filter(Boolean).slice(0, searchHistoryLimit);
}

/** The query goes to the front, once. */
export function withSearchRemembered(entries: readonly string[], query: string): string[] {
  const entry = cleanSearchHistoryEntry(query);
  if (!entry) return [...entries];
  return [entry, ...entries.filter((other) => inquiryTextCollator.compare(other, entry) !== 0)].slice(
    0,
    searchHistoryLimit,
  );
}
