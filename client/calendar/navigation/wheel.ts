/*
 * Lets the user choose a year and a month by scrolling or pressing rows in two columns, then shows
 * that month. Opening fills the columns and puts them on the viewed month; each scroll or press
 * updates the kept year and month and the text of the selection. A pressed row takes precedence
 * over the one in the middle until its column comes to rest or the user moves it again. Confirming
 * reads the columns a last time before the dialog closes.
 */
import { $, html, setHtml } from '../../core/dom';
import { dayFrom } from '../days';
import { calendar } from '../page-state';
import { firstYear, lastYear, showMonth } from './months';

/** Two columns that are scrolled until the wanted year and month stand in the middle. */

const settlingTime = 140;

/**
 * The last values read; they stand in whenever a column can't be read.
 */
let wheelYear = 0;
/** From 0. */
let wheelMonth = 0;
/**
 * True from the request of a frame until it runs.
 */
let willRead = false;
/**
 * One timer for each column, so that scrolling one doesn't put off the other's snapping.
 */
const settling = new Map<HTMLElement, ReturnType<typeof setTimeout>>();
/** The row that a column is on its way to: it counts already, should the user confirm before it has arrived. */
const pressed = new Map<HTMLElement, HTMLElement>();

const yearColumn = (): HTMLElement | null => $('#calendarYearWheel');
const monthColumn = (): HTMLElement | null => $('#calendarMonthWheel');
const itemsOf = (column: HTMLElement): HTMLElement[] => [...column.querySelectorAll<HTMLElement>('[data-wheel-value]')];

export function bindCalendarWheels(signal: AbortSignal): void {
  for (const column of [yearColumn(), monthColumn()]) {
    column?.addEventListener('scroll', () => followScroll(column), { passive: true, signal });
    column?.addEventListener('click', ({ target }) => pressItem(column, target), { signal });
    // The user takes the column over, so the row it was on its way to no longer counts.
    for (const taking of ['touchstart', 'wheel', 'keydown'])
      column?.addEventListener(taking, () => pressed.delete(column), { passive: true, signal });
  }
}

function pressItem(column: HTMLElement, target: EventTarget | null): void {
  const item = target instanceof Element && target.closest<HTMLElement>('[data-wheel-value]');
  if (!item) return;
  // Noted before the reading below, which would otherwise take the row that is still in the
  // middle.
  pressed.set(column, item);
  scrollWheelTo(column, Number(item.dataset.wheelValue), 'smooth');
  readCalendarWheels();
}

export function openCalendarWheel(): void {
  const dialog = $<HTMLDialogElement>('#calendarWheelDialog');
  if (!dialog || dialog.open) return;
  buildCalendarWheels();
  // A row pressed before an earlier closing would otherwise outweigh the viewed month.
  pressed.clear();
  wheelYear = Number(calendar.viewedMonth.slice(0, 4));
  // Kept from 0, as the rows are numbered: '2035-11' gives 10.
  wheelMonth = Number(calendar.viewedMonth.slice(5)) - 1;
  dialog.showModal();
  // Only what is laid out can be scrolled.
  requestAnimationFrame(() => {
    scrollWheelTo(yearColumn(), wheelYear);
    scrollWheelTo(monthColumn(), wheelMonth);
    readCalendarWheels();
  });
}

export async function confirmCalendarWheel(): Promise<void> {
  // A scroll may still be waiting for its frame. This has to come before the closing, as a closed
  // dialog's columns have no height to read by.
  readCalendarWheels();
  $<HTMLDialogElement>('#calendarWheelDialog')?.close();
  await showMonth(dayFrom(wheelYear, wheelMonth + 1, 1).slice(0, 7));
}

function buildCalendarWheels(): void {
  // Both ends count: 2100 - 1900 + 1 = 201 rows.
  const years = Array.from({ length: lastYear - firstYear + 1 }, (_, index) => firstYear + index);
  fill(yearColumn(), years, String);
  fill(monthColumn(), [...Array(12).keys()], (month) => `${month + 1}月`);
}

function fill(column: HTMLElement | null, values: readonly number[], textOf: (value: number) => string): void {
  // The rows don't change, so later openings keep those of the first.
  if (!column || column.querySelector('[data-wheel-value]')) return;
  // The column itself has the keyboard's focus, and scrolls by the arrow keys.
  const item = (value: number) =>
    html`<button type="button" tabindex="-1" data-wheel-value="${value}">${textOf(value)}</button>`;
  setHtml(column, html`${values.map(item)}`);
}

/**
 * How far to scroll until the row stands in the middle: at 400 px, 40 px high, in a column of 200
 * px, that is 400 - (200 - 40) / 2 = 320. The first rows would give less than 0 and get 0.
 * `offsetTop` counts from the offset parent, so this holds as long as that is the column.
 */
const centreOf = (column: HTMLElement, item: HTMLElement): number =>
  Math.max(0, item.offsetTop - (column.clientHeight - item.offsetHeight) / 2);

function scrollWheelTo(column: HTMLElement | null, value: number, behavior: ScrollBehavior = 'instant'): void {
  const item = column && itemsOf(column).find(({ dataset }) => dataset.wheelValue === String(value));
  if (!item) return;
  column.scrollTo({ top: centreOf(column, item), behavior });
  select(column, item);
}

function select(column: HTMLElement, chosen: HTMLElement): void {
  for (const item of column.querySelectorAll('.is-selected')) item.classList.toggle('is-selected', item === chosen);
  chosen.classList.add('is-selected');
}

/**
 * Compares positions on the screen, so it is right in the middle of a scroll too. Of two rows
 * equally far away the earlier one wins; a column without rows gives undefined.
 */
function nearestWheelItem(column: HTMLElement): HTMLElement | undefined {
  const middle = column.getBoundingClientRect().top + column.clientHeight / 2;
  const distance = (item: HTMLElement): number => {
    const { top, height } = item.getBoundingClientRect();
    return Math.abs(top + height / 2 - middle);
  };
  const [first, ...others] = itemsOf(column).map((item) => ({ item, away: distance(item) }));
  return first && others.reduce((nearest, other) => (other.away < nearest.away ? other : nearest), first).item;
}

/** Takes what stands in the middle. */
function readCalendarWheels(): void {
  // `??` and not `||`: January is 0 and must count as read.
  wheelYear = readWheel(yearColumn()) ?? wheelYear;
  wheelMonth = readWheel(monthColumn()) ?? wheelMonth;
  const selection = $('#calendarWheelSelection');
  if (selection) selection.textContent = `${wheelYear}年 ${wheelMonth + 1}月`;
}

/**
 * Gives the value of the pressed row, or else of the nearest one, and marks it. Null means that
 * there was nothing to read, and the caller keeps its former value.
 */
function readWheel(column: HTMLElement | null): number | null {
  // Without a height nothing lies in the middle.
  const item = column?.clientHeight && (pressed.get(column) ?? nearestWheelItem(column));
  if (!column || !item) return null;
  select(column, item);
  return Number(item.dataset.wheelValue);
}

/**
 * Every scroll event starts the wait of 140 ms again, so the column snaps only once it has been
 * still for that long.
 */
function followScroll(column: HTMLElement): void {
  readBeforeNextFrame();
  clearTimeout(settling.get(column));
  settling.set(
    column,
    setTimeout(() => snapCalendarWheel(column), settlingTime),
  );
}

function readBeforeNextFrame(): void {
  // Several scroll events, even from both columns, share one reading per frame.
  if (willRead) return;
  willRead = true;
  requestAnimationFrame(() => {
    willRead = false;
    readCalendarWheels();
  });
}

function snapCalendarWheel(column: HTMLElement): void {
  // The column has come to rest, so from here on its position decides.
  pressed.delete(column);
  const item = column.clientHeight ? nearestWheelItem(column) : undefined;
  if (!item) return;
  readCalendarWheels();
  const top = centreOf(column, item);
  // Scrolling here fires scroll events and leads back to this function. The pixel of tolerance
  // ends the round: with 320 wanted, 319.4 is left alone, while 318 is moved.
  if (Math.abs(column.scrollTop - top) > 1) column.scrollTo({ top, behavior: 'smooth' });
}
