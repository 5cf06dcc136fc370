import type { LinePricing } from '../../core/cart-prices/line';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { CheckoutCartLine } from '../services';
import { markMagnitude } from '../session/shown';
import { cartRow, type RowFacts, rowFacts } from './row';

/**
 * The rows of the order on the page. A long order changes in one line at a time, and a slow computer has no time to draw
 * the others again: each row is held against its line, and only what differs is written.
 */

/** The browser finds out whether later ones can be seen, which takes it two rounds: too long for the line just scanned. */
const mostInSight = 12;

const drawn = new WeakMap<Element, RowFacts>();

const rowsIn = (list: HTMLElement): NodeListOf<HTMLElement> => list.querySelectorAll('[data-outage-item]');

/** `newestFirst` is how they stand on the page. */
export function drawRows(list: HTMLElement, newestFirst: readonly (readonly [CheckoutCartLine, LinePricing])[]): void {
  if (newestFirst.length === 0) {
    setHtml(list, html`<p class="outage-empty">尚未添加商品</p>`);
    return;
  }
  // What stands there without an order goes with the first line.
  if (!list.querySelector('#clearOutageOrder')) setHtml(list, clearControl);
  const left = new Map([...rowsIn(list)].map((row) => [row.dataset.outageItem, row]));
  const rows = newestFirst.map(([line, pricing]) => {
    const row = left.get(line.id) ?? newRow(line.id);
    left.delete(line.id);
    drawRow(row, rowFacts(line, pricing));
    return row;
  });
  for (const row of left.values()) row.remove();
  let place = list.firstElementChild;
  for (const [index, row] of rows.entries()) {
    if (row === place) place = row.nextElementSibling;
    else list.insertBefore(row, place);
    row.classList.toggle('earlier', index >= mostInSight);
  }
}

const clearControl = html`<button type="button" class="key bare outage-clear-order" id="clearOutageOrder">${rawHtml(icon('trash', 'small'))}清空订单</button>`;

function newRow(id: string): HTMLElement {
  const row = document.createElement('button');
  row.type = 'button';
  row.className = 'outage-cart-item';
  row.dataset.outageItem = id;
  row.ariaPressed = 'false';
  row.tabIndex = -1;
  return row;
}

function drawRow(row: HTMLElement, facts: RowFacts): void {
  const before = drawn.get(row);
  if (before && isSame(before, facts)) return;
  drawn.set(row, facts);
  setHtml(row, cartRow(facts));
  markMagnitude(row, facts.total);
}

function isSame(one: RowFacts, other: RowFacts): boolean {
  const others = Object.values(other);
  return Object.values(one).every((value, place) => value === others[place]);
}

/** `reachable` is the one row that the tab key stops at; from there the arrows lead to the others. */
export function markRows(list: HTMLElement, { selected, reachable }: { selected: string; reachable: string }): void {
  for (const row of rowsIn(list)) {
    const isSelected = row.dataset.outageItem === selected;
    const tabIndex = row.dataset.outageItem === reachable ? 0 : -1;
    if (row.ariaPressed !== String(isSelected)) {
      row.classList.toggle('selected', isSelected);
      row.ariaPressed = String(isSelected);
    }
    if (row.tabIndex !== tabIndex) row.tabIndex = tabIndex;
  }
}
