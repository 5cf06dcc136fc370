import type { InquiryRow } from '../../../contract/inquiry';
import { withoutAccents } from '../../core/values/folded-name';
import type { InquirySearchMode } from '../services';
import { finish, type Steps, stepSize } from './steps';

/** Finds products in a catalogue that is held in memory. */

/** The form in which texts are compared: Jamón, jamon and JAMÓN are the same. */
function normalizeWindowsMarketQuery(text: unknown): string {
  return withoutAccents(String(text ?? ''))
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

/** All of them as one, a line each, which is searched several times faster. */
interface JoinedTexts {
  text: string;
  /** Where the line of each product ends. */
  ends: Uint32Array;
}
/** Null while they change. */
let joined: JoinedTexts | null = null;

function joinTexts(texts: readonly string[]): JoinedTexts {
  const ends = new Uint32Array(texts.length);
  let end = 0;
  for (const [place, text] of texts.entries()) {
    end += text.length + 1;
    ends[place] = end;
  }
  return { text: texts.join('\n'), ends };
}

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
export function* searchTextsInSteps(rows: readonly InquiryRow[]): Steps {
  if (rows === readyFor) return;
  preparations += 1;
  const preparation = preparations;
  for (let place = 0; place < rows.length; place++) {
    const row = rows[place];
    const before = known.rows[place];
    if (row === before || row === undefined) continue;
    readyFor = null;
    if (!before || !saysTheSame(row, before)) {
      known.texts[place] = searchText(row);
      joined = null;
    }
    known.rows[place] = row;
    if (place % stepSize === 0) yield;
  }
  if (known.rows.length !== rows.length) joined = null;
  known.rows.length = rows.length;
  known.texts.length = rows.length;
  // Another list may have been searched between two steps.
  readyFor = preparation === preparations ? rows : null;
  if (readyFor) joined ??= joinTexts(known.texts);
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
  finish(searchTextsInSteps(rows));
  return rowsHaving(rows, [...new Set(needle.split(/\s+/))]);
}

/** The longest word is the rarest: only where it stands the others are looked for. */
function rowsHaving(rows: readonly InquiryRow[], words: readonly string[]): InquiryRow[] {
  const [rarest = '', ...others] = words.toSorted((one, other) => other.length - one.length);
  const { text, ends } = joined ?? joinTexts(known.texts);
  const found: InquiryRow[] = [];
  let place = 0;
  for (let at = text.indexOf(rarest); at >= 0; at = text.indexOf(rarest, ends[place - 1])) {
    while ((ends[place] ?? at + 1) <= at) place++;
    const row = rows[place];
    if (row && others.every((word) => known.texts[place]?.includes(word))) found.push(row);
    place++;
    if (place >= ends.length) break;
  }
  return found;
}
