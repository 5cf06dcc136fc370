/*
 * Turns a pull on a head's edge, or an arrow key, into a new column width. While a drag lasts,
 * each frame writes the width into the shared settings and dresses the heads, but storage is
 * written only when the pointer comes up. The settings from before the drag are held along with
 * it, so that a cancelled drag, new rows or a failed save can put them back. Only one drag runs at
 * a time, and keys do nothing meanwhile.
 */
import type { PurchaseTableColumn } from './columns';
import { current, keepSettings, resultsTable, say, tableHost } from './current';
import { dressHeads } from './heads';
import { limitedWidth, type PurchaseTableSettings } from './settings';

/** The right edge of a head is moved by mouse, finger or the arrow keys. */

interface Drag {
  /**
   * As it was when the drag began: every width is reckoned from this one, so limits and rounding
   * don't add up along the way.
   */
  readonly column: PurchaseTableColumn;
  readonly pointer: number;
  readonly startX: number;
  readonly before: PurchaseTableSettings;
}

/** The pointer comes up over some head: that is no click on it. */
const clickPauseMs = 400;
const keySteps: Readonly<Record<string, number>> = { ArrowRight: 10, ArrowLeft: -10 };

let drag: Drag | null = null;
let draggedTo = 0;
let frame = 0;
let clicksFrom = 0;

const edgeAt = ({ target }: Event): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('[data-pa-resize]') : null;

const columnOf = (edge: HTMLElement | null): PurchaseTableColumn | undefined =>
  current.settings.columns.find(({ key }) => key === edge?.dataset.paResize);

/**
 * Builds new settings and leaves the old object untouched, since `before` still points to it.
 */
function showWidth(column: PurchaseTableColumn, width: number): void {
  const limited = limitedWidth(width, column, tableHost());
  const columns = current.settings.columns.map((each) =>
    each.key === column.key ? { ...each, width: limited } : each,
  );
  current.settings = { ...current.settings, columns };
  dressHeads();
}

function keep(before: PurchaseTableSettings): void {
  const isKept = keepSettings(current.settings);
  say(isKept ? '' : '列宽没有保存：这台设备的存储空间已满');
  if (isKept) return;
  current.settings = before;
  dressHeads();
}

function showDragged(): void {
  frame = 0;
  // A column 120 wide, taken at 500 and now at 560, becomes 120 + 560 - 500 = 180.
  if (drag) showWidth(drag.column, drag.column.width + draggedTo - drag.startX);
}

function endDrag(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  drag = null;
  // The browser sends its click after the pointer is up, when `drag` is already null, so a time
  // has to tell that click apart.
  clicksFrom = performance.now() + clickPauseMs;
  resultsTable()?.classList.remove('pa-resizing');
}

/** The column has its former width again. */
export function abandonDrag(): void {
  if (!drag) return;
  current.settings = drag.before;
  endDrag();
  dressHeads();
}

function beginDrag(event: PointerEvent): void {
  const edge = edgeAt(event);
  const column = columnOf(edge);
  if (!edge || !column || event.button !== 0 || drag) return;
  event.preventDefault();
  event.stopPropagation();
  edge.setPointerCapture(event.pointerId);
  drag = { column, pointer: event.pointerId, startX: event.clientX, before: current.settings };
  resultsTable()?.classList.add('pa-resizing');
}

function followPointer({ pointerId, clientX }: PointerEvent): void {
  if (drag?.pointer !== pointerId) return;
  draggedTo = clientX;
  frame ||= requestAnimationFrame(showDragged);
}

function finishDrag({ pointerId, clientX }: PointerEvent): void {
  if (drag?.pointer !== pointerId) return;
  // Taken out first because endDrag forgets the drag. The last width is then drawn directly, as
  // the waiting frame may not have run and is cancelled.
  const { before } = drag;
  draggedTo = clientX;
  showDragged();
  endDrag();
  keep(before);
}

function pressKey(event: KeyboardEvent): void {
  const column = columnOf(edgeAt(event));
  const step = keySteps[event.key];
  if (!column || !step || drag) return;
  event.preventDefault();
  const before = current.settings;
  showWidth(column, column.width + step);
  keep(before);
}

export function startWidths(heads: HTMLElement): void {
  heads.addEventListener('pointerdown', beginDrag);
  heads.addEventListener('pointermove', followPointer);
  heads.addEventListener('pointerup', finishDrag);
  heads.addEventListener('pointercancel', ({ pointerId }) => drag?.pointer === pointerId && abandonDrag());
  heads.addEventListener('keydown', pressKey);
  const swallow = (event: Event): void => {
    if (drag || edgeAt(event) || performance.now() < clicksFrom) event.stopImmediatePropagation();
  };
  // Capturing puts this ahead of the sorting listener on the same element, whichever was added
  // first.
  heads.addEventListener('click', swallow, true);
}
