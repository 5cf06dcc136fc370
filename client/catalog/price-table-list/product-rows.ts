import { codeIn, readValue } from './cell-values';
import { type ImportField, importFields, isPrice, isText } from './fields';
import { withoutCurrency } from './numbers';
import { currentValue, isPlainNumber, type SupplierList } from './supplier-list';
import { addedKey, cellKey } from './work';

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
  return codeIn(text ?? '');
}

/** A wholesaler's own number, a title, a date or a row of zeros is none. A spoilt one was a code, and is to be mended. */
const isMeantAsBarcode = (text: string): boolean =>
  shortened.test(text) || (/[1-9]/.test(text) && /^[\d.,]+$/.test(text));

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

type Formats = ReadonlyMap<number, string>;

/** What keeps a number from being taken; nothing where it can be. A price of 0 stands for what is out of stock. */
function faultIn(list: SupplierList, formats: Formats, row: number, column: number, field: ImportField): string {
  const text = currentValue(list, row, column).trim();
  if (isPrice(field) && text && !/\p{Nd}/u.test(text)) return `没有价格，写的是“${text}”`;
  try {
    const value = readValue(field, text, isPlainNumber(list, row, column), formats.get(column) ?? list.format);
    return isPrice(field) && Number(value) === 0 ? `${importFields[field]}是 0` : '';
  } catch {
    // Who has typed it himself is told, and can mend it where it stands.
    return list.cellEdits.has(cellKey(row, column)) ? '' : `看不懂${importFields[field]}“${text}”`;
  }
}

/** Nothing where the row has a product. */
function reasonToLeaveOut(list: SupplierList, formats: Formats, row: number): string | undefined {
  const barcode = barcodeIn(list, row);
  if (!isMeantAsBarcode(barcode)) return /[1-9\p{L}]/u.test(barcode) ? `“${barcode}”不是条码` : '没有条码';
  if (list.unbelievedRows?.has(row)) return '价格和现在相差几百倍';
  return [...list.mapping]
    .filter(([, field]) => field !== 'barcode' && !isText(field))
    .map(([column, field]) => faultIn(list, formats, row, column, field))
    .find(Boolean);
}

/** What people call the product is the longest text of its row, beside its code and its numbers. */
function nameIn({ mapping }: SupplierList, cells: readonly string[]): string {
  const texts = cells.filter((_, column) => isText(mapping.get(column) ?? 'name')).map((text) => text.trim());
  return texts.reduce((longest, text) => (text.length > longest.length ? text : longest), '');
}

/** One odd row holds up none of the others: what can't be a product of the shop is noted, and left out. */
export function productRows(list: SupplierList, formats: Formats): ProductRows {
  const found: ProductRows = { products: [], titles: [], leftOut: [] };
  for (const row of list.rows.keys()) {
    if (row < list.firstRow - 1) continue;
    const reason = reasonToLeaveOut(list, formats, row);
    if (!reason) {
      found.products.push(row);
      continue;
    }
    const cells = (list.rows[row] ?? []).map((_, column) => currentValue(list, row, column));
    if (cells.every((text) => !text.trim())) continue;
    if (isTitleOrSum(list, row, cells)) found.titles.push(row);
    else found.leftOut.push({ row, name: nameIn(list, cells), reason });
  }
  return found;
}
