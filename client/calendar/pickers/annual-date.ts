/*
 * Lets the user choose a month and a day, and writes them back as a whole date. Opening copies the
 * input's date into `#month` and `#day`; the wheels change only these two, and the input is
 * written on confirming. Another month brings a new day wheel with as many rows as that month has
 * days. One dialog is made at the first opening and serves every input after that.
 */
import type { Day } from '../../../contract/values';
import { html, rawHtml } from '../../core/dom';
import { useOwnDatePicker } from '../../ui/dates/trigger';
import { daysInMonth, isDay, twoDigits } from '../../ui/dates/values';
import { DateWheel } from '../../ui/dates/wheel';
import { icon } from '../../ui/look/icons';
import { today } from '../days';
import { FieldDialog } from './field-dialog';

/** For what comes back every year: a month and a day, on two wheels. The input holds a whole date all the same. */

const leapYear = '2000';

const shown = (month: number, day: number): string => `${month}月${day}日`;
const shownDay = (value: Day): string => shown(Number(value.slice(5, 7)), Number(value.slice(8, 10)));
/** February always has its 29th. */
const daysOf = (month: number): number => daysInMonth(`${leapYear}-${twoDigits(month)}`);

/** In the year that the input holds already, unless that has no such day. */
function annualDate(value: string, month: number, day: number): Day {
  const monthAndDay = `-${twoDigits(month)}-${twoDigits(day)}`;
  // An input with 2027-03-05 and a choice of 8 April gives 2027-04-08. For 29 February, 2027 has
  // no such day, so the result is 2000-02-29. An empty input takes the current year.
  const date = (value || today()).slice(0, 4) + monthAndDay;
  return isDay(date) ? date : leapYear + monthAndDay;
}

class AnnualDateDialog extends FieldDialog {
  /**
   * Month and day count from 1, the rows of the wheels from 0; `#wheel` and the calls of `show`
   * convert between them.
   */
  #month = 1;
  #day = 1;
  #monthWheel: DateWheel | null = null;
  #dayWheel: DateWheel | null = null;

  constructor() {
    super({
      id: 'annualDatePicker',
      titleId: 'annualDateTitle',
      closing: '[data-annual-close], [data-annual-cancel]',
      // With both fields empty, `isCurrent` answers false for the wheels of the dialog that has
      // ended.
      ended: () => {
        this.#monthWheel = null;
        this.#dayWheel = null;
      },
      content: html`<header class="dialog-head">
          <div><small id="annualDateTitle">每年日期</small><b data-annual-summary role="status"></b></div>
          <span class="spring"></span>
          <button class="key bare icon-only" type="button" data-annual-close aria-label="关闭">${rawHtml(icon('close'))}</button>
        </header>
        <div class="annual-date-body">
          <div class="annual-date-labels" aria-hidden="true"><span>月份</span><span>日期</span></div>
          <div class="annual-date-columns"><div data-annual-months></div><div data-annual-days></div></div>
        </div>
        <footer>
          <button class="key" type="button" data-annual-cancel>取消</button>
          <button class="key main" type="button" data-annual-confirm>确定</button>
        </footer>`,
    });
    this.part('[data-annual-confirm]').addEventListener('click', () => this.#confirm());
  }

  override open(input: HTMLInputElement): void {
    // An empty input starts at today's month and day.
    const value = input.value || today();
    this.#month = Number(value.slice(5, 7));
    this.#day = Number(value.slice(8, 10));
    super.open(input);
    // Wheels can't be scrolled before they are displayed.
    this.#monthWheel = this.#wheel('annualMonth', '月份', 12, '月', (month) => {
      // The wheel may report the month that is already chosen; the day wheel is then left as it
      // is.
      if (month !== this.#month) {
        this.#month = month;
        this.#showDays();
      }
      this.#showSummary();
    });
    this.part('[data-annual-months]').replaceChildren(this.#monthWheel.element);
    this.#monthWheel.show(this.#month - 1);
    this.#showDays();
    this.#showSummary();
    this.#monthWheel.element.focus({ preventScroll: true });
  }

  #showDays(): void {
    const count = daysOf(this.#month);
    // From 31 January to February the day becomes 29. Turning on to March leaves it at 29, as the
    // earlier day isn't kept.
    this.#day = Math.min(this.#day, count);
    // Takes the place of the previous day wheel, which from here on is no longer current.
    this.#dayWheel = this.#wheel('annualDay', '日期', count, '日', (day) => {
      this.#day = day;
      this.#showSummary();
    });
    this.part('[data-annual-days]').replaceChildren(this.#dayWheel.element);
    this.#dayWheel.show(this.#day - 1);
  }

  #wheel(id: string, label: string, count: number, unit: string, choose: (number: number) => void): DateWheel {
    const last = count - 1;
    const wheel: DateWheel = new DateWheel({
      id,
      label,
      rows: Array.from({ length: count }, (_, row) => `${row + 1}${unit}`),
      choose: (row) => choose(row + 1),
      // Keys other than these four give `null`. Row 0 is a real answer, which `??` lets through
      // where `||` would lose it. At either end the arrows stay on the last row reached.
      rowForKey: (key, row) =>
        ({ ArrowUp: Math.max(0, row - 1), ArrowDown: Math.min(last, row + 1), Home: 0, End: last })[key] ?? null,
      // Asked only later, when `wheel` has its value. A day wheel replaced after a change of month
      // answers false.
      isCurrent: () => wheel === this.#monthWheel || wheel === this.#dayWheel,
    });
    wheel.element.classList.add('annual-date-wheel');
    return wheel;
  }

  #showSummary(): void {
    const summary = this.part('[data-annual-summary]');
    const text = `每年${shown(this.#month, this.#day)}`;
    // The element is a status, which screen readers may read out when it is written, so the same
    // text isn't set twice.
    if (summary.textContent !== text) summary.textContent = text;
  }

  #confirm(): void {
    // A wheel that is still turning counts as it stands; the months may bring other days.
    this.#monthWheel?.settle();
    this.#dayWheel?.settle();
    // The year comes from the input as it is now, since the wheels hold none.
    if (this.input) this.write(annualDate(this.input.value, this.#month, this.#day));
  }
}

let dialog: AnnualDateDialog | null = null;

function open(input: HTMLInputElement | null | undefined): void {
  // Does nothing for a missing or disabled input, nor while the dialog is open, so a choice under
  // way isn't lost to a second call.
  if (!input || input.matches(':disabled') || dialog?.element.open) return;
  dialog ??= new AnnualDateDialog();
  dialog.open(input);
}

export function startAnnualDatePicker(): void {
  window.VarnoAnnualDatePicker = Object.freeze({ open });
  const input = document.querySelector<HTMLInputElement>('#calendarTaskYearlyDate');
  // The global is already set by now, so a page without this field can still open the picker for
  // another input.
  if (!input) return;
  const named = (value: string): string => (value ? `每年${shownDay(value)}` : '选择每年日期');
  useOwnDatePicker(input, { open, shown: shownDay, named });
}
