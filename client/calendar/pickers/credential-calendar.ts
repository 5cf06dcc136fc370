/*
 * Draws one month's days as buttons inside a given element, and lets pages of years or months
 * stand in for them. Keys that turn the month or pick from a page end in `#showMonth`, which
 * closes the page, rebuilds the grid and reports `drawn`. A press on a day changes nothing here:
 * it goes out through `choose`, and the owner answers with `show`, the one place where the chosen
 * day is set.
 */
import type { Day, Month } from '../../../contract/values';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { focusDay, valueForKey } from '../../ui/dates/days';
import { addMonths } from '../../ui/dates/values';
import { icon } from '../../ui/look/icons';
import { dayFrom, today } from '../days';
import { dayOfValue, daysOnPage, firstYearOfPage, yearsFrom, yearsOnPage } from './credential-date-rules';

const markup = html`<div class="credential-date-months">
    <button class="key icon-only" type="button" data-credential-prev aria-label="上个月">${rawHtml(icon('left'))}</button>
    <button class="key" type="button" data-credential-year></button>
    <button class="key" type="button" data-credential-month></button>
    <button class="key icon-only" type="button" data-credential-next aria-label="下个月">${rawHtml(icon('right'))}</button>
  </div>
  <div class="credential-date-choices" hidden></div>
  <div class="credential-date-weekdays" aria-hidden="true">${[...'一二三四五六日'].map((day) => html`<span>${day}</span>`)}</div>
  <div class="credential-date-grid" role="group" aria-label="日期"></div>`;

interface CalendarEvents {
  /** A press on a day. */
  choose(day: Day): void;
  /** A month was drawn, the present one anew or another. */
  drawn?(): void;
}

/** The days of a month, any year's: pages of years and months lead there. */
export class CredentialCalendar {
  readonly #element: HTMLElement;
  readonly #events: CalendarEvents;
  readonly #choices: HTMLElement;
  readonly #grid: HTMLElement;
  #day: Day = today();
  /** On display; looking around doesn't change what is chosen. */
  #month: Month = this.#day.slice(0, 7);
  #firstYear = 1;

  constructor(element: HTMLElement, events: CalendarEvents) {
    this.#element = element;
    this.#events = events;
    setHtml(element, markup);
    this.#choices = this.#part('.credential-date-choices');
    this.#grid = this.#part('.credential-date-grid');
    this.#grid.addEventListener('keydown', (event) => this.#pressKey(event));
    // The listeners sit on parts that stay while their buttons are replaced by `setHtml`, so
    // nothing has to be bound anew. A press on the icon in a key counts for the key; one in the
    // gap between buttons is ignored.
    const onClick = (selector: string, act: (target: HTMLElement) => void): void =>
      this.#part(selector).addEventListener('click', ({ target }) => {
        const button = target instanceof Element && target.closest('button');
        if (button) act(button);
      });
    onClick('[data-credential-prev]', () => this.#turn(-1));
    onClick('[data-credential-next]', () => this.#turn(1));
    // Five years back puts the displayed year sixth on its page: 2025 opens 2020 to 2031.
    onClick('[data-credential-year]', () => this.#showYears(Number(this.#month.slice(0, 4)) - 5));
    onClick('[data-credential-month]', () => this.#showMonths());
    onClick('.credential-date-grid', ({ dataset }) => events.choose(dataset.dateValue ?? this.#day));
    onClick('.credential-date-choices', ({ dataset }) => {
      if (dataset.firstYear) this.#showYears(Number(dataset.firstYear));
      else if (dataset.choice) this.#showMonth(dataset.choice);
    });
  }

  /** The day that is chosen now. */
  show(day: Day): void {
    // Set before drawing, since the pressed state and the tab stop are worked out from it.
    this.#day = day;
    this.#showMonth(day.slice(0, 7));
  }

  focus(): void {
    focusDay(this.#grid, this.#day);
  }

  #part(selector: string): HTMLElement {
    const part = this.#element.querySelector<HTMLElement>(selector);
    if (!part) throw new Error(`The calendar has no ${selector}.`);
    return part;
  }

  #showMonth(month: Month): void {
    this.#month = month;
    // Has to be asked before the redraw, which removes the button that holds the focus.
    const hadFocus = [this.#grid, this.#choices].some((part) => part.contains(document.activeElement));
    // The grid must be visible again before a day in it can take the focus.
    this.#showPage(null);
    this.#part('[data-credential-year]').textContent = `${Number(month.slice(0, 4))}年`;
    this.#part('[data-credential-month]').textContent = `${Number(month.slice(5))}月`;
    const page = daysOnPage(month);
    // One stop for the tab key; inside, the arrow keys lead on.
    const stop = page.includes(this.#day) ? this.#day : `${month}-01`;
    setHtml(this.#grid, html`${page.map((day) => this.#dayButton(day, day === stop))}`);
    if (hadFocus) focusDay(this.#grid, stop);
    this.#events.drawn?.();
  }

  #dayButton(day: Day, isStop: boolean): Markup {
    return html`<button type="button" class="${!day.startsWith(this.#month) && 'adjacent'}" data-date-value="${day}"
      aria-label="${day}" aria-pressed="${String(day === this.#day)}" tabindex="${isStop ? 0 : -1}">${Number(day.slice(8))}</button>`;
  }

  #turn(months: 1 | -1): void {
    const month = addMonths(this.#month, months);
    // Beyond the first or last month that can be written the key does nothing: a month needs seven
    // characters, as in "9999-12", and a year other than 0000.
    if (month.length === 7 && !month.startsWith('0000')) this.#showMonth(month);
  }

  #pressKey(event: KeyboardEvent): void {
    const day = valueForKey(event.key, false);
    // Keys that lead to no day keep their usual effect in the browser.
    if (!day || !dayOfValue(day)) return;
    event.preventDefault();
    // The day's own month is drawn first, even if the day already shows as a neighbour. The arrow
    // keys move the focus alone; what is chosen stays.
    if (!day.startsWith(this.#month)) this.#showMonth(day.slice(0, 7));
    focusDay(this.#grid, day);
  }

  /** The years or months to choose from take the place of the days. */
  #showPage(choices: Markup | null): void {
    // Remembered by position, so that the key for the next twelve years keeps the focus while its
    // page is replaced. Without a focused choice this is -1, which finds no child, and the pressed
    // choice gets the focus instead.
    const focused = [...this.#choices.children].findIndex((choice) => choice.matches(':focus'));
    this.#choices.hidden = !choices;
    setHtml(this.#choices, choices ?? html``);
    this.#grid.hidden = Boolean(choices);
    this.#part('.credential-date-weekdays').hidden = Boolean(choices);
    const next = this.#choices.children[focused] ?? this.#choices.querySelector('[aria-pressed="true"]');
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }

  #choice(month: Month, text: string): Markup {
    // Carries a whole month for years too: from 2025-03, the choice for 2020 is "2020-03", so the
    // month survives a change of year.
    return html`<button class="chip" type="button" data-choice="${month}" aria-pressed="${String(month === this.#month)}">${text}</button>`;
  }

  #showYears(wanted: number): void {
    this.#firstYear = firstYearOfPage(wanted);
    const ofMonth = Number(this.#month.slice(5));
    const choices = yearsFrom(this.#firstYear).map((year) =>
      this.#choice(dayFrom(year, ofMonth, 1).slice(0, 7), `${year}年`),
    );
    // These numbers may lie outside the range: from year 1, the earlier page asks for -11, and
    // `firstYearOfPage` turns that back into 1.
    this.#showPage(html`<button class="key" type="button" data-first-year="${this.#firstYear - yearsOnPage}">前12年</button>
      <button class="key" type="button" data-first-year="${this.#firstYear + yearsOnPage}">后12年</button>
      ${choices}`);
  }

  #showMonths(): void {
    const year = Number(this.#month.slice(0, 4));
    const months = Array.from({ length: 12 }, (_, index) => index + 1);
    this.#showPage(html`${months.map((month) => this.#choice(dayFrom(year, month, 1).slice(0, 7), `${month}月`))}`);
  }
}
