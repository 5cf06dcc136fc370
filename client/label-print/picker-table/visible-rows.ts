import type { LabelProductRow } from '../../../contract/label-print';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { windowsMarketWindow } from '../../ui/columns/row-window';
import { putLast } from '../../ui/reorder/lists';
import type { RowMaker } from './table';

/** Of a page of the table only the rows that can be seen are drawn, so that it scrolls without a stop. */

/** Larger letters make higher rows. */
let rowHeight = 38;

let table: { body: HTMLElement; rows: readonly LabelProductRow[]; make: RowMaker } | null = null;

const room = (height: number): Markup =>
  html`<tr class="lp-room" aria-hidden="true"><td style="height:${height}px"></td></tr>`;

/**
 * Fills an empty table: first what can be seen, a frame later the rows around it. Its box keeps its place if the list is
 * as long as the one before.
 */
export function fillTable(box: HTMLElement, rows: readonly LabelProductRow[], make: RowMaker): void {
  const body = box.querySelector('tbody');
  if (!body) return;
  setHtml(body, html`${room(0)}${room(rows.length * rowHeight)}`);
  table = { body, rows, make };
  drawVisibleRows(box, 1);
  requestAnimationFrame(() => {
    rowHeight = body.rows[1]?.getBoundingClientRect().height || rowHeight;
    drawVisibleRows(box);
  });
}

function makeRows(indexes: readonly number[]): HTMLElement[] {
  const { rows = [], make } = table ?? {};
  const template = document.createElement('template');
  const markup = indexes.map((index) => (rows[index] && make ? make(rows[index]).text : ''));
  setHtml(template, rawHtml(markup.join('')));
  return [...template.content.children].filter((row) => row instanceof HTMLElement);
}

/** Brings a row into the middle of the box. */
export function showTableRow(box: HTMLElement, index: number): void {
  box.scrollTo({ top: index * rowHeight - box.clientHeight / 2 });
}

/** Rows that are there already stay as they are, with their ticks. */
export function drawVisibleRows(box: HTMLElement, around = 10): void {
  if (!table?.body.isConnected) return;
  const { body, rows } = table;
  const [start, end] = windowsMarketWindow(rows.length, box.scrollTop, box.clientHeight, rowHeight, around);
  const [above, ...present] = [...body.children].filter((row) => row instanceof HTMLElement);
  const below = present.pop();
  if (!above || !below) return;
  const drawn = new Map(present.map((row) => [Number(row.dataset.index), row]));
  const indexes = Array.from({ length: end - start }, (_, place) => start + place);
  const missing = indexes.filter((index) => !drawn.has(index));
  if (missing.length === 0 && drawn.size === indexes.length) return;
  for (const [place, row] of makeRows(missing).entries()) {
    const index = missing[place] ?? 0;
    row.dataset.index = String(index);
    drawn.set(index, row);
  }
  for (const [index, row] of drawn) if (index < start || index >= end) row.remove();
  const height = (element: HTMLElement, count: number) =>
    element.firstElementChild?.setAttribute('style', `height:${count * rowHeight}px`);
  height(above, start);
  height(below, rows.length - end);
  putLast(body, [above, ...indexes.flatMap((index) => drawn.get(index) ?? []), below]);
}
