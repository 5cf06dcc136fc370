import { isPrice } from './fields';
import { withoutCurrency } from './numbers';
import { currentValue, type SupplierList } from './supplier-list';
import { addedKey } from './work';

/** A row that can't be imported, and why. */
export interface LeftOutRow {
  row: number;
  name: string;
  reason: string;
}

export interface ProductRows {
  products: number[];
  /** Titles and sums between the products. */
  titles: number[];
  leftOut: LeftOutRow[];
}

/** What a spreadsheet has made of a long code: 7,79E+12. */
const shortened = /^\d+(?:[.,]\d+)?E\+\d+$/i;
const sum = /^(?:(?:sub[- ]?)?total|合计|小计|总计)/i;
const amount = /^-?\d[\d.,]*$/;

function columnOf(list: SupplierList, wanted: string): number | undefined {
  const [column] = [...list.mapping].find(([, field]) => field === wanted) ?? [];
  return column;
}

function barcodeIn(list: SupplierList, row: number): string {
  const column = columnOf(list, 'barcode');
  const text = column === undefined ? list.addedValues.get(addedKey(row, 'barcode')) : currentValue(list, row, column);
  return text?.trim() ?? '';
}

/** A wholesaler's own number, a title, a date or a row of zeros is none. A spoilt one was a code, and is to be mended. */
const isMeantAsBarcode = (text: string): boolean =>
  shortened.test(text) || (/[1-9]/.test(text) && /^[\d.,\s]+$/.test(text));

/** One text across the row, or the names of the columns once more. */
function isHeading(cells: readonly string[], header: readonly string[]): boolean {
  const texts = new Set(cells.map((text) => text.trim()).filter(Boolean));
  const [only = ''] = texts;
  if (texts.size === 1) return /\p{L}{2}/u.test(only);
  return cells.length === header.length && cells.every((text, column) => text.trim() === header[column]?.trim());
}

/** Articles have a price or a number; what stands above or below them may have several texts. */
function isTitleOrSum(list: SupplierList, row: number, cells: readonly string[]): boolean {
  if (isMeantAsBarcode(barcodeIn(list, row))) return false;
  const barcodeColumn = columnOf(list, 'barcode');
  const hasAmount = cells.some((text, column) => column !== barcodeColumn && amount.test(withoutCurrency(text)));
  const header = list.rows[list.headerRow - 1] ?? [];
  return !hasAmount || isHeading(cells, header) || cells.some((text) => sum.test(text.trim()));
}

/** "CONSULTAR", "-": no number that was written wrongly. */
function wordForPrice(list: SupplierList, row: number): string | undefined {
  return [...list.mapping]
    .filter(([, field]) => isPrice(field))
    .map(([column]) => currentValue(list, row, column).trim())
    .find((text) => text && !/\d/.test(text));
}

/** Nothing where the row has a product. */
function reasonToLeaveOut(list: SupplierList, row: number): string | undefined {
  const barcode = barcodeIn(list, row);
  if (!isMeantAsBarcode(barcode)) return /[1-9\p{L}]/u.test(barcode) ? `“${barcode}”不是条码` : '没有条码';
  const word = wordForPrice(list, row);
  return word && `没有价格，写的是“${word}”`;
}

/** What people call the product is the longest text of its row. */
const nameIn = (cells: readonly string[]): string =>
  cells.reduce((longest, text) => (text.trim().length > longest.length ? text.trim() : longest), '');

/** One odd row holds up none of the others: what can't be a product of the shop is noted, and left out. */
export function productRows(list: SupplierList): ProductRows {
  const found: ProductRows = { products: [], titles: [], leftOut: [] };
  for (const row of list.rows.keys()) {
    if (row < list.firstRow - 1) continue;
    const reason = reasonToLeaveOut(list, row);
    if (!reason) {
      found.products.push(row);
      continue;
    }
    const cells = (list.rows[row] ?? []).map((_, column) => currentValue(list, row, column));
    if (cells.every((text) => !text.trim())) continue;
    if (isTitleOrSum(list, row, cells)) found.titles.push(row);
    else found.leftOut.push({ row, name: nameIn(cells), reason });
  }
  return found;
}
