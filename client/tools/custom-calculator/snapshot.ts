/*
 * Turns the open calculator into plain texts for its pictures, without changing the sheet. The
 * results are calculated anew from the rows, and a dash fills each number that is missing. The
 * cells of a row and the exported columns are put together separately, so both have to keep one
 * order: note, base, operations, subtotal.
 */
import { calculate, valueUsed } from '../custom-numbers/calculate';
import { namedOperation } from '../custom-numbers/operations';
import { shownNumber } from '../custom-numbers/texts';
import type { CalculatorExportColumn, CalculatorExportSnapshot, CustomCalculatorRow } from '../services';
import { baseColumn, baseName, noteColumn, subtotalColumn } from './row-elements';
import { rowHasAnyValue, sheet } from './sheet';
import { textsOf } from './table';

const missing = '—';

function roundingText(decimals: number | null): string {
  if (decimals === null) return '取整方式：每行小计不取整';
  // The sign is turned for the power of ten: -2 reads as 10 to the power of 2, which is hundreds.
  return decimals >= 0 ? `取整方式：每行小计保留 ${decimals} 位小数` : `取整方式：每行小计取到 10 的 ${-decimals} 次方`;
}

/** The row written out: "10 ＋ 5（固定值） × 2". */
function expressionOf(row: CustomCalculatorRow): string {
  const operations = sheet.columns.map((column) => {
    // The rows are passed along because a fixed value stands only in the first of them. With no
    // base and a 5 to add, the text is "— ＋ 5".
    const value = valueUsed(sheet.rows, row, column) || missing;
    return ` ${namedOperation(column.op).symbol} ${value}${column.fixed ? '（固定值）' : ''}`;
  });
  return (row.base || missing) + operations.join('');
}

function exportedColumns(hasNotes: boolean): CalculatorExportColumn[] {
  const operations = sheet.columns.map(({ id, op, fixed }) => {
    const { symbol, name } = namedOperation(op);
    return { key: id, label: `${symbol} ${fixed ? '固定值' : name}`, numeric: true };
  });
  return [
    ...(hasNotes ? [{ key: noteColumn, label: '备注', numeric: false }] : []),
    { key: baseColumn, label: baseName, numeric: true },
    ...operations,
    { key: subtotalColumn, label: '小计', numeric: true },
  ];
}

/** What the calculator shows, for its pictures; null while another one is open. */
export function getExportSnapshot(): CalculatorExportSnapshot | null {
  if (!sheet.isOpen) return null;
  const { rows, columns, decimals, showsNotes } = sheet;
  const { items, total, decimalMode } = calculate(rows, columns, decimals);
  // A note that was written is exported even while its column is hidden; blanks alone don't count
  // as one.
  const hasNotes = showsNotes || rows.some(({ note }) => note?.trim());
  // Numbered before the blank rows are filtered out, so a row keeps the number it has in the
  // table: if the first is blank, the export begins with 2.
  const exported = rows.map((row, index) => {
    const subtotal = items[index]?.text || missing;
    const note = row.note ?? '';
    // The decimal mode comes from the whole calculation, so the numbers of all rows are written in
    // one manner.
    const numbers = textsOf(row).map((text) => shownNumber(text, decimalMode) || missing);
    return {
      rowNumber: index + 1,
      note,
      expression: expressionOf(row),
      subtotal,
      cells: [...(hasNotes ? [note] : []), ...numbers, subtotal],
      hasInput: true,
    };
  });
  return {
    mode: 'custom',
    total,
    columns: exportedColumns(hasNotes),
    rows: exported.filter((_, index) => rows[index] && rowHasAnyValue(rows[index])),
    rounding: roundingText(decimals),
  };
}
