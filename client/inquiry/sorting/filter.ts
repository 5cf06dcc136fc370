import type { InquiryRow } from '../../../contract/inquiry';
import type { InquirySearchMode } from '../services';
import { finish, type Steps, stepSize } from './steps';

/** Finds products in a catalogue that is held in memory. */

/** The form in which texts are compared: Jamón, jamon and JAMÓN are the same. */
function normalizeWindowsMarketQuery(text: unknown): string {
  return String(text ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .trim()
    .toUpperCase();
}

/** A quantity is the same whether somebody writes 1,5 or 1.5. */
const comparable = (text: string): string => normalizeWindowsMarketQuery(text).replace(/(\d),(?=\d)/g, '$1.');

/**
 * The texts of the list that was searched last. To make them ready takes far longer than to search them, so they are kept
 * for the products that stand at the same places, also when the list was read anew.
 */
const known: { rows: InquiryRow[]; texts: string[] } = { rows: [], texts: [] };
/** The list for which all of them are ready: it is replaced when something in it changes. */
let readyFor: readonly InquiryRow[] | null = null;
let preparations = 0;

/** A changed product is another record; one that says the same may come from another reading of the list. */
const saysTheSame = (one: InquiryRow, other: InquiryRow): boolean =>
  one.name === other.name &&
  one.additional_info === other.additional_info &&
  one.short_name === other.short_name &&
  one.specification === other.specification &&
  one.unit === other.unit &&
  one.category === other.category &&
  one.subcategory === other.subcategory;

function searchText({ name, additional_info, short_name, specification, unit, category, subcategory }: InquiryRow) {
  const words: unknown[] = [name, additional_info, short_name, specification, unit, category, subcategory];
  return comparable(words.filter((word) => word !== null && word !== undefined).join(' '));
}

/** Makes the texts ready; must have been done to the end before they are searched. */
export function* searchTextsInSteps(rows: readonly InquiryRow[]): Steps<readonly string[]> {
  if (rows === readyFor) return known.texts;
  preparations += 1;
  const preparation = preparations;
  for (let place = 0; place < rows.length; place++) {
    const row = rows[place];
    const before = known.rows[place];
    if (row === before || row === undefined) continue;
    readyFor = null;
    if (!before || !saysTheSame(row, before)) known.texts[place] = searchText(row);
    known.rows[place] = row;
    if (place % stepSize === 0) yield;
  }
  known.rows.length = rows.length;
  known.texts.length = rows.length;
  // Another list may have been searched between two steps.
  readyFor = preparation === preparations ? rows : null;
  return known.texts;
}

const isCode = (value: unknown, code: string): boolean =>
  value !== null && value !== undefined && String(value).trim() === code;

/** The rows that a query finds, in the order of the list; all of them for an empty query. */
export function filterWindowsMarketRows(
  rows: readonly InquiryRow[],
  query: string,
  mode: InquirySearchMode = 'keyword',
): InquiryRow[] {
  const needle = comparable(query);
  if (!needle) return [...rows];
  const code = query.trim();
  if (mode === 'barcode') return rows.filter(({ barcode }) => String(barcode) === code);
  if (mode === 'internal') return rows.filter((row) => isCode(row.internal_code, code) || isCode(row.source_row, code));
  const words = [...new Set(needle.split(/\s+/))];
  const texts = finish(searchTextsInSteps(rows));
  return rows.filter((_, place) => {
    const text = texts[place] ?? '';
    return words.every((word) => text.includes(word));
  });
}
