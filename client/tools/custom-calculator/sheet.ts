import type { CustomCalculatorColumn, CustomCalculatorOperation, CustomCalculatorRow } from '../services';

let columnsMade = 0;

/** Its number is never used again, so that no value can turn up in another column. */
function newColumn(): CustomCalculatorColumn {
  const id = `c${columnsMade}`;
  columnsMade += 1;
  return { id, op: 'add', fixed: false, configured: false };
}

const blankRow = (): CustomCalculatorRow => ({ base: '', values: {}, note: '' });

/** The formula and what it reckons with, until the page is loaded anew. */
export const sheet = {
  isOpen: false,
  showsNotes: false,
  columns: [newColumn()],
  rows: [blankRow()],
  /** To how many decimals each row is rounded; null for not at all. */
  decimals: 2 as number | null,
};

export function rowHasAnyValue({ note, base, values }: CustomCalculatorRow): boolean {
  return [note, base, ...Object.values(values)].some(Boolean);
}

export function addRow(): void {
  sheet.rows.push(blankRow());
}

export function clearRows(): void {
  sheet.rows = [blankRow()];
}

/** The values for all rows stand in the first one: they pass on to the next. */
export function deleteRow(index: number): void {
  const [deleted] = sheet.rows.splice(index, 1);
  const [first] = sheet.rows;
  if (index !== 0 || !deleted || !first) return;
  for (const { id, fixed } of sheet.columns) if (fixed) first.values[id] = deleted.values[id] ?? '';
}

export const columnWithId = (id: string): CustomCalculatorColumn | undefined =>
  sheet.columns.find((column) => column.id === id);

/** Right after the column with this id; without one it is the first. */
export function insertColumn(after?: string): void {
  const index = sheet.columns.findIndex(({ id }) => id === after);
  sheet.columns.splice(index + 1, 0, newColumn());
}

export function deleteColumn(id: string): void {
  sheet.columns = sheet.columns.filter((column) => column.id !== id);
  for (const { values } of sheet.rows) delete values[id];
}

export function chooseOperation(column: CustomCalculatorColumn, op: CustomCalculatorOperation): void {
  column.op = op;
  column.configured = true;
}

/** While one value counts for all rows, only the first row has it; afterwards each row has its own copy. */
export function switchFixed(column: CustomCalculatorColumn): void {
  const [first, ...others] = sheet.rows;
  const value = first?.values[column.id] ?? '';
  for (const { values } of others) {
    if (column.fixed) values[column.id] = value;
    else delete values[column.id];
  }
  column.fixed = !column.fixed;
  column.configured = true;
}
