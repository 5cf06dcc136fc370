/*
 * Builds the table rows of the latest sales and answers presses on them. Each choosable row
 * carries its sale in data attributes, which `openPosRecentSaleOrder` reads back, so no list of
 * sales is kept here. Choosing comes first: it reveals the row's button, and only that button
 * opens the document. Outside the phone app the rows are plain and have neither attributes nor a
 * button.
 */
import type { RecentSale } from '../../../contract/editor';
import { $, html, type Markup, rawHtml } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { posQuantityFormatter } from '../sales-figures/figures';
import { openPosRecentSaleOrder } from './recent-document';
import { namesDocument, posRecentSaleParts } from './recent-rules';

/** The latest sales as rows. In the phone app a row can be chosen, and then its sales document opened. */

const documentKey = '[data-open-recent-sale]';

export function recentSaleRow(sale: RecentSale, index: number, barcode: string): Markup {
  const { date, time } = posRecentSaleParts(sale.sold_at);
  const quantity = posQuantityFormatter.format(sale.quantity);
  const seller = sale.operator_name || '—';
  const isChoosable = isAndroidInquiryClient();
  const cells = html`<td class="num">${quantity}</td>
    <td title="${sale.receipt_no && `小票 ${sale.receipt_no}`}">${date}</td>
    <td>${time}</td>
    <td title="${seller}"><span class="pos-recent-seller"><span>${seller}</span>${isChoosable && openKey(sale)}</span></td>`;
  if (!isChoosable) return html`<tr>${cells}</tr>`;
  // The attribute names are a contract with the code that opens the document:
  // `data-recent-barcode` is read there as `recentBarcode`. The position counts from 1, so index 0
  // becomes "1".
  return html`<tr tabindex="0" aria-selected="false" aria-label="${date} ${time}，${quantity} 件"
    data-recent-position="${index + 1}" data-recent-barcode="${barcode}" data-receipt-no="${sale.receipt_no}"
    data-register="${sale.register}" data-operator="${sale.operator_name}" data-sold-at="${sale.sold_at}">${cells}</tr>`;
}

/**
 * False for a sale without a receipt number or a full day; the row can still be chosen but offers
 * no button.
 */
function openKey({ receipt_no, sold_at }: RecentSale): Markup | false {
  return (
    namesDocument(receipt_no, sold_at) &&
    html`<button class="key" type="button" data-open-recent-sale aria-label="打开单据" hidden>单据${rawHtml(icon('right', 'small'))}</button>`
  );
}

/**
 * Goes through every choosable row rather than remembering the last one, so exactly one stays
 * chosen and the other buttons are hidden again.
 */
function selectPosRecentSale(row: HTMLElement): void {
  for (const other of $('#posRecentSalesBody')?.querySelectorAll<HTMLElement>('[data-recent-position]') ?? []) {
    const isChosen = other === row;
    other.classList.toggle('chosen', isChosen);
    other.ariaSelected = String(isChosen);
    other.querySelector(documentKey)?.toggleAttribute('hidden', !isChosen);
  }
}

function partsUnder(event: Event): { row: HTMLElement | null; key: Element | null } {
  const target = event.target instanceof Element ? event.target : null;
  return {
    row: target?.closest<HTMLElement>('[data-recent-position]') ?? null,
    key: target?.closest(documentKey) ?? null,
  };
}

function answerPress(event: MouseEvent): void {
  const { row, key } = partsUnder(event);
  if (!row) return;
  if (!key) {
    selectPosRecentSale(row);
    return;
  }
  event.preventDefault();
  event.stopPropagation();
  // The opener is async, so its failures all arrive as a rejection; without this catch the user
  // would not hear of them.
  openPosRecentSaleOrder(row).catch((error: unknown) => {
    services.notice(error instanceof Error ? error.message : String(error), true);
  });
}

function answerKey(event: KeyboardEvent): void {
  const { row, key } = partsUnder(event);
  // A key press on the button is left to the browser, which turns it into a click for
  // `answerPress`.
  if (!row || key || !['Enter', ' '].includes(event.key)) return;
  event.preventDefault();
  selectPosRecentSale(row);
  // Works only after the selection, because a hidden button can't take the focus. Without a button
  // the focus stays on the row.
  row.querySelector<HTMLElement>(documentKey)?.focus();
}

/**
 * The listeners sit on the table body, so they outlast each replacement of the rows.
 */
export function startRecentSaleRows(): void {
  const body = $('#posRecentSalesBody');
  body?.addEventListener('click', answerPress);
  body?.addEventListener('keydown', answerKey);
}
