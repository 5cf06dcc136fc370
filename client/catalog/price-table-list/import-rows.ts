import type { BatchImportRow } from '../../../contract/catalog';
import { count } from '../../ui/numbers/amounts';
import {
  type ImportField,
  importFields,
  isInDollars,
  isNewProductField,
  isPrice,
  isPurchaseInPesos,
  isText,
  mayBeNegative,
  type NewProductField,
  newProductFields,
} from './fields';
import { parseNumber, withoutCurrency } from './numbers';
import { addedKey, cellKey } from './work';

const mostRows = 1000;
const barcodeForm = /^\d{1,32}$/;
const wrongBarcode = '条码必须是完整数字，请将Excel条码列保存为文本';

/** The list as it lies before the user. Rows and columns count from 0, but for the two numbers that he types. */
export interface SupplierList {
  rows: readonly (readonly string[])[];
  /** Keys of the cells that the spreadsheet holds as numbers. */
  numericCells: ReadonlySet<string>;
  mapping: ReadonlyMap<number, ImportField>;
  cellEdits: ReadonlyMap<string, string>;
  addedValues: ReadonlyMap<string, string>;
  /** From 1, as the rows are numbered on screen. */
  headerRow: number;
  firstRow: number;
  format: string;
  createsMissing: boolean;
}

export interface RowProblem {
  row: number;
  /** None where the column isn't in the list. */
  column?: number;
  message: string;
}

export interface CollectedRows {
  rows: BatchImportRow[];
  /** Where each barcode stands. */
  places: Map<string, number>;
  /** Titles and sums between the products: nothing of them is imported. */
  titles: number[];
  problems: RowProblem[];
}

/** What counts of a cell: what was typed over it, else its own text, else what was given for its field. */
function currentValue(list: SupplierList, row: number, column: number): string {
  const edit = list.cellEdits.get(cellKey(row, column));
  if (edit !== undefined) return edit;
  const text = list.rows[row]?.[column] ?? '';
  const field = list.mapping.get(column);
  if (text.trim() || !list.createsMissing || !field || !isNewProductField(field)) return text;
  return list.addedValues.get(addedKey(row, field)) ?? text;
}

/** The spreadsheet's own number; what was typed over it no longer is one. */
function isPlainNumber({ rows, numericCells, cellEdits }: SupplierList, row: number, column: number): boolean {
  const key = cellKey(row, column);
  return !cellEdits.has(key) && numericCells.has(key) && Boolean(rows[row]?.[column]?.trim());
}

/** The same as the user reads and types it: the numbers of a spreadsheet have the list's own decimal mark. */
export function shownValue(list: SupplierList, row: number, column: number): string {
  const value = currentValue(list, row, column);
  return list.format === 'ar' && isPlainNumber(list, row, column) ? value.replace('.', ',') : value;
}

/** What new products need and no column has. */
export function addedFields({ createsMissing, mapping }: SupplierList): NewProductField[] {
  if (!createsMissing) return [];
  const mapped = new Set<string>(mapping.values());
  return Object.keys(newProductFields).filter((field): field is NewProductField => !mapped.has(field));
}

function refuseUnfitColumns({ mapping }: SupplierList, added: readonly NewProductField[]): void {
  const mapped = [...mapping.values()];
  const fields = [...mapped, ...added];
  if (!fields.includes('barcode')) throw new Error('请先在表格上方选出哪一列是“商品条码”');
  if (fields.length < 2) throw new Error('除了条码，还要选出至少一列要导入的内容，例如“零售价（比索）”');
  if (fields.includes('stock') && fields.includes('inventory_delta'))
    throw new Error('“库存数量”和“库存增减”只能选一个');
  const doubled = mapped.find((field, index) => mapped.indexOf(field) < index);
  if (doubled) throw new Error(`有两列都选了“${importFields[doubled]}”，请只留一列`);
  if (fields.some(isInDollars) && fields.some(isPurchaseInPesos)) throw new Error('美元与比索进货价格请分次导入');
}

function refuseUnfitRows({ rows, headerRow, firstRow }: SupplierList): void {
  const isWhole = Number.isInteger(headerRow) && Number.isInteger(firstRow);
  if (!isWhole || headerRow < 1 || firstRow <= headerRow || firstRow > rows.length)
    throw new Error(`请检查标题行和第一行商品：商品要在标题下面，表格共 ${count(rows.length)} 行`);
}

/** Typed by the user: such a row is meant, whatever the list has in it. */
function hasTypedProduct(list: SupplierList, row: number): boolean {
  const telling: readonly NewProductField[] = ['barcode', 'name', 'retail_price'];
  const typed = [...list.mapping]
    .filter(([, field]) => telling.some((name) => name === field))
    .map(([column]) => list.cellEdits.get(cellKey(row, column)));
  const added = telling.map((field) => list.addedValues.get(addedKey(row, field)));
  return [...typed, ...added].some((text) => text?.trim());
}

/** One text across the row, or the names of the columns once more. */
function isTitle(cells: readonly string[], header: readonly string[]): boolean {
  const texts = new Set(cells.map((text) => text.trim()).filter(Boolean));
  const [only = ''] = texts;
  if (texts.size === 1) return /\p{L}{2}/u.test(only);
  return cells.length === header.length && cells.every((text, column) => text.trim() === header[column]?.trim());
}

/** Fails with what is wrong with the value; undefined for an empty one. */
function readValue(field: ImportField, text: string, isPlain: boolean, format: string): string | undefined {
  const value = text.trim();
  if (field === 'barcode') {
    if (!barcodeForm.test(value)) throw new Error(wrongBarcode);
    return value;
  }
  if (isText(field)) return value || undefined;
  const amount = isPrice(field) ? withoutCurrency(value, isInDollars(field)) : value;
  return parseNumber(amount, isPlain, format, mayBeNegative(field)) ?? undefined;
}

interface RowReader {
  list: SupplierList;
  added: readonly NewProductField[];
  problems: RowProblem[];
}

function readRow({ list, added, problems }: RowReader, row: number): Partial<BatchImportRow> {
  const values: Partial<BatchImportRow> = {};
  const take = (field: ImportField, label: string, text: string, isPlain: boolean, column?: number): void => {
    try {
      const value = readValue(field, text, isPlain, list.format);
      if (value !== undefined) values[field] = value;
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      problems.push({
        row,
        message: `第${row + 1}行，${label}：${reason}`,
        ...(column === undefined ? {} : { column }),
      });
    }
  };
  for (const [column, field] of list.mapping) {
    take(field, importFields[field], currentValue(list, row, column), isPlainNumber(list, row, column), column);
  }
  for (const field of added) {
    const text = list.addedValues.get(addedKey(row, field)) ?? '';
    if (text.trim()) take(field, newProductFields[field], text, false);
  }
  return values;
}

const sum = /^(?:(?:sub[- ]?)?total|合计|小计|总计)/i;

/** What the rows above come to: it has no code, or says "Total" in its place. */
function isSum(cells: readonly string[], barcodeColumn: number | undefined): boolean {
  const barcode = cells[barcodeColumn ?? -1] ?? '';
  return !/\d/.test(barcode) && cells.some((text) => sum.test(text.trim()));
}

/** The rows that hold products; titles and sums between them are noted down. */
function productRows(list: SupplierList, titles: number[]): number[] {
  const header = list.rows[list.headerRow - 1] ?? [];
  const [barcodeColumn] = [...list.mapping].find(([, field]) => field === 'barcode') ?? [];
  const products: number[] = [];
  for (const [row, cells] of list.rows.entries()) {
    if (row < list.firstRow - 1) continue;
    if (hasTypedProduct(list, row)) products.push(row);
    else if (cells.every((text) => !text.trim())) continue;
    else if (isTitle(cells, header) || isSum(cells, barcodeColumn)) titles.push(row);
    else products.push(row);
  }
  if (products.length === 0) throw new Error('表格里没有可以导入的商品，请检查第一行商品的行号');
  if (products.length > mostRows)
    throw new Error(`共${count(products.length)}行商品，一次最多导入 ${count(mostRows)} 行，请把表格分成几份`);
  return products;
}

/**
 * What the list says about products, row by row, with everything that is wrong in it. Fails when the columns or the rows
 * are not chosen well enough to read any of it.
 */
export function collectRows(list: SupplierList): CollectedRows {
  refuseUnfitRows(list);
  const added = addedFields(list);
  refuseUnfitColumns(list, added);
  const collected: CollectedRows = { rows: [], places: new Map(), titles: [], problems: [] };
  const { rows, places, problems } = collected;
  for (const row of productRows(list, collected.titles)) {
    const before = problems.length;
    const { barcode, ...values } = readRow({ list, added, problems }, row);
    if (problems.length > before) continue;
    const first = places.get(barcode ?? '');
    if (!barcode) problems.push({ row, message: `第${row + 1}行没有条码，请补上条码` });
    else if (first !== undefined)
      problems.push({ row, message: `第${row + 1}行的条码 ${barcode} 和第${first + 1}行重复，请只留一行` });
    else {
      places.set(barcode, row);
      rows.push({ barcode, ...values });
    }
  }
  return collected;
}
