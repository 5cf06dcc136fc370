import type { InquiryRow } from '../../contract/inquiry';
import type { InquirySearchMode } from './services';

/** Finds products in a catalogue that is held in memory. */

/** The form in which texts are compared: Jamón, jamon and JAMÓN are the same. */
export function normalizeWindowsMarketQuery(text: unknown): string {
  return String(text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .trim()
    .toUpperCase();
}

/**
 * The texts of the list that was searched last. To make them ready takes far longer than to search them, so a row's text
 * is kept for as long as the same words stand at its place, be it in a list that was read anew.
 */
const known: { texts: string[]; fields: unknown[] } = { texts: [], fields: [] };
const fieldCount = 7;
/** In the place of a value that may change within: the row's text is made anew each time. */
const changeable = Symbol('changeable');

function isUnchanged(row: InquiryRow, fields: readonly unknown[], first: number): boolean {
  return (
    fields[first] === row.name &&
    fields[first + 1] === row.additional_info &&
    fields[first + 2] === row.short_name &&
    fields[first + 3] === row.specification &&
    fields[first + 4] === row.unit &&
    fields[first + 5] === row.category &&
    fields[first + 6] === row.subcategory
  );
}

function remember(row: InquiryRow, place: number): void {
  const { name, additional_info, short_name, specification, unit, category, subcategory } = row;
  const values: unknown[] = [name, additional_info, short_name, specification, unit, category, subcategory];
  const present = values.filter((value) => value !== null && value !== undefined);
  known.texts[place] = normalizeWindowsMarketQuery(present.join(' '));
  for (const [index, value] of values.entries()) {
    known.fields[place * fieldCount + index] = typeof value === 'object' && value !== null ? changeable : value;
  }
}

function searchTexts(rows: readonly InquiryRow[]): readonly string[] {
  const { texts, fields } = known;
  for (let place = 0; place < rows.length; place++) {
    const row = rows[place];
    if (row && (place >= texts.length || !isUnchanged(row, fields, place * fieldCount))) remember(row, place);
  }
  texts.length = rows.length;
  fields.length = rows.length * fieldCount;
  return texts;
}

const isCode = (value: unknown, code: string): boolean =>
  value !== null && value !== undefined && String(value).trim() === code;

/** The rows that a query finds, in the order of the list; all of them for an empty query. */
export function filterWindowsMarketRows(
  rows: readonly InquiryRow[],
  query: string,
  mode: InquirySearchMode = 'keyword',
): InquiryRow[] {
  const needle = normalizeWindowsMarketQuery(query);
  if (!needle) return [...rows];
  const code = query.trim();
  if (mode === 'barcode') return rows.filter(({ barcode }) => String(barcode) === code);
  if (mode === 'internal') return rows.filter((row) => isCode(row.internal_code, code) || isCode(row.source_row, code));
  const words = [...new Set(needle.split(/\s+/))];
  const texts = searchTexts(rows);
  return rows.filter((_, place) => {
    const text = texts[place] ?? '';
    return words.every((word) => text.includes(word));
  });
}
