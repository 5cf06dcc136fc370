import type { SalesDocument, SalesDocuments } from '../../../contract/sales';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { salesReportSort } from '../sorting/report-sort';
import { salesDocumentsRowCells } from './cells';
import {
  readSalesDocumentsTablePreferences,
  type SalesDocumentsTablePreferences,
  type SalesTableColumn,
} from './preferences';

const body = (): HTMLElement | null => $('#salesDocumentsBody');

export function salesDocumentsTablePreferences(): SalesDocumentsTablePreferences {
  state.salesDocumentsTablePreferences ??= readSalesDocumentsTablePreferences();
  return state.salesDocumentsTablePreferences;
}

const salesDocumentsVisibleColumns = (): SalesTableColumn[] =>
  salesDocumentsTablePreferences().columns.filter(({ visible }) => visible);

/** A reply that is drawn is the one on the page from then on; without one only the frame is drawn. */
export function renderSalesDocumentsTable(reply: SalesDocuments | null = state.salesDocumentsData): void {
  const preferences = salesDocumentsTablePreferences();
  salesReportSort.render('documents', salesDocumentsVisibleColumns());
  drawFrame(preferences);
  if (!reply) return;
  state.salesDocumentsData = reply;
  const rows = (reply.items ?? []).map((document) => rowOf(document, preferences));
  fill(rows.length > 0 ? html`${rows}` : messageRow('这段时间没有单据，换个日期或筛选条件再查', 'note'));
  window.VarnoSalesPayments?.fitDocuments($('#salesDocumentsTable'));
}

function drawFrame({ headerFontSize, bodyFontSize }: SalesDocumentsTablePreferences): void {
  const table = $('#salesDocumentsTable');
  table?.style.setProperty('--sales-documents-header-font-size', `${headerFontSize}px`);
  table?.style.setProperty('--sales-documents-body-font-size', `${bodyFontSize}px`);
  // Each field has its label beside it; the headings are for whoever has the page read out.
  const visible = salesDocumentsVisibleColumns();
  setHtml($('#salesDocumentsColgroup'), html`${visible.map(() => html`<col>`)}`);
  setHtml(
    $('#salesDocumentsHeader'),
    html`<tr>${visible.map(({ label }) => html`<th scope="col">${label}</th>`)}</tr>`,
  );
}

function rowOf(document: SalesDocument, preferences: SalesDocumentsTablePreferences): Markup {
  const { receipt_no, register, operator_name, sold_at } = document;
  return html`<tr class="sales-document-row" tabindex="0" aria-label="查看单据 ${receipt_no} 的明细" data-receipt-no="${receipt_no}" data-register="${register}" data-operator="${operator_name || document.operator}" data-sold-at="${sold_at}">${salesDocumentsRowCells(document, preferences)}</tr>`;
}

type MessageLook = 'note' | 'error' | 'reading';

const messageRow = (message: string, look: MessageLook): Markup =>
  html`<tr><td class="sales-document-message ${look}">${message}</td></tr>`;

/** One line in place of the receipts. */
export function renderSalesDocumentsTableMessage(message: string, look: MessageLook = 'note'): void {
  fill(messageRow(message, look), look === 'reading');
}

/** Whoever has scrolled down to a receipt stays there while its list is read anew. */
function fill(rows: Markup, keepsHeight = false): void {
  const list = body();
  if (!list) return;
  list.style.minHeight = keepsHeight ? `${list.offsetHeight}px` : '';
  setHtml(list, rows);
}
