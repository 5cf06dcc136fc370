/*
 * Turns one receipt into the cells of its table row. The columns are first paired and given a
 * place, then the receipt's text for a column is wrapped in a cell, and last the place is written
 * into the cell's opening tag. Amounts and the payments cell go through the payments object on the
 * window; without it amounts fall back on the session's formatters, while the payments cell stays
 * empty.
 */
import type { SalesDocument } from '../../../contract/sales';
import { html, type Markup, rawHtml } from '../../core/dom';
import { preciseTime } from '../../ui/dates/time-format';
import { salesCount, salesDetailsMoney, salesReportMoney } from '../session/amounts';
import type { SalesDocumentsTablePreferences, SalesTableColumn } from './preferences';

const none = '—';

function pesos(amount: number, showDecimals: boolean): string {
  const format = window.VarnoSalesPayments?.format;
  if (format) return format(amount, 'ARS', showDecimals);
  return showDecimals ? salesDetailsMoney(amount) : salesReportMoney(amount);
}

function fieldText(document: SalesDocument, key: string, showDecimals: boolean): string {
  switch (key) {
    case 'sold_at':
      return preciseTime(document.sold_at, none);
    case 'register':
    case 'receipt_no':
      return document[key] || none;
    case 'operator':
      return document.operator_name || document.operator_short_name || document.operator || none;
    case 'sale_amount':
      return pesos(document.sale_amount, showDecimals);
    case 'discount_amount': {
      // The stored sign doesn't matter: 12.5 and -12.5 both show with a minus. Zero, or what isn't
      // a number, becomes the dash.
      const discount = Math.abs(Number(document.discount_amount));
      return discount ? `-${pesos(discount, showDecimals)}` : none;
    }
    case 'item_count':
      // A count of 0 is shown as a count; the dash is for null.
      return document.item_count === null ? none : salesCount(document.item_count);
    default:
      return none;
  }
}

function salesDocumentsCellHtml(document: SalesDocument, column: SalesTableColumn, showDecimals: boolean): string {
  if (column.key === 'payments') return window.VarnoSalesPayments?.cell(document, column, { showDecimals }) ?? '';
  const { key, label } = column;
  const value = fieldText(document, key, showDecimals);
  const look = key === 'sale_amount' ? 'is-amount' : key === 'discount_amount' && value !== none && 'is-discount';
  return html`<td class="${look}" data-sales-document-key="${key}" data-label="${label}"><span class="sales-document-label">${label}</span><span class="sales-document-value">${value}</span></td>`
    .text;
}

/** The fields of a receipt, two a line: they share it as they stand in the settings, and one alone has all of it. */
export function salesDocumentsRowCells(
  document: SalesDocument,
  { columns, showDecimals }: SalesDocumentsTablePreferences,
): Markup {
  // Replacing by a string changes the first match alone, which is the cell's own tag. An empty
  // payments cell has no match and stays empty.
  return rawHtml(
    placedColumns(columns)
      .map(({ column, span, place }) =>
        salesDocumentsCellHtml(document, column, showDecimals).replace(
          '<td',
          `<td data-document-span="${span}" style="${place}"`,
        ),
      )
      .join(''),
  );
}

interface PlacedColumn {
  readonly column: SalesTableColumn;
  readonly span: 'full' | 'half';
  readonly place: string;
}

function placedColumns(columns: readonly SalesTableColumn[]): PlacedColumn[] {
  const lines = columns
    .flatMap((_, index) => (index % 2 === 0 ? [columns.slice(index, index + 2)] : []))
    .map((pair) => pair.filter(({ visible }) => visible))
    .filter((pair) => pair.length > 0);
  return lines.flatMap((pair, line) =>
    pair.map((column, index) => {
      const isAlone = pair.length === 1;
      const place = `--document-field-column:${isAlone ? '1 / -1' : index + 1};--document-field-row:${line + 1}`;
      return { column, span: isAlone ? 'full' : 'half', place };
    }),
  );
}
