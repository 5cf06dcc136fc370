/*
 * Reckons a table of typed texts with exact fractions. Each row goes from left to right and is
 * rounded, and the sum adds up the rounded results. Errors thrown while parsing or dividing are
 * caught row by row, so the other rows still get their results. The texts are written last, since
 * decimals in any row change how all are shown.
 */
import { errorMessage } from '../../core/requests/error';
import type {
  CustomCalculationItem,
  CustomCalculationResult,
  CustomCalculatorColumn,
  CustomCalculatorRow,
  ExactFraction,
} from '../services';
import { applyCustomCalculatorOperation, customCalculatorFraction, roundCustomCalculatorFraction } from './fraction';
import { formatCustomCalculatorFraction, parseCustomCalculatorNumber } from './texts';

/** What a row reckons with in this column, as typed: its own value, or the first row's. */
export function valueUsed(
  rows: readonly CustomCalculatorRow[],
  row: CustomCalculatorRow,
  { id, fixed }: CustomCalculatorColumn,
): string {
  return (fixed ? rows[0] : row)?.values[id] ?? '';
}

/** From left to right, whatever the operations; null when a value is missing. */
function reckon(
  base: ExactFraction,
  columns: readonly CustomCalculatorColumn[],
  texts: readonly string[],
): ExactFraction | null {
  let result = base;
  for (const [index, { op }] of columns.entries()) {
    const operand = parseCustomCalculatorNumber(texts[index]);
    // Stops at the first gap, so a zero divisor or a wrong text further right isn't reported until
    // the gap is filled.
    if (!operand) return null;
    result = applyCustomCalculatorOperation(result, operand, op);
  }
  return result;
}

/**
 * "5," doesn't count yet, "5,0" does.
 */
const hasDecimals = (text: string): boolean => /[.,]\d/.test(text);

/** Each row's result and their sum. As soon as anything has decimals, all results show two. */
export function calculate(
  rows: readonly CustomCalculatorRow[],
  columns: readonly CustomCalculatorColumn[],
  decimals: number | null = 2,
): CustomCalculationResult {
  let decimalMode = false;
  let total = customCalculatorFraction(0n);
  let firstError = '';

  const calculateRow = (row: CustomCalculatorRow): CustomCalculationItem => {
    const texts = columns.map((column) => valueUsed(rows, row, column));
    // Looked at before anything can return or throw, so a row without a result also switches the
    // table to two decimals.
    decimalMode ||= [row.base, ...texts].some(hasDecimals);
    const base = parseCustomCalculatorNumber(row.base);
    if (!base) return { text: '', value: null };
    const exact = reckon(base, columns, texts);
    if (!exact) return { text: '—', value: null };
    // Asks the exact result, not the rounded one: 10 ÷ 3 to whole numbers is shown as "3,00".
    decimalMode ||= exact.d !== 1n;
    const value = roundCustomCalculatorFraction(exact, decimals);
    total = applyCustomCalculatorOperation(total, value, 'add');
    return { text: '', value };
  };

  const items = rows.map((row, index): CustomCalculationItem => {
    try {
      return calculateRow(row);
    } catch (failure) {
      const error = errorMessage(failure);
      // Keeps the first error only; later rows still show their own.
      firstError ||= `第 ${index + 1} 行：${error}`;
      return { text: error, value: null, error };
    }
  });
  // A result of zero is an object too and gets its text; rows without a value keep their dash,
  // blank or error.
  for (const item of items) if (item.value) item.text = formatCustomCalculatorFraction(item.value, decimalMode);
  return {
    items,
    total: firstError ? '无法汇总' : formatCustomCalculatorFraction(total, decimalMode),
    error: firstError,
    decimalMode,
  };
}
