/*
 * Lets the mouse change column widths in the desktop shell and lays the widths out in the table.
 * `applyWindowsProductColumns` adds a handle to each head and, once for each table, the listeners
 * that start a drag. A drag changes the column objects in the shared state directly and has them
 * laid out at each move. It ends either kept, which stores the widths, or cancelled, which puts
 * the old ones back.
 */
import { isWindowsProductClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { takeEvent } from '../../core/taken-event';
import type { InquiryColumn, InquiryTablePreferences } from '../services';
import { storeTablePreferences } from './preferences-store';
import { shownColumnWidths, visibleWidth, windowsColumnWidth } from './widths';

/** In the desktop shell the mouse drags the right edge of a column's head. */

/** The mouse comes up over some head: that is no click on it. */
const clickPauseMs = 250;

interface TableDrags {
  /** Ends the drag under way and gives the column its old width. */
  cancel: (() => void) | null;
  /**
   * In the time of `performance.now()`; clicks before this moment are swallowed, and 0 holds none
   * back.
   */
  clicksFrom: number;
}

/**
 * An entry also shows that the table has its listeners, so they aren't added again at the next
 * redraw.
 */
const drags = new WeakMap<HTMLTableElement, TableDrags>();

const widthOfCard = (table: HTMLTableElement): number => table.parentElement?.clientWidth ?? 0;

export function updateWindowsProductWidths(table: HTMLTableElement, { columns }: InquiryTablePreferences): void {
  // The limited width is written back into the preferences, so a later save stores the limited
  // value and not the raw one.
  for (const column of columns) column.width = windowsColumnWidth(column);
  const available = widthOfCard(table);
  const widths = shownColumnWidths(columns, available);
  for (const [key, width] of widths) {
    const element = table.querySelector<HTMLElement>(`col[data-column-key="${key}"]`);
    if (element) element.style.width = `${width}px`;
  }
  const width = visibleWidth(columns, widths);
  table.style.setProperty('--market-table-width', `${width}px`);
  // The rows go on to the edge of the card.
  table.style.setProperty('--market-rest-width', `${Math.max(0, available - width)}px`);
}

function saveWindowsProductWidths(): void {
  const { inquiryTablePreferences: preferences } = state;
  if (preferences && !storeTablePreferences(preferences)) {
    services.notice('列宽没有保存：这台设备的存储空间已满。重新打开后会恢复原来的宽度。', true);
  }
}

const resizerOf = ({ target }: Event): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('.windows-column-resizer') : null;

/** After each time the heads were filled anew. */
export function applyWindowsProductColumns(table: HTMLTableElement, preferences: InquiryTablePreferences): void {
  if (!isWindowsProductClient()) return;
  // Ends a running drag before the new widths are laid out, as its handle went away with the old
  // content of the head.
  drags.get(table)?.cancel?.();
  table.classList.add('windows-product-table');
  table.parentElement?.classList.add('windows-product-table-wrap');
  updateWindowsProductWidths(table, preferences);
  // Expects freshly filled heads; a second call on the same ones would give each a second handle.
  for (const head of table.querySelectorAll('th[data-column-key]')) {
    const handle = document.createElement('span');
    handle.className = 'windows-column-resizer';
    handle.title = '拖动调整列宽';
    handle.ariaHidden = 'true';
    head.append(handle);
  }
  if (!drags.has(table)) followMouse(table);
}

function followMouse(table: HTMLTableElement): void {
  const own: TableDrags = { cancel: null, clicksFrom: 0 };
  drags.set(table, own);
  const swallow = (event: Event): void => {
    // Listening in the capture phase lets the table stop a click before it reaches the head, where
    // it would sort.
    if (resizerOf(event) || performance.now() < own.clicksFrom) takeEvent(event);
  };
  table.addEventListener('click', swallow, true);
  table.addEventListener('pointerdown', (event) => beginDrag(table, own, event), true);
}

function beginDrag(table: HTMLTableElement, own: TableDrags, event: PointerEvent): void {
  const handle = resizerOf(event);
  if (!handle || event.button !== 0 || event.pointerType !== 'mouse') return;
  const key = handle.closest('th')?.dataset.columnKey;
  const columns = state.inquiryTablePreferences?.columns ?? [];
  const column = columns.find((each) => each.key === key);
  if (!column?.visible) return;
  takeEvent(event);
  own.cancel?.();
  dragColumn(table, own, { handle, column, columns, pointerId: event.pointerId, startX: event.clientX });
}

interface Grip {
  readonly handle: HTMLElement;
  readonly column: InquiryColumn;
  readonly columns: readonly InquiryColumn[];
  readonly pointerId: number;
  readonly startX: number;
}

function dragColumn(
  table: HTMLTableElement,
  own: TableDrags,
  { handle, column, columns, pointerId, startX }: Grip,
): void {
  // Taken before the next lines overwrite the widths. A cancelled drag restores them by index, so
  // the columns must keep their order meanwhile.
  const before = columns.map(({ width }) => width);
  // From here on each column has the width that it is seen to have.
  const shown = shownColumnWidths(columns, widthOfCard(table));
  // Columns may be shown wider than their stored width to fill the card. Storing what is seen
  // keeps the others still while one is dragged.
  for (const each of columns) each.width = shown.get(each.key) ?? each.width;
  const startWidth = column.width;
  const listeners = new AbortController();
  const early = { capture: true, signal: listeners.signal };
  const applyWidths = (): void => {
    if (state.inquiryTablePreferences) updateWindowsProductWidths(table, state.inquiryTablePreferences);
  };
  const finish = (isKept: boolean): void => {
    // Must come before the capture is released: that fires `lostpointercapture`, whose listener
    // would otherwise call `finish(false)` and undo widths that were to be kept.
    listeners.abort();
    own.cancel = null;
    own.clicksFrom = performance.now() + clickPauseMs;
    document.documentElement.classList.remove('windows-column-dragging');
    if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId);
    if (isKept) {
      saveWindowsProductWidths();
      return;
    }
    for (const [index, each] of columns.entries()) each.width = before[index] ?? each.width;
    applyWidths();
  };
  const isOurs = (event: PointerEvent): boolean => event.pointerId === pointerId;

  own.cancel = () => finish(false);
  document.documentElement.classList.add('windows-column-dragging');
  handle.setPointerCapture(pointerId);
  const move = (event: PointerEvent): void => {
    if (!isOurs(event)) return;
    takeEvent(event);
    // Reckoned from the start of the drag and not from the last move, so limits and rounding don't
    // add up: 55 and a way of 40 give 95.
    column.width = Math.round(startWidth + event.clientX - startX);
    applyWidths();
  };
  const release = (event: PointerEvent): void => {
    if (!isOurs(event)) return;
    takeEvent(event);
    finish(true);
  };
  window.addEventListener('pointermove', move, early);
  window.addEventListener('pointerup', release, early);
  window.addEventListener('pointercancel', (event) => isOurs(event) && finish(false), early);
  // Not in the capture phase, unlike the pointer events. There the window would also get the blur
  // of any element inside it and end the drag.
  window.addEventListener('blur', () => finish(false), { signal: listeners.signal });
  handle.addEventListener('lostpointercapture', () => finish(false), { signal: listeners.signal });
}
