/*
 * Draws the cells of a receipt's row that concern payment, as markup text. `paymentCell` serves
 * three kinds of column: the joint `payments` column through `waysCell`, a single way of paying by
 * its field, and `sale_amount`. Any other key gives undefined, which tells the caller that the
 * cell isn't drawn here.
 */
import type { SalesDocument } from '../../../contract/sales';
import { html, type Markup } from '../../core/dom';
import { currencyOf, paymentColumns, shortLabel } from './columns';
import { paymentMoney } from './money';

interface Column {
  readonly key: string;
  readonly label: string;
}

/** What a receipt was paid with, and nothing of the rest; none for columns that aren't about payments. */
export function paymentCell(
  document: SalesDocument,
  column: Column,
  { showDecimals }: { showDecimals?: boolean } = {},
): string | undefined {
  // Only an explicit false drops the decimals; a missing option keeps them.
  const decimals = showDecimals !== false;
  if (column.key === 'payments') return waysCell(document, column, decimals).text;
  const way = paymentColumns.find(({ field }) => field === column.key);
  if (!way && column.key !== 'sale_amount') return undefined;
  const { key, label } = column;
  // Without a way the column is `sale_amount`, and the empty code makes its currency ARS.
  const amount = paymentMoney(document[way?.field ?? 'sale_amount'], currencyOf(way?.code ?? ''), decimals);
  return html`<td class="num sales-payment-amount ${!way && 'is-amount'}" data-sales-document-key="${key}" data-label="${label}"><span class="sales-document-value">${amount}</span></td>`
    .text;
}

function waysCell(document: SalesDocument, { key, label }: Column, decimals: boolean): Markup {
  // Null, an empty text and zero all become 0 and drop out, as does whatever isn't a finite
  // number; negative amounts stay.
  const ways = paymentColumns.filter(
    ({ field }) => Number(document[field]) && Number.isFinite(Number(document[field])),
  );
  const items = ways.map(
    (way) =>
      html`<span class="sales-document-payment"><span class="sales-document-payment-label">${shortLabel(way)}</span><span class="sales-document-value">${paymentMoney(document[way.field], currencyOf(way.code), decimals)}</span></span>`,
  );
  return html`<td class="sales-document-payments" data-sales-document-key="${key}" data-label="${label}">${items}</td>`;
}
