/*
 * Fills a grid with buttons for the days of a month or the months of a year, and keeps one of them
 * reachable by the tab key. The value in each button's `data-date-value` ties the parts together:
 * drawing, focusing and the arrow keys all find their day through it. The focused element itself
 * is the only record of where the keyboard stands, so a redraw has to read it before the old
 * buttons go.
 */
import { addDays, addMonths, type DateBounds, daysInMonth, isOffered, leadingDays, twoDigits } from './values';

/** The grid of a month's days, or of a year's months. */
interface DaysView {
  /**
   * Decides the form of the values too: "2026-03" for months, "2026-03-09" for days. `selected`
   * and `today` match a button only in the same form.
   */
  readonly ofMonths: boolean;
  /** "2026-03" */
  readonly month: string;
  readonly bounds: DateBounds;
  /** The chosen day or month. */
  readonly selected: string;
  readonly today: string;
}

export function drawDays(grid: HTMLElement, view: DaysView): void {
  // Has to come before the children are replaced, because a removed button loses the focus.
  const focused = grid.contains(document.activeElement) ? focusedValue() : undefined;
  grid.classList.toggle('varno-date-months', view.ofMonths);
  grid.replaceChildren(...(view.ofMonths ? monthButtons(view) : dayCells(view)));
  const buttons = [...grid.querySelectorAll<HTMLButtonElement>('button:enabled')];
  const withValue = (value: string | undefined) => buttons.find(({ dataset }) => dataset.dateValue === value);
  // One stop for the tab key; inside, the arrow keys lead on.
  const stop = withValue(focused) ?? withValue(view.selected) ?? withValue(view.today) ?? buttons[0];
  if (stop) stop.tabIndex = 0;
  // If the focused value is gone or disabled after the redraw, the focus goes to the fallback
  // instead of dropping out of the grid.
  if (focused) stop?.focus({ preventScroll: true });
}

/**
 * Works only on what is drawn: for a value of another month or a disabled one, nothing changes.
 * The old stop is taken back so that the tab key still finds just one.
 */
export function focusDay(grid: HTMLElement, value: string): void {
  const buttons = [...grid.querySelectorAll<HTMLButtonElement>('button:enabled')];
  const target = buttons.find(({ dataset }) => dataset.dateValue === value);
  if (!target) return;
  for (const button of buttons) button.tabIndex = button === target ? 0 : -1;
  target.focus({ preventScroll: true });
}

/** The day or month that an arrow key leads to from the one that has the focus. */
export function valueForKey(key: string, ofMonths: boolean): string | null {
  const focused = focusedValue();
  const row = ofMonths ? 3 : 7;
  // A step down is a whole row: from 2026-03-09 seven days on to 2026-03-16, or three months among
  // months. Other keys have no step and give null.
  const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -row, ArrowDown: row }[key];
  if (!focused || !step) return null;
  return ofMonths ? addMonths(focused, step) : addDays(focused, step);
}

function focusedValue(): string | undefined {
  return document.activeElement instanceof HTMLElement ? document.activeElement.dataset.dateValue : undefined;
}

function monthButtons(view: DaysView): HTMLElement[] {
  const year = view.month.slice(0, 4);
  return Array.from({ length: 12 }, (_, index) =>
    valueButton(view, `${year}-${twoDigits(index + 1)}`, `${index + 1}月`),
  );
}

function dayCells(view: DaysView): HTMLElement[] {
  const blanks = Array.from({ length: leadingDays(view.month) }, () => document.createElement('span'));
  const days = Array.from({ length: daysInMonth(view.month) }, (_, index) =>
    valueButton(view, `${view.month}-${twoDigits(index + 1)}`, String(index + 1)),
  );
  // The button's text is only the number, so the full date is given as its label.
  for (const day of days) day.ariaLabel = day.dataset.dateValue ?? null;
  // The month's last week is whole, like the others.
  const fillers = Array.from({ length: (7 - ((blanks.length + days.length) % 7)) % 7 }, () => {
    const filler = document.createElement('span');
    filler.ariaHidden = 'true';
    return filler;
  });
  return [...blanks, ...days, ...fillers];
}

function valueButton({ bounds, selected, today }: DaysView, value: string, text: string): HTMLButtonElement {
  const button = document.createElement('button');
  button.type = 'button';
  button.dataset.dateValue = value;
  button.textContent = text;
  button.ariaPressed = String(value === selected);
  button.classList.toggle('selected', value === selected);
  button.classList.toggle('today', value === today);
  if (value === today) button.ariaCurrent = 'date';
  button.disabled = !isOffered(value, bounds);
  // Every button starts outside the tab order; `drawDays` then lets one in.
  button.tabIndex = -1;
  return button;
}
