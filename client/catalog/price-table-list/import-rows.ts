/*
 * Turns a supplier's list, with the user's choice of columns and his edits, into rows for the
 * import. Choices that make the list unreadable throw; a bad cell or a repeated barcode becomes a
 * problem of its row, and reading goes on. collectRows leads the way: it checks rows and columns,
 * finds the number formats, separates products from titles and left-out rows, then reads each
 * product cell by cell. The readers share one array of problems, which is also part of the result.
 */
import type { BatchImportRow } from '../../../contract/catalog';
import { count } from '../../ui/numbers/amounts';
import { readValue } from './cell-values';
import {
  type ImportField,
  importFields,
  isInDollars,
  isPurchaseInPesos,
  type NewProductField,
  newProductFields,
} from './fields';
import { undecidedPrice } from './numbers';
import { type LeftOutRow, productRows } from './product-rows';
import {
  addedFields,
  columnFormats,
  currentValue,
  isPlainNumber,
  type SupplierList,
  writtenPrices,
} from './supplier-list';
import { addedKey, cellKey } from './work';

/**
 * Counts products, so titles, sums and left-out rows don't use it up.
 */
const mostRows = 1000;

export interface RowProblem {
  /**
   * Index into the rows of the list, from zero; the messages add one.
   */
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
  leftOut: LeftOutRow[];
  /** A price of the list that may be read in two ways, where nothing in it tells which is meant. */
  undecided: string | undefined;
  problems: RowProblem[];
}

function refuseUnfitColumns({ mapping }: SupplierList, added: readonly NewProductField[]): void {
  const mapped = [...mapping.values()];
  const fields = [...mapped, ...added];
  if (!fields.includes('barcode')) throw new Error('请先在表格上方选出哪一列是“商品条码”');
  // Added columns count as well, so a barcode column with one added field is enough here.
  if (fields.length < 2) throw new Error('除了条码，还要选出至少一列要导入的内容，例如“零售价（比索）”');
  if (fields.includes('stock') && fields.includes('inventory_delta'))
    throw new Error('“库存数量”和“库存增减”只能选一个');
  // Finds a field that an earlier column has already: for barcode, price, price the third stands
  // at index 2, but indexOf gives 1.
  const doubled = mapped.find((field, index) => mapped.indexOf(field) < index);
  if (doubled) throw new Error(`有两列都选了“${importFields[doubled]}”，请只留一列`);
  if (fields.some(isInDollars) && fields.some(isPurchaseInPesos)) throw new Error('美元与比索进货价格请分次导入');
}

function refuseUnfitRows({ rows, headerRow, firstRow }: SupplierList): void {
  const isWhole = Number.isInteger(headerRow) && Number.isInteger(firstRow);
  // Both numbers count from one. With three rows a firstRow of 3 is the last that fits, and 4 is
  // refused.
  if (!isWhole || headerRow < 1 || firstRow <= headerRow || firstRow > rows.length)
    throw new Error(`请检查标题行和第一行商品：商品要在标题下面，表格共 ${count(rows.length)} 行`);
}

interface RowReader {
  list: SupplierList;
  added: readonly NewProductField[];
  formats: ReadonlyMap<number, string>;
  problems: RowProblem[];
}

/**
 * Doesn't stop at a bad cell: a row with two of them yields two problems, so the user sees both at
 * once.
 */
function readRow({ list, added, formats, problems }: RowReader, row: number): Partial<BatchImportRow> {
  const values: Partial<BatchImportRow> = {};
  const take = (field: ImportField, label: string, text: string, isPlain: boolean, column?: number): void => {
    // What the user typed himself has the form that he has chosen.
    const isOwn = column === undefined || list.cellEdits.has(cellKey(row, column));
    // The format found for a column holds for cells as the list has them. Edited cells, added
    // values and columns without a found format use the chosen one.
    const format = (!isOwn && formats.get(column)) || list.format;
    try {
      const value = readValue(field, text, isPlain, format);
      // An empty cell leaves its field out of the row altogether.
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

/**
 * When no product remains, the first left-out row serves as the example of what is wrong with the
 * chosen columns.
 */
function refuseUnfitNumber({ length }: readonly number[], [leftOut]: readonly LeftOutRow[]): void {
  if (length === 0 && leftOut)
    throw new Error(`没有可以导入的商品：第${leftOut.row + 1}行${leftOut.reason}。请检查每一列选的内容`);
  if (length === 0) throw new Error('表格里没有可以导入的商品，请检查第一行商品的行号');
  if (length > mostRows)
    throw new Error(`共${count(length)}行商品，一次最多导入 ${count(mostRows)} 行，请把表格分成几份`);
}

/**
 * What the list says about products, row by row, with everything that is wrong in it. Fails when the columns or the rows
 * are not chosen well enough to read any of it.
 */
export function collectRows(list: SupplierList): CollectedRows {
  refuseUnfitRows(list);
  const added = addedFields(list);
  refuseUnfitColumns(list, added);
  const formats = columnFormats(list);
  const { products, titles, leftOut } = productRows(list, formats);
  refuseUnfitNumber(products, leftOut);
  // An ambiguous price doesn't stop the reading; it is handed to the caller along with the rows.
  const undecided = undecidedPrice(writtenPrices(list), [...list.mapping.values()].some(isInDollars));
  const collected: CollectedRows = { rows: [], places: new Map(), titles, leftOut, undecided, problems: [] };
  // These are the same objects as in the result, so what is added below arrives there.
  const { rows, places, problems } = collected;
  for (const row of products) {
    const before = problems.length;
    const { barcode, ...values } = readRow({ list, added, formats, problems }, row);
    // One bad cell keeps the whole row out. Its barcode isn't noted either, so a later row with
    // the same code isn't called a duplicate of it.
    if (problems.length > before) continue;
    const first = places.get(barcode ?? '');
    if (!barcode) problems.push({ row, message: `第${row + 1}行没有条码，请补上条码` });
    else if (first !== undefined)
      problems.push({ row, message: `第${row + 1}行的条码 ${barcode} 和第${first + 1}行重复，请只留一行` });
    else {
      // The first row with a barcode is kept and later ones are told as problems that point back
      // to it.
      places.set(barcode, row);
      rows.push({ barcode, ...values });
    }
  }
  return collected;
}
