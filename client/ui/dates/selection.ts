/*
 * Holds the state of one opening as a single string, `#moment`, always with day and time, such as
 * "2026-03-09T18:30:45", from which the value in the input's own format is cut. `#month` is the
 * page on display and can differ from the moment while the user looks around. Typing, pressing a
 * day and turning wheels all change the moment and then redraw what depends on it. The owner calls
 * `show` once, asks `confirmedValue` for the result and calls `end` when the dialog is done with.
 * The dialog is shared between openings, so `show` sets its parts anew.
 */
import { isPhoneLayout } from '../phone-layout';
import { buenosAiresTime } from './buenos-aires-time';
import { drawDays, focusDay, valueForKey } from './days';
import type { DateDialog } from './dialog';
import { type DateEntry, makeDateEntry } from './entry';
import { type RangePeer, rangePeer } from './peer';
import { datePrompt } from './trigger';
import {
  addMonths,
  baseBounds,
  clamped,
  type DateBounds,
  type DateFormat,
  dateValue,
  deviceTime,
  isEarlier,
  isOffered,
  isWithin,
  type Moment,
  momentOf,
  monthsOfYear,
  movedToMonth,
  narrowed,
  twoDigits,
  yearsOf,
} from './values';
import { DateWheel, type WheelEnd } from './wheel';

/**
 * `position` is where the two digits stand in the moment: in "2026-03-09T18:30:45" the 18 starts
 * at 11, the 30 at 14 and the 45 at 17.
 */
const clockFields = [
  { id: 'varnoDateHour', label: '小时', count: 24, position: 11 },
  { id: 'varnoDateMinute', label: '分钟', count: 60, position: 14 },
  { id: 'varnoDateSecond', label: '秒', count: 60, position: 17 },
] as const;

interface CalendarWheel {
  readonly id: string;
  readonly label: string;
  readonly unit: string;
  readonly first: number;
  readonly last: number;
  /** The month that a year or month on the wheel means, with what is on display. */
  monthFor(chosen: number): string;
}

/** One opening of the picker: what the user has chosen so far for one input, and how the dialog shows it. */
export class DateSelection {
  readonly #dialog: DateDialog;
  readonly #input: HTMLInputElement;
  readonly #format: DateFormat;
  readonly #peer: RangePeer | null;
  readonly #bounds: DateBounds;
  readonly #today = deviceTime().slice(0, 10);
  readonly #entry: DateEntry | undefined;
  #moment: Moment;
  /** The month on display, "2026-03"; looking around doesn't change what is chosen. */
  #month: string;
  #yearWheel: DateWheel | null = null;
  #monthWheel: DateWheel | null = null;
  /**
   * The first and last month that the month wheel was built for, such as "1-12"; empty until there
   * is a wheel.
   */
  #monthsOffered = '';
  #clockWheels: readonly DateWheel[] = [];
  #ended = false;

  constructor(dialog: DateDialog, input: HTMLInputElement, format: DateFormat) {
    this.#dialog = dialog;
    this.#input = input;
    this.#format = format;
    this.#peer = rangePeer(input);
    // The order of these lines matters: the bounds need the peer, `#hasChoice` needs the bounds,
    // and the entry and the moment need `#hasChoice`.
    this.#bounds = this.#currentBounds();
    this.#entry = this.#hasChoice ? makeDateEntry(input) : undefined;
    this.#moment = momentOf(input.value || this.#entry?.beginning || '', format, deviceTime());
    // With crossed limits there is nothing to clamp to, so the moment is left as it was read.
    if (this.#hasChoice) this.#moment = clamped(this.#moment, format, this.#bounds);
    this.#month = this.#moment.slice(0, 7);
  }

  get #hasDays(): boolean {
    return this.#format.type !== 'time';
  }

  get #hasClock(): boolean {
    return this.#format.type === 'time' || this.#format.type === 'datetime-local';
  }

  get #refusesFuture(): boolean {
    return this.#hasDays && this.#input.dataset.dateNoFuture === 'true';
  }

  get #hasChoice(): boolean {
    const { min, max } = this.#bounds;
    // An empty limit is an open one. Only two limits that cross, such as a min of 2026-03-10 with
    // a max of 2026-03-09, leave nothing to choose.
    return !(min && max && isEarlier(max, min));
  }

  #currentBounds(): DateBounds {
    const now = this.#refusesFuture ? buenosAiresTime() : deviceTime();
    // The input's own `max` is set before `baseBounds` reads the input, so the present minute
    // becomes a limit of the dialog as well as of the form.
    if (this.#refusesFuture) this.#input.max = dateValue(now, { ...this.#format, seconds: false });
    const bounds = baseBounds(this.#format, this.#input, Number(now.slice(0, 4)));
    const other = this.#peer?.input.value;
    // When the peer is the end of the range, its value is the latest this input may take;
    // otherwise it is the earliest.
    return narrowed(bounds, this.#peer?.isEnd ? { max: other } : { min: other });
  }

  show(title: string): void {
    const parts = this.#dialog;
    const hasChoice = this.#hasChoice;
    parts.caption.textContent = datePrompt(this.#format.type);
    parts.title.textContent = title;
    parts.confirm.disabled = !hasChoice;
    parts.calendar.hidden = !hasChoice || !this.#hasDays;
    parts.clock.hidden = !hasChoice || !this.#hasClock;
    parts.weekdays.hidden = this.#format.type === 'month';
    parts.calendarWheels.replaceChildren();
    parts.limits.textContent = '';
    parts.selection.hidden = Boolean(this.#entry);
    if (this.#entry) this.#offer(this.#entry);
    if (hasChoice && this.#hasDays) this.#drawCalendar();
    this.#drawSelection();
    // Comes after `#drawSelection`, which empties the error line.
    if (!hasChoice) this.#refuse('现在没有可选的日期。请先改范围另一端的日期，或清除。');
    parts.dialog.showModal();
    // Wheels can't be scrolled before they are displayed.
    if (hasChoice && this.#hasDays) this.#drawWheels();
    if (hasChoice && this.#hasClock) this.#buildClock();
    const first = isPhoneLayout() ? undefined : this.#entry?.firstField;
    (first ?? parts.confirm).focus({ preventScroll: true });
    first?.select();
    // What the form refuses is mended here.
    if (this.#input.validity.customError) this.#refuse(this.#input.validationMessage);
  }

  end(): void {
    // The wheels ask for this flag through `isCurrent`. The entry is removed because the next
    // opening puts its own into the same dialog.
    this.#ended = true;
    this.#entry?.element.remove();
  }

  #offer(entry: DateEntry): void {
    this.#dialog.selection.after(entry.element);
    entry.element.addEventListener('input', () => {
      // A typed day takes effect at once, but only if it passes the range and the bounds.
      // Otherwise the moment keeps its former day and the reason is shown.
      const told = entry.read(false, this.#moment.slice(11));
      const refusal = 'refusal' in told ? told.refusal : this.#refusal(this.#valueOn(told.day));
      if ('day' in told && !refusal) this.chooseValue(told.day);
      else this.#refuse(refusal);
    });
    entry.element.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      // Goes through the button, so Enter does nothing while that is disabled.
      this.#dialog.confirm.click();
    });
  }

  /** The value to write; null when it is refused, and the dialog then says why. */
  confirmedValue(): string | null {
    // The wheels are settled before anything is read, because their `choose` callbacks write to
    // the moment.
    for (const wheel of this.#clockWheels) wheel.settle();
    this.#yearWheel?.settle();
    this.#monthWheel?.settle();
    const told = this.#entry?.read(true, this.#moment.slice(11));
    // A day that was refused during typing never reached the moment. The entry is therefore read
    // once more, and its day goes before the one in the moment.
    const value = told && 'day' in told ? this.#valueOn(told.day) : dateValue(this.#moment, this.#format);
    const refusal = told && 'refusal' in told ? told.refusal : this.#refusal(value);
    if (refusal) this.#refuse(refusal);
    return refusal ? null : value;
  }

  /** The time stays. */
  #valueOn(day: string): string {
    // From index 10 on the moment is "T18:30:45", so the day "2026-03-12" gives
    // "2026-03-12T18:30:45" before it is cut to the format.
    return dateValue(day + this.#moment.slice(10), this.#format);
  }

  #refusal(value: string): string {
    // The peer is read again here, while `#bounds` stays as it was when the picker opened. Its
    // checks come first because the bounds, narrowed by the same peer, could only give the general
    // message.
    const other = this.#peer?.input.value;
    if (other && this.#peer?.isEnd && isEarlier(other, value)) return '开始不能晚于结束，请重新选择。';
    if (other && !this.#peer?.isEnd && isEarlier(value, other)) return '结束不能早于开始，请重新选择。';
    return isWithin(value, this.#bounds) ? '' : '超出可选范围，请重新选择。';
  }

  #refuse(message: string): void {
    this.#dialog.error.textContent = message;
    this.#dialog.error.hidden = !message;
  }

  /** A press on a day or month. */
  chooseValue(value: string): void {
    // A month button carries "2026-03"; the first day is added because the moment needs ten
    // characters before its time.
    const day = this.#format.type === 'month' ? `${value}-01` : value;
    this.#moment = day + this.#moment.slice(10);
    this.#month = day.slice(0, 7);
    this.#drawCalendar();
    this.#drawSelection();
  }

  /** Turns the page of the calendar. */
  turn(months: 1 | -1): void {
    const month = addMonths(this.#month, months);
    // A month without anything to choose is never turned to. The month wheel bounces at that end
    // instead, and the limits are told.
    if (!isOffered(month, this.#bounds)) {
      if (this.#monthWheel) this.#showEnd(this.#monthWheel, months < 0 ? 'start' : 'end');
      return;
    }
    this.#month = month;
    this.#drawCalendar();
  }

  /** Arrow keys walk over the days, also into the next month. */
  pressKeyInDays(event: KeyboardEvent): void {
    const value = valueForKey(event.key, this.#format.type === 'month');
    if (!value) return;
    // Done before the bounds are checked, so that an arrow key at the last day on offer doesn't
    // scroll instead.
    event.preventDefault();
    if (!isOffered(value, this.#bounds)) return;
    // The target must be drawn before it can take the focus. Only the focus walks; the moment
    // waits until the day is chosen.
    if (value.slice(0, 7) !== this.#month) {
      this.#month = value.slice(0, 7);
      this.#drawCalendar();
    }
    focusDay(this.#dialog.days, value);
  }

  /**
   * Unlike `turn`, a calendar wheel also moves what is chosen: 31 January 2026 turned to February
   * becomes the 28th. Clamping may then move it again, so the month on display is taken from the
   * result.
   */
  #chooseMonth(month: string): void {
    if (month === this.#month) return;
    this.#moment = clamped(movedToMonth(this.#moment, month, this.#format), this.#format, this.#bounds);
    this.#month = this.#moment.slice(0, 7);
    this.#drawCalendar();
    this.#drawSelection();
    // Clamping may have changed the time as well, so the clock is built again from the moment.
    if (this.#hasClock) this.#buildClock();
  }

  #drawSelection(): void {
    this.#entry?.show(this.#moment.slice(0, 10));
    this.#drawMoment();
  }

  /** Another time leaves the day that is being typed alone. */
  #drawMoment(): void {
    this.#refuse('');
    this.#dialog.selection.textContent = dateValue(this.#moment, this.#format).replace('T', '  ');
  }

  #drawCalendar(): void {
    const ofMonths = this.#format.type === 'month';
    drawDays(this.#dialog.days, {
      ofMonths,
      month: this.#month,
      bounds: this.#bounds,
      selected: this.#moment.slice(0, ofMonths ? 7 : 10),
      today: this.#today,
    });
    this.#drawWheels();
    this.#showLimits(this.#limitsText);
  }

  /** The line is read out, so it is only written when it says something else. */
  #showLimits(text: string): void {
    if (this.#dialog.limits.textContent !== text) this.#dialog.limits.textContent = text;
  }

  get #limitsText(): string {
    // The set drops a repeated year: limits in 2016 and 2031 give "2016—2031年", two limits in 2026
    // give just "2026年".
    return `${[...new Set(yearsOf(this.#bounds))].join('—')}年${this.#refusesFuture ? '，不能晚于现在' : ''}`;
  }

  #drawWheels(): void {
    const year = Number(this.#month.slice(0, 4));
    const [firstYear, lastYear] = yearsOf(this.#bounds);
    if (!this.#yearWheel) {
      this.#yearWheel = this.#calendarWheel({
        id: 'varnoDateYear',
        label: '年份',
        unit: '年',
        first: firstYear,
        last: lastYear,
        // Reads `#month` when it is called, not when the wheel is built, so one year wheel serves
        // the whole opening: 2025 chosen over "2026-03" means "2025-03".
        monthFor: (chosen) => String(chosen).padStart(4, '0') + this.#month.slice(4),
      });
      this.#dialog.calendarWheels.prepend(this.#yearWheel.element);
    }
    // Rows count from zero: with 2016 as the first year, 2026 is row 10.
    this.#yearWheel.show(year - firstYear);

    const [first, last] = monthsOfYear(year, this.#bounds);
    // The months on offer depend on the year. If the limit is 2026-03-09, the year 2026 has only
    // "1-3", and coming from a full year replaces the wheel in its place.
    if (!this.#monthWheel || this.#monthsOffered !== `${first}-${last}`) {
      const wheel = this.#calendarWheel({
        id: 'varnoDateMonth',
        label: '月份',
        unit: '月',
        first,
        last,
        monthFor: (chosen) => this.#month.slice(0, 5) + twoDigits(chosen),
      });
      if (this.#monthWheel) this.#monthWheel.element.replaceWith(wheel.element);
      else this.#dialog.calendarWheels.append(wheel.element);
      this.#monthWheel = wheel;
      this.#monthsOffered = `${first}-${last}`;
    }
    // With February as the first month on offer, March is row 1.
    this.#monthWheel.show(Number(this.#month.slice(5)) - first);
  }

  #calendarWheel({ id, label, unit, first, last, monthFor }: CalendarWheel): DateWheel {
    const count = last - first + 1;
    const wheel: DateWheel = new DateWheel({
      id,
      label,
      rows: Array.from({ length: count }, (_, row) => `${first + row}${unit}`),
      choose: (row) => this.#chooseMonth(monthFor(first + row)),
      rowForKey: (key, row) => ({ ArrowUp: row - 1, ArrowDown: row + 1, Home: 0, End: count - 1 })[key] ?? null,
      pushEnd: (end) => this.#showEnd(wheel, end),
      isCurrent: () => !this.#ended,
    });
    wheel.element.classList.add('varno-date-calendar-wheel');
    return wheel;
  }

  #showEnd(wheel: DateWheel, end: WheelEnd): void {
    wheel.bounce(end);
    const { ariaLabel } = wheel.element;
    this.#showLimits(`已到${ariaLabel}${end === 'start' ? '下限' : '上限'}：${this.#limitsText}`);
  }

  #buildClock(): void {
    const fields = clockFields.slice(0, this.#format.seconds ? 3 : 2);
    this.#clockWheels = fields.map((field) => this.#clockWheel(field));
    this.#dialog.clockLabels.replaceChildren(
      ...fields.map(({ label }) => {
        const caption = document.createElement('span');
        caption.textContent = label;
        return caption;
      }),
    );
    this.#dialog.clockWheels.replaceChildren(...this.#clockWheels.map(({ element }) => element));
    this.#clockWheels.forEach((wheel, index) => {
      const field = fields[index];
      // Starts in the middle one of the three copies: hour 18 is row 24 + 18 = 42 of 72, with rows
      // to turn to on both sides.
      if (field) wheel.show(field.count + this.#clockValue(field.position));
    });
  }

  #clockValue(position: number): number {
    return Number(this.#moment.slice(position, position + 2));
  }

  /** Holds its values three times over and goes back to the middle ones, so that it turns for ever. */
  #clockWheel({ id, label, count, position }: (typeof clockFields)[number]): DateWheel {
    const wheel: DateWheel = new DateWheel({
      id,
      label,
      rows: Array.from({ length: 3 * count }, (_, row) => twoDigits(row % count)),
      choose: (row) => {
        const value = row % count;
        this.#moment = this.#moment.slice(0, position) + twoDigits(value) + this.#moment.slice(position + 2);
        this.#drawMoment();
        // Within half a copy of either end the wheel goes to the same value in the middle. For
        // hours that is below row 12 or from row 60 on: row 11 becomes 35, row 60 becomes 36.
        if (row < count / 2 || row >= 2.5 * count) wheel.show(count + value);
      },
      rowForKey: (key, row) => {
        const value = { ArrowUp: row - 1, ArrowDown: row + 1, Home: 0, End: count - 1 }[key];
        // Adding `count` before the remainder keeps a step above row 0 from going negative: for
        // hours, -1 gives 23 and so row 47. Home and End land on 24 and 47 of the middle copy.
        return value === undefined ? null : count + ((value + count) % count);
      },
      isCurrent: () => !this.#ended,
    });
    return wheel;
  }
}
