/*
 * Reckons the subtotals of the calculator's rows and answers which columns, row and input come
 * into play. Rows keep their fields as typed text, which is parsed anew for each reckoning. The
 * mode picks the factors that are multiplied, and one that isn't known counts as "multiply".
 */
import { round2 } from '../../ui/numbers/argentine-numbers';
import type { BoxCalculatorMode, BoxCalculatorRow, CalculatedBoxRow } from '../services';
import { tableDecimalPlaces } from './shown';
import { parseBoxCalculatorNumber } from './typed';

export const numericFields = ['boxes', 'units', 'unitPrice'] as const;
export type NumericField = (typeof numericFields)[number];

export const boxCalculatorRowTemplate: BoxCalculatorRow = { product: '', boxes: '', units: '', unitPrice: '' };

/**
 * Names of columns, not of fields: "unit-price" here is unitPrice in a row. Adding shows no
 * subtotal column, since its only factor is the boxes.
 */
const visibleColumns: Record<BoxCalculatorMode, readonly string[]> = {
  add: ['boxes'],
  multiply: ['units', 'unit-price', 'subtotal'],
  box: ['boxes', 'units', 'unit-price', 'subtotal'],
};
const factors: Record<BoxCalculatorMode, readonly NumericField[]> = {
  add: ['boxes'],
  multiply: ['units', 'unitPrice'],
  box: ['boxes', 'units', 'unitPrice'],
};

const knownMode = (mode: string): BoxCalculatorMode => (mode === 'add' || mode === 'box' ? mode : 'multiply');

/** Besides the note, which the user shows or hides. */
export function boxCalculatorVisibleColumns(mode: string): string[] {
  // A copy, so that callers can't change the shared lists.
  return [...visibleColumns[knownMode(mode)]];
}

/** The fields that a row's subtotal is made of, in the order of their columns. */
export function fieldsOfMode(mode: string): readonly NumericField[] {
  return factors[knownMode(mode)];
}

function subtotalOf(row: BoxCalculatorRow, mode: string): number {
  let product = 1;
  // One blank or malformed factor makes the whole subtotal 0: 40 boxes at a price of 5 without
  // units cost nothing yet.
  for (const field of fieldsOfMode(mode)) product *= parseBoxCalculatorNumber(row[field]) ?? 0;
  // Neither endless nor minus nothing
  return Number.isFinite(product) ? halfAwayFromZero(product) || 0 : 0;
}

/**
 * The sign is taken off before rounding and put back after it, so that -0.125 becomes -0.13, the
 * mirror of 0.13.
 */
const halfAwayFromZero = (value: number): number => Math.sign(value) * round2(Math.abs(value));

/**
 * The rows handed in stay unchanged; each result is a new object.
 */
export function calculateBoxCalculatorRows(rows: readonly BoxCalculatorRow[], mode = 'multiply'): CalculatedBoxRow[] {
  return rows.map((row) => ({ ...row, subtotal: subtotalOf(row, mode) }));
}

/**
 * Stricter than boxCalculatorRowHasAnyValue: a number must be readable. "0" counts, while "1,,2"
 * or a note alone doesn't.
 */
export function boxCalculatorRowHasInput(row: BoxCalculatorRow): boolean {
  return numericFields.some((field) => parseBoxCalculatorNumber(row[field]) !== null);
}

export function boxCalculatorRowHasAnyValue(row: BoxCalculatorRow): boolean {
  return [row.product, ...numericFields.map((field) => row[field])].some((text) => text.trim() !== '');
}

/** The one blank row that is open: rows are filled from top to bottom. */
export function boxCalculatorEditableRowIndex(rows: readonly BoxCalculatorRow[]): number {
  const index = rows.findIndex((row) => !boxCalculatorRowHasAnyValue(row));
  // Without a blank row this is one past the end, where no row exists yet.
  return index < 0 ? rows.length : index;
}

export function resetBoxCalculatorModeRows<Mode extends string>(
  rowsByMode: Record<Mode, BoxCalculatorRow[]>,
  mode: Mode,
  createRows: () => BoxCalculatorRow[],
): BoxCalculatorRow[] {
  const rows = createRows();
  // The stored array and the returned one are the same, so later changes to either show in both.
  rowsByMode[mode] = rows;
  return rows;
}

export function nextBoxCalculatorInput<Input>(editable: readonly Input[], current: Input): Input | null {
  const index = editable.indexOf(current);
  // An input that isn't in the list has index -1, and adding one to that would wrongly give the
  // first. After the last there is null.
  return index < 0 ? null : (editable[index + 1] ?? null);
}

/** For showing the numbers of these rows. */
export function decimalPlacesOf(rows: readonly BoxCalculatorRow[]): number {
  // Takes in all numeric fields, also those that the current mode leaves out.
  return tableDecimalPlaces(rows.flatMap((row) => numericFields.map((field) => row[field])));
}
