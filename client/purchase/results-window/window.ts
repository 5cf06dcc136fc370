import { purchaseColumns } from '../../../contract/purchase';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { flatten } from '../results-offers/price-tiers';
import type { PurchaseProductGroup, PurchaseRowOptions, PurchaseTableRow } from '../services';
import { bounds, type Range } from './bounds';
import { markEditable, nameCell } from './product-edit';
import { rowsHtml } from './rows';

/** Of thousands of offers only the rows around the visible ones are in the page; blank rows stand for the others. */

/** So many rows beyond the visible ones must be there, or the next ones are drawn. */
const margin = 3;

interface Table {
  readonly body: HTMLElement;
  /** The box of the rows alone. On narrow screens `page` scrolls them together with what stands above. */
  readonly box: HTMLElement;
  readonly page: HTMLElement;
}

let table: Table | null = null;
let rows: readonly PurchaseTableRow[] = [];
let options: PurchaseRowOptions = {};
/** How a product is opened from its name; empty where it can't be. */
let editHint = '';
/** The row from which the user last went into a product. */
let openedRow = '';
let rowHeight = 48;
let viewHeight = 0;
let drawn: Range = { start: 0, end: 0 };
let frame = 0;

export const shownRows = (): readonly PurchaseTableRow[] => rows;

export function offerProductEdit(hint: string): void {
  editHint = hint;
}

/** Gives new rows the look that the user has chosen before they come into the page, where it would cost more. */
let dress: (made: readonly HTMLElement[]) => void = () => {};

export function dressRowsWith(dresser: typeof dress): void {
  dress = dresser;
}

function connect(): Table | null {
  const body = $('#resultsBody');
  const box = body?.closest<HTMLElement>('.table-wrap');
  if (!body || !box) return null;
  const page = box.closest<HTMLElement>('.pa-page') ?? box;
  const sizes = new ResizeObserver(scheduleDraw);
  sizes.observe(body);
  for (const scroller of new Set([box, page])) {
    scroller.addEventListener('scroll', scheduleDraw, { passive: true });
    sizes.observe(scroller);
  }
  return { body, box, page };
}

const narrow = matchMedia('(width < 901px)');
const scrollerOf = ({ box, page }: Table): HTMLElement => (narrow.matches ? page : box);

function scheduleDraw(): void {
  if (frame) return;
  frame = requestAnimationFrame(() => {
    frame = 0;
    drawVisible();
  });
}

const dataRows = (body: HTMLElement): HTMLElement[] => [
  ...body.querySelectorAll<HTMLElement>(':scope > [data-purchase-row-id]'),
];

/** How far the rows are scrolled; below 0 while something still stands above them. */
const scrolledBy = ({ body }: Table, scroller: HTMLElement): number =>
  scroller.getBoundingClientRect().top - body.getBoundingClientRect().top;

function drawVisible(): void {
  if (!table || rows.length === 0) return;
  const scroller = scrollerOf(table);
  const measured = table.body.querySelector('[data-purchase-row-id]')?.getBoundingClientRect().height || rowHeight;
  const isResized = measured !== rowHeight || scroller.clientHeight !== viewHeight;
  rowHeight = measured;
  viewHeight = scroller.clientHeight;

  const scrolled = scrolledBy(table, scroller);
  // One row at least, also in a table that is hidden or has just become shorter
  const last = Math.min(rows.length, Math.max(1, Math.ceil((scrolled + viewHeight) / rowHeight)));
  const first = Math.min(last - 1, Math.max(0, Math.floor(scrolled / rowHeight)));
  const reachesUp = drawn.start === 0 || first >= drawn.start + margin;
  const reachesDown = drawn.end === rows.length || last <= drawn.end - margin;
  if (first >= drawn.end || last <= drawn.start) {
    // Pulled far away: what can be seen comes first, the rows around it a frame later.
    drawRange(table, { start: first, end: last });
    scheduleDraw();
  } else if (isResized || !reachesUp || !reachesDown) {
    drawRange(table, bounds(rows.length, scrolled, viewHeight, rowHeight));
  }
}

const room: Markup = html`<tr aria-hidden="true"><td class="pa-window-spacer" colspan="${purchaseColumns.length}"></td></tr>`;

function setRoom(row: Element | null, count: number): void {
  row?.firstElementChild?.setAttribute('style', `height:${count * rowHeight}px`);
}

function makeRows(start: number, end: number): HTMLElement[] {
  const template = document.createElement('template');
  setHtml(template, rawHtml(rowsHtml(rows.slice(start, end), options)));
  const made = [...template.content.children].filter((row) => row instanceof HTMLElement);
  if (editHint) markEditable(made, editHint);
  dress(made);
  for (const row of made) row.classList.toggle(openedClass, row.dataset.purchaseRowId === openedRow);
  return made;
}

const openedClass = 'pa-last-opened';

export function markOpened(id: string): void {
  openedRow = id;
  for (const row of table ? dataRows(table.body) : []) {
    row.classList.toggle(openedClass, row.dataset.purchaseRowId === id);
  }
}

/** Rows that are there already stay, with the focus that may be in them. */
function drawRange({ body }: Table, { start, end }: Range): void {
  if (start >= drawn.end || end <= drawn.start) {
    setHtml(body, html`${room}${room}`);
    body.firstElementChild?.after(...makeRows(start, end));
  } else {
    for (const [place, row] of dataRows(body).entries()) {
      const index = drawn.start + place;
      if (index < start || index >= end) row.remove();
    }
    if (start < drawn.start) body.firstElementChild?.after(...makeRows(start, drawn.start));
    if (end > drawn.end) body.lastElementChild?.before(...makeRows(drawn.end, end));
  }
  setRoom(body.firstElementChild, start);
  setRoom(body.lastElementChild, rows.length - end);
  drawn = { start, end };
  Object.assign(body.dataset, { total: rows.length, windowStart: start, windowEnd: end });
}

function drawAnew(): void {
  drawn = { start: 0, end: 0 };
  if (!table) return;
  if (rows.length === 0) {
    showMessage(blank('blank', '暂无结果', '换个条件再查，或放宽进价差异。'));
    return;
  }
  const scroller = scrollerOf(table);
  viewHeight = scroller.clientHeight;
  drawRange(table, bounds(rows.length, scrolledBy(table, scroller), viewHeight, rowHeight));
  // Only now can the new rows be measured.
  scheduleDraw();
}

/** Stands where the rows would. */
export function showMessage(message: Markup): void {
  table ??= connect();
  if (!table) return;
  rows = [];
  setHtml(table.body, html`<tr class="pa-message"><td colspan="${purchaseColumns.length}">${message}</td></tr>`);
  Object.assign(table.body.dataset, { total: 0, windowStart: 0, windowEnd: 0 });
}

export function show(groups: readonly PurchaseProductGroup[], rowOptions: PurchaseRowOptions): void {
  table ??= connect();
  rows = flatten(groups);
  options = rowOptions;
  openedRow = '';
  if (table) scrollerOf(table).scrollTop = 0;
  drawAnew();
}

/** The same products with other figures: the user stays where he is. */
export function showChanged(groups: readonly PurchaseProductGroup[]): void {
  const focused = document.activeElement?.closest<HTMLElement>('#resultsBody > tr')?.dataset.purchaseRowId;
  rows = flatten(groups);
  drawAnew();
  const row = table && focused && dataRows(table.body).find(({ dataset }) => dataset.purchaseRowId === focused);
  if (row) nameCell(row)?.focus({ preventScroll: true });
}

/** Brings a row into view, no further than needed, and answers it. The heads cover the top of the box. */
export function revealRow(index: number): HTMLElement | null {
  if (!table || index < 0 || index >= rows.length) return null;
  const scroller = scrollerOf(table);
  const scrolled = scrolledBy(table, scroller);
  const heads = table.body.closest('table')?.tHead?.offsetHeight ?? 0;
  const tooHigh = scrolled + heads - index * rowHeight;
  const tooLow = (index + 1) * rowHeight - scrolled - scroller.clientHeight;
  if (tooHigh > 0) scroller.scrollTop -= tooHigh;
  else if (tooLow > 0) scroller.scrollTop += tooLow;
  drawVisible();
  return dataRows(table.body)[index - drawn.start] ?? null;
}
