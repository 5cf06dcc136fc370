/*
 * Switches the details panel between its table and the receipt cards. `renderReceipt` makes the
 * card container when it is first needed, sets the mode, and for a receipt fills in figures and
 * cards; it answers true only when a receipt was rendered. `showReceiptMessage` writes into the
 * same container, but only while that exists and is visible.
 */
import type { SalesDetails } from '../../../contract/sales';
import { $, html, setHtml } from '../../core/dom';
import { receiptItemCards } from './card';
import { fitWidths, followWidth } from './fitting';
import { receiptStats } from './stats';

/** Takes the place of the details' table while that would show a receipt. */

const panel = (): HTMLElement | null => $('#salesDetails');
const list = (): HTMLElement | null => $('#receiptProductCards');
const fit = (): void => fitWidths(panel(), '[data-receipt-money]');

/**
 * The id is what lets later calls find the container again instead of adding a second one.
 */
function listBesideTable(): HTMLElement {
  const existing = list();
  if (existing) return existing;
  const made = document.createElement('div');
  made.id = 'receiptProductCards';
  made.className = 'card';
  $('#salesDetailsTable')?.parentElement?.after(made);
  return made;
}

export function renderReceipt(details: SalesDetails | null, isReceipt: boolean): boolean {
  if (!panel()) return false;
  panel()?.classList.toggle('receipt-details-mode', isReceipt);
  const cards = listBesideTable();
  cards.hidden = !isReceipt;
  const timeKeys = '#salesDetailsSortControls [data-sales-report-sort="sold_at"]';
  for (const key of document.querySelectorAll<HTMLElement>(timeKeys)) key.hidden = isReceipt;
  if (!isReceipt) return false;
  const lines = details?.items ?? [];
  setHtml($('#salesDetailsStats'), receiptStats(details?.totals));
  setHtml(cards, lines.length > 0 ? receiptItemCards(lines) : html`<p class="muted">这张单据没有商品</p>`);
  // Fitting measures the rendered figures, so it has to follow both `setHtml` calls. `followWidth`
  // binds once per element, so repeated renders add no observers.
  fit();
  followWidth(panel(), fit);
  return true;
}

export function showReceiptMessage(text: string): void {
  const cards = list();
  if (cards && !cards.hidden) setHtml(cards, html`<p class="muted">${text}</p>`);
}
