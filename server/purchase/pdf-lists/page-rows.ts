import { type Amount, amountsIn, numbersOf } from './amounts';
import { codeColumn } from './code-column';
import { findHeads, type ListHead } from './headings';
import { centreOf, type PageText } from './page-texts';

export interface ListItem {
  page: number;
  code: string;
  name: string;
  /** What further columns say. */
  detail: string;
  unitsPerBox: number;
  /** Boxes that have to be taken for this price. */
  boxCount: number;
  price: number;
  originalPrice: number | null;
}

export interface UnreadLine {
  page: number;
  text: string;
}

export interface PageRows {
  items: ListItem[];
  unread: UnreadLine[];
  /** For a next page without headings. */
  heads: readonly ListHead[];
}

/** What lies between one code and the next. */
interface Row {
  /** Empty for a line without one. */
  code: string;
  /** Of the code. */
  left: number;
  middle: number;
  height: number;
  texts: PageText[];
  amounts: Amount[];
}

const longestText = 200;
const mostNameLines = 4;

/** The articles of a page, whose texts are in the order in which they were drawn: row after row, in each list by itself. */
export function readPageRows(texts: readonly PageText[], page: number, formerHeads: readonly ListHead[]): PageRows {
  const own = findHeads(texts);
  const heads = own.length > 0 ? own : formerHeads.map((head) => ({ ...head, top: Number.NEGATIVE_INFINITY }));
  const rows: PageRows = { items: [], unread: [], heads };
  for (const head of heads) {
    const inList = texts.filter((text) => headOf(text, heads) === head);
    for (const row of rowsOf(inList, codeColumn(inList, head), head)) {
      const item = itemOf(row, head, page);
      if (item) rows.items.push(item);
      else if (isArticle(row)) rows.unread.push({ page, text: lineOf(row) });
    }
  }
  return rows;
}

/** The nearest above it. */
function headOf(text: PageText, heads: readonly ListHead[]): ListHead | undefined {
  const above = heads.filter(
    ({ left, right, top }) => text.left >= left && text.left < right && text.middle > top + 0.9 * text.height,
  );
  return above.reduce<ListHead | undefined>((best, head) => (best && best.top >= head.top ? best : head), undefined);
}

function rowsOf(texts: readonly PageText[], hasCode: (text: PageText) => boolean, head: ListHead): Row[] {
  const rows: Row[] = [];
  let row: Row | undefined;
  for (const text of texts) {
    if (hasCode(text)) {
      const [code = ''] = text.text.split(/\s/, 1);
      row = emptyRow(text, code);
      rows.push(row);
      add(row, { ...text, text: text.text.slice(code.length).trim() }, head);
    } else {
      if (!row || !reaches(row, text)) {
        row = emptyRow(text);
        rows.push(row);
      }
      add(row, text, head);
    }
  }
  return rows;
}

const emptyRow = ({ left, middle, height }: PageText, code = ''): Row => ({
  ...{ code, left: code ? left : Number.NEGATIVE_INFINITY, middle, height },
  texts: [],
  amounts: [],
});

/**
 * Names may take several lines. After the numbers nothing belongs to the row but what stands beside it. What stands before a code
 * belongs to the next one.
 */
function reaches({ middle, left, height, amounts, code }: Row, text: PageText): boolean {
  if (text.right < left) return false;
  const isName = code !== '' && amounts.length === 0;
  // A narrow column breaks its prices after the "$".
  const lines = isName ? mostNameLines : amountsIn(text).length > 0 ? 1.25 : 0.9;
  return Math.abs(text.middle - middle) < lines * height;
}

function add(row: Row, text: PageText, head: ListHead): void {
  if (text.text === '' || text.text === '$') return;
  const amounts = isBelowName(text, head) ? [] : amountsIn(text);
  if (amounts.length > 0) row.amounts.push(...amounts);
  else row.texts.push(text);
}

/** A name may have a line with nothing but a number. */
function isBelowName(text: PageText, { columns }: ListHead): boolean {
  const index = columns.findIndex(({ kind }) => kind === 'name');
  const [before, name] = [columns[index - 1], columns[index]];
  return name !== undefined && centreOf(text) < name.right && centreOf(text) > (before?.right ?? name.left);
}

function itemOf(row: Row, head: ListHead, page: number): ListItem | undefined {
  if (row.code === '') return undefined;
  const columns = head.columns.filter(({ kind }) => kind !== 'code' && kind !== 'name');
  const amounts = row.amounts.toSorted((one, other) => one.centre - other.centre);
  const { name, detail } = wordsOf(row, head);
  const numbers = numbersOf(amounts, columns);
  if (!numbers?.price || name === '') return undefined;
  // In a narrow list the longest names touch the number behind them.
  const hasUnits = numbers.units !== undefined || columns.every(({ kind }) => kind !== 'units');
  const touching = hasUnits ? null : /^(.+)\s(\d{1,4})$/.exec(name);
  return {
    page,
    code: row.code,
    name: (touching?.[1] ?? name).slice(0, longestText),
    detail: detail.slice(0, longestText),
    unitsPerBox: numbers.units ?? Number(touching?.[2] ?? 1),
    boxCount: Number(/\bMIN(?:IMO)?\.?\s*(\d{1,3})\s*(?:BULTO|CAJA)/i.exec(`${name} ${detail}`)?.[1] ?? 1),
    price: numbers.price,
    originalPrice: numbers.original ?? null,
  };
}

/** Texts right of the name's column, or left of it, stand in columns of their own. */
function wordsOf({ texts }: Row, { columns }: ListHead): { name: string; detail: string } {
  const others = columns.filter(({ kind }) => kind === 'other');
  const isDetail = ({ left, right }: PageText): boolean =>
    others.some((column) => left < column.right && right > column.left);
  const named = texts.filter((text) => !isDetail(text));
  const join = (parts: readonly PageText[]): string => parts.map(({ text }) => text).join(' ');
  return { name: join(named), detail: join(texts.filter((text) => !named.includes(text))) };
}

/** Titles and page numbers are none; a price is, also without a code. */
const isArticle = ({ code, texts, amounts }: Row): boolean =>
  code === '' ? amounts.some(({ text }) => /\d[.,]\d{2,3}(?!\d)/.test(text)) : texts.length + amounts.length > 0;

const lineOf = ({ code, texts, amounts }: Row): string =>
  [code, ...texts.map(({ text }) => text), ...amounts.map(({ text }) => text)].join(' ').trim().slice(0, longestText);
