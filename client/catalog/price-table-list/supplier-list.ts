import { plainSigns } from '../../ui/numbers/plain-signs';
import {
  type ImportField,
  isInDollars,
  isNewProductField,
  isPrice,
  type NewProductField,
  newProductFields,
} from './fields';
import { formatOf, withoutCurrency } from './numbers';
import { addedKey, cellKey } from './work';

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
  /** Whose new prices can't be true: some suppliers write 1,00 for what is out of stock. */
  unbelievedRows?: ReadonlySet<number>;
}

/** What counts of a cell: what was typed over it, else its own text, else what was given for its field. */
export function currentValue(list: SupplierList, row: number, column: number): string {
  const edit = list.cellEdits.get(cellKey(row, column));
  if (edit !== undefined) return edit;
  const text = list.rows[row]?.[column] ?? '';
  const field = list.mapping.get(column);
  if (text.trim() || !list.createsMissing || !field || !isNewProductField(field)) return text;
  return list.addedValues.get(addedKey(row, field)) ?? text;
}

/** The spreadsheet's own number; what was typed over it no longer is one. */
export function isPlainNumber({ rows, numericCells, cellEdits }: SupplierList, row: number, column: number): boolean {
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

/** The prices that are written as text: they tell which marks the list uses, and its sizes don't. */
export function writtenPrices(list: SupplierList): string[] {
  const columns = [...list.mapping].filter(([, field]) => isPrice(field));
  return list.rows.flatMap((_, row) =>
    columns
      .filter(([column]) => !isPlainNumber(list, row, column))
      .map(([column, field]) => withoutCurrency(currentValue(list, row, column), isInDollars(field))),
  );
}

/** How each column writes its numbers: "1.5" litres may stand beside a price of "1.460". */
export function columnFormats(list: SupplierList): Map<number, string> {
  const written = (column: number): string[] =>
    list.rows.flatMap((cells, row) =>
      isPlainNumber(list, row, column) ? [] : [plainSigns(cells[column] ?? '').trim()],
    );
  return new Map(
    [...list.mapping].map(([column, field]) => [
      column,
      isPrice(field) ? list.format : formatOf(written(column), list.format),
    ]),
  );
}
