import type { Day, Month } from '../../../contract/values';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { focusDay, valueForKey } from '../../ui/dates/days';
import { typedDayEntry } from '../../ui/dates/entry';
import { useOwnDatePicker } from '../../ui/dates/trigger';
import { addMonths } from '../../ui/dates/values';
import { dayFrom, today } from '../days';
import { credentialDateMarkup } from './credential-date-markup';
import {
  dayOfValue,
  daysOnPage,
  expiryAfter,
  firstYearOfPage,
  refusalOfDate,
  validityDays,
  yearsFrom,
  yearsOnPage,
} from './credential-date-rules';
import { FieldDialog } from './field-dialog';

/** When a credential was issued and until when it holds: any year, and the end also as a number of days. */

const issuedField = (): HTMLInputElement | null => $('#calendarCredentialIssued');
const expiryField = (): HTMLInputElement | null => $('#calendarCredentialExpiry');

class CredentialDateDialog extends FieldDialog {
  readonly #entry = typedDayEntry();
  readonly #days = this.part<HTMLInputElement>('[data-credential-days]');
  readonly #choices = this.part('.credential-date-choices');
  readonly #grid = this.part('.credential-date-grid');
  #day: Day = today();
  /** On display; looking around doesn't change what is chosen. */
  #month: Month = this.#day.slice(0, 7);
  #firstYear = 1;
  /** What is wrong with the typed number of days. */
  #daysRefusal = '';

  constructor() {
    super({
      id: 'credentialDatePicker',
      titleId: 'credentialDateTitle',
      closing: '[data-credential-cancel]',
      content: credentialDateMarkup,
    });
    this.part('.credential-date-entry').prepend(this.#entry.element);
    this.#entry.firstField.dataset.credentialDate = '';
    this.#entry.firstField.addEventListener('input', () => this.#readEntry());
    this.#days.addEventListener('input', () => this.#readDays());
    this.element.addEventListener('keydown', (event) => this.#pressKey(event));
    const onClick = (selector: string, act: (target: HTMLElement) => void): void =>
      this.part(selector).addEventListener('click', ({ target }) => {
        const button = target instanceof Element && target.closest('button');
        if (button) act(button);
      });
    onClick('[data-credential-prev]', () => this.#turn(-1));
    onClick('[data-credential-next]', () => this.#turn(1));
    onClick('[data-credential-year]', () => this.#showYears(Number(this.#month.slice(0, 4)) - 5));
    onClick('[data-credential-month]', () => this.#showMonths());
    onClick('[data-credential-confirm]', () => this.#confirm());
    onClick('.credential-date-grid', ({ dataset }) => this.#choose(dataset.dateValue ?? this.#day));
    onClick('.credential-date-choices', ({ dataset }) => {
      if (dataset.firstYear) this.#showYears(Number(dataset.firstYear));
      else if (dataset.choice) this.#showMonth(dataset.choice);
    });
  }

  get #isExpiry(): boolean {
    return this.input === expiryField();
  }

  get #issued(): Day | '' {
    return this.#isExpiry ? dayOfValue(issuedField()?.value ?? '') : '';
  }

  override open(input: HTMLInputElement): void {
    super.open(input);
    this.element.dataset.kind = this.#isExpiry ? 'expiry' : 'issued';
    this.part('#credentialDateTitle').textContent = this.#isExpiry ? '选择到期日期' : '选择发证 / 创办日期';
    this.part('.credential-validity').hidden = !this.#isExpiry;
    this.#choose(dayOfValue(input.value) || today());
    focusDay(this.#grid, this.#day);
  }

  /** Shows it everywhere, but for the text that says it already. */
  #choose(day: Day): void {
    this.#day = day;
    this.#entry.show(day);
    this.#showMonth(day.slice(0, 7));
  }

  #showMonth(month: Month): void {
    this.#month = month;
    this.#daysRefusal = '';
    this.#refuse('');
    const hadFocus = [this.#grid, this.#choices].some((part) => part.contains(document.activeElement));
    this.#showPage(null);
    this.part('[data-credential-year]').textContent = `${Number(month.slice(0, 4))}年`;
    this.part('[data-credential-month]').textContent = `${Number(month.slice(5))}月`;
    const days = validityDays(this.#issued, this.#day);
    if (this.#days.value !== days) this.#days.value = days;
    const page = daysOnPage(month);
    // One stop for the tab key; inside, the arrow keys lead on.
    const stop = page.includes(this.#day) ? this.#day : `${month}-01`;
    setHtml(this.#grid, html`${page.map((day) => this.#dayButton(day, day === stop))}`);
    if (hadFocus) focusDay(this.#grid, stop);
  }

  #dayButton(day: Day, isStop: boolean): Markup {
    return html`<button type="button" class="${!day.startsWith(this.#month) && 'adjacent'}" data-date-value="${day}"
      aria-label="${day}" aria-pressed="${String(day === this.#day)}" tabindex="${isStop ? 0 : -1}">${Number(day.slice(8))}</button>`;
  }

  #turn(months: 1 | -1): void {
    const month = addMonths(this.#month, months);
    if (month.length === 7 && !month.startsWith('0000')) this.#showMonth(month);
  }

  #pressKey(event: KeyboardEvent): void {
    if (event.key === 'Enter' && event.target instanceof HTMLInputElement) {
      event.preventDefault();
      this.#confirm();
    }
    const day = this.#grid.contains(document.activeElement) && valueForKey(event.key, false);
    if (!day || !dayOfValue(day)) return;
    event.preventDefault();
    if (!day.startsWith(this.#month)) this.#showMonth(day.slice(0, 7));
    focusDay(this.#grid, day);
  }

  /** The years or months to choose from take the place of the days. */
  #showPage(choices: Markup | null): void {
    const focused = [...this.#choices.children].findIndex((choice) => choice.matches(':focus'));
    this.#choices.hidden = !choices;
    setHtml(this.#choices, choices ?? html``);
    this.#grid.hidden = Boolean(choices);
    this.part('.credential-date-weekdays').hidden = Boolean(choices);
    const next = this.#choices.children[focused] ?? this.#choices.querySelector('[aria-pressed="true"]');
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }

  #choice(month: Month, text: string): Markup {
    return html`<button class="chip" type="button" data-choice="${month}" aria-pressed="${String(month === this.#month)}">${text}</button>`;
  }

  #showYears(wanted: number): void {
    this.#firstYear = firstYearOfPage(wanted);
    const ofMonth = Number(this.#month.slice(5));
    const choices = yearsFrom(this.#firstYear).map((year) =>
      this.#choice(dayFrom(year, ofMonth, 1).slice(0, 7), `${year}年`),
    );
    this.#showPage(html`<button class="key" type="button" data-first-year="${this.#firstYear - yearsOnPage}">前12年</button>
      <button class="key" type="button" data-first-year="${this.#firstYear + yearsOnPage}">后12年</button>
      ${choices}`);
  }

  #showMonths(): void {
    const year = Number(this.#month.slice(0, 4));
    const months = Array.from({ length: 12 }, (_, index) => index + 1);
    this.#showPage(html`${months.map((month) => this.#choice(dayFrom(year, month, 1).slice(0, 7), `${month}月`))}`);
  }

  #readEntry(): void {
    const told = this.#entry.read(false);
    if ('day' in told) this.#choose(told.day);
  }

  #readDays(): void {
    const told = expiryAfter(this.#issued, this.#days.value.trim());
    if ('day' in told) this.#choose(told.day);
    else {
      this.#daysRefusal = told.refusal;
      this.#refuse(told.refusal);
    }
  }

  #refuse(refusal: string): void {
    const line = this.part('.credential-date-error');
    line.textContent = refusal;
    line.hidden = !refusal;
  }

  #confirm(): void {
    const { input } = this;
    const told = this.#entry.read(true);
    if (!input) return;
    const { min, max } = input;
    const refusal =
      this.#daysRefusal ||
      ('refusal' in told ? told.refusal : refusalOfDate(told.day, { issued: this.#issued, min, max }));
    this.#refuse(refusal);
    if (!refusal && 'day' in told) this.write(told.day);
  }
}

let dialog: CredentialDateDialog | null = null;

function open(input: HTMLInputElement): void {
  if (input.matches(':disabled') || input.readOnly || dialog?.element.open) return;
  dialog ??= new CredentialDateDialog();
  dialog.open(input);
}

export function startCredentialDatePicker(): void {
  for (const input of [issuedField(), expiryField()]) if (input) useOwnDatePicker(input, { open });
}
