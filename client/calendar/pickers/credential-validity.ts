/*
 * Catches clicks on two fields and opens a fresh dialog for the one that was meant. Its text
 * entry, calendar, number of days and time fields all lead to `#choose`, which keeps the moment in
 * `#value` and brings the other parts into line. Confirming puts the moment together from what the
 * fields say, checks it and writes it to the input. Moments travel as local text like
 * "2027-03-10T09:15", so code here cuts them by position.
 */
import { $, html } from '../../core/dom';
import { addDays as addCalendarDays, deviceTime, isDay, twoDigits } from '../../ui/dates/values';
import { daysBetween } from '../days';
import { CredentialCalendar } from './credential-calendar';
import { FieldDialog } from './field-dialog';

/**
 * Issue and end of a credential to the minute, for pages of their own: the calendar asks for the days alone. Takes the two
 * fields over from whatever date picker the page has.
 */

const mostDays = 36_500;
const texts = {
  incomplete: '请输入完整有效的日期和时间',
  time: '时间请填 00:00 到 23:59。',
  days: `有效天数请填 0 到 ${mostDays} 的整数。`,
  noIssue: '请先选择发证时间，再填有效天数。',
  tooEarly: '到期时间必须晚于发证时间',
};
const fieldIds = ['calendarCredentialIssued', 'calendarCredentialExpiry'];

function parse(text: string): Date | null {
  // Fixes the length at 16 characters and the year at 1000 or later. The text names no zone, so it
  // is read as the device's local time.
  if (!/^[1-9]\d{3}-\d\d-\d\dT\d\d:\d\d$/.test(text)) return null;
  const moment = new Date(text);
  // Days that a month doesn't have, and times that the clock skips, come out as others.
  return !Number.isNaN(moment.getTime()) && deviceTime(moment).startsWith(text) ? moment : null;
}

/**
 * Moves the date part and puts the time back unchanged, so a clock change in between can't shift
 * the hour: "2025-01-31T10:00" and 30 days give "2025-03-02T10:00". Whatever has no answer gives
 * an empty text, including NaN from an empty number field.
 */
function addDays(text: string, days: number): string {
  if (!parse(text) || !Number.isInteger(days) || days < 0 || days > mostDays) return '';
  const day = addCalendarDays(text.slice(0, 10), days);
  return isDay(day) ? day + text.slice(10) : '';
}

const markup = html`<header>
    <label><span id="credentialValidityTitle"></span>
      <input class="credential-picker-entry" aria-label="输入日期时间" placeholder="YYYY-MM-DD HH:mm" inputmode="numeric" maxlength="16" autocomplete="off"></label>
    <label class="credential-picker-duration">有效期
      <span><input type="number" inputmode="numeric" min="0" max="${mostDays}" step="1" required>天</span></label>
  </header>
  <section class="credential-picker-calendar">
    <div class="credential-date-calendar" role="group" aria-label="日历"></div>
    <div class="credential-picker-time-labels" aria-hidden="true"><span>小时</span><span>分钟</span></div>
    <div class="credential-picker-time">
      <input aria-label="小时" inputmode="numeric" maxlength="2" autocomplete="off"><b aria-hidden="true">:</b><input aria-label="分钟" inputmode="numeric" maxlength="2" autocomplete="off">
    </div>
  </section>
  <p class="credential-picker-error" role="alert"></p>
  <footer>
    <button class="key" type="button" data-credential-cancel>取消</button>
    <button class="key main" type="button" data-credential-confirm>确定</button>
  </footer>`;

class CredentialValidityDialog extends FieldDialog {
  /**
   * These lookups work because `super()` has put the markup in place before the fields are
   * initialised.
   */
  readonly #entry = this.part<HTMLInputElement>('.credential-picker-entry');
  readonly #days = this.part<HTMLInputElement>('.credential-picker-duration input');
  readonly #hour = this.part<HTMLInputElement>('.credential-picker-time input');
  readonly #minute = this.part<HTMLInputElement>('.credential-picker-time input:last-child');
  readonly #calendar = new CredentialCalendar(this.part('.credential-date-calendar'), {
    // A press on a day keeps the time: the slice from 10 on is "T09:15".
    choose: (day) => this.#choose(day + this.#value.slice(10)),
  });
  /** "2027-03-10T09:15" */
  #value = '';

  constructor() {
    super({
      id: 'credentialValidityPicker',
      titleId: 'credentialValidityTitle',
      closing: '[data-credential-cancel]',
      content: markup,
      // Each opening builds its own dialog, so a closed one leaves the page and its ids aren't
      // there twice. Using `this` is possible because the call comes after `super()` has returned.
      ended: () => this.element.remove(),
    });
    this.element.classList.add('credential-validity-picker');
    this.#entry.addEventListener('input', () => {
      const value = this.#typedMoment();
      if (value) this.#choose(value);
      else this.#refuse(texts.incomplete);
    });
    this.#days.addEventListener('input', () => this.#readDays());
    for (const field of [this.#hour, this.#minute]) {
      field.addEventListener('input', () => {
        const time = this.#typedTime();
        // A time that isn't valid yet changes nothing while typing; `#refusal` names it on
        // confirming.
        if (time) this.#choose(`${this.#value.slice(0, 10)}T${time}`);
      });
    }
    this.confirmWith('[data-credential-confirm]', () => this.#confirm());
  }

  get #isExpiry(): boolean {
    return this.input?.id === 'calendarCredentialExpiry';
  }

  get #issued(): string {
    return (this.#isExpiry && $<HTMLInputElement>('#calendarCredentialIssued')?.value) || '';
  }

  override open(input: HTMLInputElement): void {
    // Goes first, as `#isExpiry` and `#issued` depend on the input it sets.
    super.open(input);
    this.element.dataset.kind = this.#isExpiry ? 'expiry' : 'issued';
    this.part('#credentialValidityTitle').textContent = this.#isExpiry ? '到期时间' : '发证 / 创办时间';
    this.part('.credential-picker-duration').hidden = !this.#isExpiry;
    this.#days.disabled = !parse(this.#issued);
    const present = input.value.slice(0, 16);
    // The field's own moment comes first, without seconds; then one day after the issue, so
    // 2025-03-10T09:15 offers 2025-03-11T09:15; then the present minute.
    this.#choose(parse(present) ? present : addDays(this.#issued, 1) || deviceTime().slice(0, 16));
    // Comes after `#choose`, which empties the message.
    if (this.#isExpiry && this.#days.disabled) this.#refuse(texts.noIssue);
    this.#calendar.focus();
  }

  /** Shows it everywhere, but for the field that says it already. */
  #choose(value: string): void {
    this.#value = value;
    this.#refuse('');
    this.#calendar.show(value.slice(0, 10));
    // Compared as moments, not as text, so an entry typed with a "T" instead of the space is left
    // alone.
    if (this.#typedMoment() !== value) this.#entry.value = value.replace('T', ' ');
    // Likewise a lone "7" stays as typed while it already means "07".
    if (this.#typedTime() !== value.slice(11))
      [this.#hour.value, this.#minute.value] = [value.slice(11, 13), value.slice(14)];
    // Counts dates without their times: from 09:15 on one day to 08:00 on the next is 1.
    const days = parse(this.#issued) ? String(daysBetween(this.#issued.slice(0, 10), value.slice(0, 10))) : '';
    if (this.#days.value !== days) this.#days.value = days;
  }

  /** Empty unless there is such a moment. */
  #typedMoment(): string {
    const text = this.#entry.value.trim().replace(' ', 'T');
    return parse(text) ? text : '';
  }

  #typedTime(): string {
    const parts = [this.#hour.value, this.#minute.value];
    // Hours run from 0 to 23 and minutes from 0 to 59, in one or two digits.
    const isTime = parts.every((part) => /^\d{1,2}$/.test(part)) && Number(parts[0]) < 24 && Number(parts[1]) < 60;
    return isTime ? parts.map((part) => twoDigits(Number(part))).join(':') : '';
  }

  #readDays(): void {
    const expiry = addDays(this.#issued, this.#days.valueAsNumber);
    // The number of days decides the date alone. The time is the one in the fields, or the last
    // good one if they hold none.
    if (expiry) this.#choose(`${expiry.slice(0, 10)}T${this.#typedTime() || this.#value.slice(11)}`);
    else this.#refuse(texts.days);
  }

  #refusal(value: string): string {
    // The first two checks have to precede the comparison, since without a moment or a time
    // `value` is incomplete.
    if (!this.#typedMoment()) return texts.incomplete;
    if (!this.#typedTime()) return texts.time;
    // The browser judges the number by its `min`, `max`, `step` and `required`. Without a valid
    // issue the field is disabled and doesn't count.
    if (this.#isExpiry && !this.#days.disabled && !this.#days.validity.valid) return texts.days;
    // Comparing texts gives the order in time because the parts have fixed widths and run from
    // year to minute. An equal minute is refused too.
    return parse(this.#issued) && value <= this.#issued ? texts.tooEarly : '';
  }

  #refuse(refusal: string): void {
    this.part('.credential-picker-error').textContent = refusal;
  }

  #confirm(): void {
    // The time comes from its own fields, as the entry may still show the last good one after a
    // wrong hour was typed.
    const value = `${this.#typedMoment().slice(0, 10)}T${this.#typedTime()}`;
    const refusal = this.#refusal(value);
    this.#refuse(refusal);
    if (refusal) return;
    const mode = this.#isExpiry && $<HTMLSelectElement>('#calendarCredentialExpiryMode');
    // Just for an end, and where the page has this select. Setting a value by code sends no event,
    // so the change is announced by hand.
    if (mode) {
      mode.value = 'manual';
      mode.dispatchEvent(new Event('change', { bubbles: true }));
    }
    this.write(value);
  }
}

function open(input: HTMLInputElement): void {
  // A dialog that is already open stays the only one.
  if (input.matches(':disabled') || input.readOnly || $('.credential-validity-picker[open]')) return;
  new CredentialValidityDialog().open(input);
}

/** A press on one of the fields, or on the key that the page's date picker has put in its place. */
function takeOver(event: MouseEvent): void {
  const { target } = event;
  if (!(target instanceof Element)) return;
  // A key names its field in the attribute; a press on the field itself is known by its id.
  const id = target.closest<HTMLElement>('[data-date-picker-for]')?.dataset.datePickerFor ?? target.id;
  // The list is asked first, so no other id from the page is turned into a selector.
  const input = fieldIds.includes(id) && $<HTMLInputElement>(`#${id}`);
  if (!input) return;
  event.preventDefault();
  // Keeps the click from reaching the field or key, where another picker would open as well.
  event.stopImmediatePropagation();
  open(input);
}

export function startCredentialValidityPicker(): void {
  window.VarnoCredentialValidityPicker = Object.freeze({ parse, addDays, open });
  // In the capture phase the document hears the click before the elements inside it. One listener
  // also serves fields that are added later.
  document.addEventListener('click', takeOver, { capture: true });
}
