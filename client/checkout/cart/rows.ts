import type { LinePricing } from '../../core/cart-prices/line';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import type { CheckoutCartLine } from '../services';
import { markMagnitude } from '../session/shown';
import { cartRow, type RowFacts, rowFacts } from './row';
import { fitCartText } from './text-fit';

/**
 * The rows of the order on the page. A long order changes in one line at a time, and a slow computer has no time to draw
 * the others again: each row is held against its line, and only what differs is written.
 */

/** More than a screen shows. Older ones go apart, several at a time, and are laid out only when somebody comes near. */
const inSight = 16;
const movedTogether = 8;
/** As in panel.css. A variable there would have the browser look at each of them again. */
const rowHeightPx = 62;

const drawn = new WeakMap<Element, RowFacts>();

const rowsIn = (list: HTMLElement): NodeListOf<HTMLElement> => list.querySelectorAll('[data-outage-item]');

/** `newestFirst` is how they stand on the page. Answers the rows that show something new. */
export function drawRows(
  list: HTMLElement,
  newestFirst: readonly (readonly [CheckoutCartLine, LinePricing])[],
): HTMLElement[] {
  if (newestFirst.length === 0) {
    setHtml(list, html`<p class="outage-empty">尚未添加商品</p>`);
    return [];
  }
  const earlier = list.querySelector<HTMLElement>('.outage-earlier-lines') ?? prepare(list);
  const left = new Map([...rowsIn(list)].map((row) => [row.dataset.outageItem, row]));
  const written: HTMLElement[] = [];
  const rows = newestFirst.map(([line, pricing]) => {
    const row = left.get(line.id) ?? newRow(line.id);
    left.delete(line.id);
    if (drawRow(row, rowFacts(line, pricing))) written.push(row);
    return row;
  });
  for (const row of left.values()) row.remove();
  const apart = Math.max(0, Math.floor((rows.length - inSight) / movedTogether) * movedTogether);
  const newer = rows.splice(0, rows.length - apart);
  earlier.style.minHeight = `${apart * rowHeightPx}px`;
  putInOrder(earlier, rows);
  putInOrder(list, newer);
  return written;
}

let watching: IntersectionObserver | undefined;

/** What stands there without an order goes with the first line. Answers the place for the earlier ones. */
function prepare(list: HTMLElement): HTMLElement {
  const earlier = document.createElement('div');
  earlier.className = 'outage-earlier-lines unseen';
  setHtml(list, clearControl);
  list.prepend(earlier);
  // Otherwise it would hold on to the place of each order that was ever sold.
  watching?.disconnect();
  watching = new IntersectionObserver(
    (changes) => {
      const isNear = changes.at(-1)?.isIntersecting === true;
      earlier.classList.toggle('unseen', !isNear);
      if (isNear) fitCartText(list, [...rowsIn(earlier)]);
    },
    { root: list, rootMargin: '100px' },
  );
  watching.observe(earlier);
  return earlier;
}

/** At the beginning of `place`, where most of them stand already. */
function putInOrder(place: HTMLElement, rows: readonly HTMLElement[]): void {
  let next = place.firstElementChild;
  for (const row of rows) {
    if (row === next) next = row.nextElementSibling;
    else place.insertBefore(row, next);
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

/** False when it shows that already. */
function drawRow(row: HTMLElement, facts: RowFacts): boolean {
  const before = drawn.get(row);
  if (before && isSame(before, facts)) return false;
  drawn.set(row, facts);
  const fresh = document.createElement('template');
  setHtml(fresh, cartRow(facts));
  if (!before || !writeTexts(row, fresh.content)) row.replaceChildren(fresh.content);
  markMagnitude(row, facts.total);
  return true;
}

/** An offer for the whole order changes the amounts of all lines at each code. False when more than texts differ. */
function writeTexts(shown: Node, fresh: Node): boolean {
  if (shown instanceof Text && fresh instanceof Text) {
    if (shown.data !== fresh.data) shown.data = fresh.data;
    return true;
  }
  const isAlike = fresh instanceof DocumentFragment || shown.cloneNode().isEqualNode(fresh.cloneNode());
  const [parts, freshParts] = [[...shown.childNodes], [...fresh.childNodes]];
  if (!isAlike || parts.length !== freshParts.length) return false;
  return parts.every((part, place) => writeTexts(part, freshParts[place] ?? fresh));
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
