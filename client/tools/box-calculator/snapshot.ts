/*
 * Turns the rows of the current mode into plain data: column headings, formatted cells and the
 * total. The rows are calculated anew from the sheet, but the total is read from the page, so the
 * table must have been refreshed since the last change for the two to agree.
 */
import { $ } from '../../core/dom';
import {
  boxCalculatorRowHasAnyValue,
  calculateBoxCalculatorRows,
  decimalPlacesOf,
  fieldsOfMode,
} from '../box-numbers/rows';
import { formatBoxCalculatorNumber } from '../box-numbers/shown';
import type { CalculatedBoxRow, CalculatorExportRow, CalculatorExportSnapshot } from '../services';
import { columnHeadings, currentRows, sheet } from './sheet';
import { errorOf, shownText } from './table';

const missing = '—';

/** What the calculator shows, for its pictures. */
export function getExportSnapshot(): CalculatorExportSnapshot {
  const { mode, showsNotes } = sheet;
  const rows = calculateBoxCalculatorRows(currentRows(), mode);
  const decimalPlaces = decimalPlacesOf(rows);
  // A note that is more than blanks brings its column along even while notes are hidden.
  const hasNotes = showsNotes[mode] || rows.some(({ product }) => product.trim() !== '');
  const fields = fieldsOfMode(mode);
  const headings = columnHeadings(mode);
  const labels = { boxes: headings.boxes, units: headings.units, unitPrice: headings['unit-price'] };

  const exported = (row: CalculatedBoxRow, index: number): CalculatorExportRow => {
    // A row that can't be read gives its error in place of a subtotal.
    const subtotal = errorOf(row) || formatBoxCalculatorNumber(row.subtotal, decimalPlaces);
    const cells = fields.map((field) => shownText(row[field], decimalPlaces) || missing);
    // The number counts blank rows too, as on the screen. The expression keeps numbers as typed,
    // 12 × 3,5, where the cells show 12,00 and 3,50.
    return {
      rowNumber: index + 1,
      note: row.product,
      expression: fields.map((field) => row[field].trim() || missing).join(' × '),
      subtotal,
      cells: [...(hasNotes ? [row.product] : []), ...cells, ...(mode === 'add' ? [] : [subtotal])],
      hasInput: true,
    };
  };
  // Cells carry no key, so these columns must keep the order and the conditions of `cells` above.
  return {
    mode,
    total: $('#boxCalculatorTotal')?.textContent ?? '',
    columns: [
      ...(hasNotes ? [{ key: 'note', label: '备注', numeric: false }] : []),
      ...fields.map((field) => ({ key: field, label: labels[field] ?? '', numeric: true })),
      ...(mode === 'add' ? [] : [{ key: 'subtotal', label: headings.subtotal ?? '', numeric: true }]),
    ],
    rows: rows.flatMap((row, index) => (boxCalculatorRowHasAnyValue(row) ? [exported(row, index)] : [])),
  };
}
