import { $, html, setHtml } from '../../core/dom';
import type { SortableColumn, SortedReport } from '../published';
import type { ReportOrder } from './order';

/** The columns as keys above the list; the one that the list goes by has an arrow. */

const sortableDetails = new Set([
  'barcode',
  'sold_at',
  'name',
  'product_name',
  'unit_price',
  'quantity',
  'line_amount',
]);
const shortLabels: Partial<Record<string, string>> = { product_name: '品名' };

export const sortControls = (kind: SortedReport): HTMLElement | null =>
  $(kind === 'documents' ? '#salesDocumentsSortControls' : '#salesDetailsSortControls');

const arrows = { asc: '▲', desc: '▼' } as const;
const directions = { asc: '升序', desc: '降序' } as const;

export function drawSortChips(kind: SortedReport, columns: readonly SortableColumn[], order: ReportOrder | null): void {
  const offered = columns.filter(
    ({ key, visible }) => visible !== false && (kind === 'documents' || sortableDetails.has(key)),
  );
  const chips = offered.map(({ key, label }) => {
    const direction = order?.key === key ? order.direction : null;
    const words = `${label}${direction ? directions[direction] : '排序'}`;
    return html`<button class="chip dense${direction && ' active'}" type="button" data-sales-report-sort="${key}" aria-pressed="${direction !== null}" aria-label="${words}">${shortLabels[key] ?? label}<i aria-hidden="true">${direction ? arrows[direction] : '↕'}</i></button>`;
  });
  setHtml(sortControls(kind), html`${chips}`);
}

/** The arrow of the column that the list is being put in order by turns into a ring, until the answer's call. */
export function showSorting(kind: SortedReport): () => void {
  const chip = sortControls(kind)?.querySelector('.active');
  const arrow = chip?.querySelector('i');
  if (!chip || !arrow) return () => {};
  const sign = arrow.textContent;
  chip.setAttribute('aria-busy', 'true');
  setHtml(arrow, html`<span class="busy-ring"></span>`);
  return () => {
    chip.removeAttribute('aria-busy');
    arrow.textContent = sign;
  };
}
