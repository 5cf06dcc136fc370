/*
 * Draws sales detail lines as table rows, or hands them to window.VarnoSalesDetailCards when a
 * page has it. The last reply and the preferences both live in state, so a call without arguments
 * redraws the stored reply with the columns as they now stand. The visible columns decide the
 * header, the column widths, the cells of each row and the span of a message row.
 */
import type { SalesDetails } from '../../../contract/sales';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import type { SalesTableColumn } from '../documents/preferences';
import { salesDetailsCell } from './cells';
import { readSalesDetailsTablePreferences, type SalesDetailsTablePreferences } from './preferences';

/** The sold lines as a table: the form that they take on a page without their cards. */

const narrowest = 720;
const body = (): HTMLElement | null => $('#salesDetailsBody');

export function salesDetailsTablePreferences(): SalesDetailsTablePreferences {
  // Read on the first call only; later calls get the same object from state, so a change has to
  // reach that object or replace it.
  state.salesDetailsTablePreferences ??= readSalesDetailsTablePreferences();
  return state.salesDetailsTablePreferences;
}

const salesDetailsVisibleColumns = (): SalesTableColumn[] =>
  salesDetailsTablePreferences().columns.filter(({ visible }) => visible);

/**
 * At least 1, so that a message still has a valid cell when every column is hidden.
 */
const columnSpan = (): number => Math.max(1, salesDetailsVisibleColumns().length);

const messageRow = (message: string, look: string): Markup =>
  html`<tr><td class="${look}" colspan="${columnSpan()}">${message}</td></tr>`;

/** A reply that is drawn is the one on the page from then on; without one only the frame is drawn. */
export function renderSalesDetailsTable(reply: SalesDetails | null = state.salesDetailsData): void {
  const isReceipt = state.selectedSalesDocument !== null;
  if (reply) state.salesDetailsData = reply;
  if (window.VarnoSalesDetailCards) {
    window.VarnoSalesDetailCards.render(reply, isReceipt);
    return;
  }
  const columns = salesDetailsVisibleColumns();
  window.VarnoSalesReportSort?.render('details', columns);
  drawFrame(columns);
  if (!reply) {
    // A message may still stand in the body from before; its cell is stretched or shrunk to the
    // new number of columns.
    for (const cell of body()?.querySelectorAll<HTMLTableCellElement>('td[colspan]') ?? []) cell.colSpan = columnSpan();
    return;
  }
  const rows = reply.items.map((line) => html`<tr>${columns.map((column) => salesDetailsCell(line, column))}</tr>`);
  setHtml(body(), rows.length > 0 ? html`${rows}` : messageRow('这段时间没有销售明细', 'muted'));
  window.VarnoReceiptItemCards?.render(reply, isReceipt);
}

function drawFrame(columns: readonly SalesTableColumn[]): void {
  const { headerFontSize, bodyFontSize } = salesDetailsTablePreferences();
  // Widths of 100, 200 and 150 add up to 450, so the table takes 720px; a sum of 900 is used as it
  // is.
  const width = columns.reduce((sum, column) => sum + column.width, 0);
  const table = $('#salesDetailsTable');
  table?.style.setProperty('--sales-detail-table-width', `${Math.max(narrowest, width)}px`);
  table?.style.setProperty('--sales-detail-header-font-size', `${headerFontSize}px`);
  table?.style.setProperty('--sales-detail-body-font-size', `${bodyFontSize}px`);
  setHtml($('#salesDetailsColgroup'), html`${columns.map((column) => html`<col style="width: ${column.width}px">`)}`);
  setHtml($('#salesDetailsHeader'), html`<tr>${columns.map(({ label }) => html`<th scope="col">${label}</th>`)}</tr>`);
}

/** One line in place of what was sold. */
export function renderSalesDetailsTableMessage(message: string, look = 'muted'): void {
  if (window.VarnoSalesDetailCards) window.VarnoSalesDetailCards.message(message, look);
  else window.VarnoReceiptItemCards?.message(message);
  setHtml(body(), messageRow(message, look));
}
