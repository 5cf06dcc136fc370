/*
 * Runs one dialog for the fields of issue and expiry, built at the first opening and reused. A
 * typed date, a press in the calendar and a typed number of days all end in `#choose`, which
 * passes the day to the entry and the calendar; the calendar's `drawn` then brings the number of
 * days up to date. Confirming reads the entry once more and writes to the input unless something
 * speaks against the date.
 */
import type { Day } from '../../../contract/values';
import { $ } from '../../core/dom';
import { typedDayEntry } from '../../ui/dates/entry';
import { useOwnDatePicker } from '../../ui/dates/trigger';
import { today } from '../days';
import { CredentialCalendar } from './credential-calendar';
import { credentialDateMarkup } from './credential-date-markup';
import { dayOfValue, expiryAfter, refusalOfDate, validityDays } from './credential-date-rules';
import { FieldDialog } from './field-dialog';

/** When a credential was issued and until when it holds: any year, and the end also as a number of days. */

const issuedField = (): HTMLInputElement | null => $('#calendarCredentialIssued');
const expiryField = (): HTMLInputElement | null => $('#calendarCredentialExpiry');

class CredentialDateDialog extends FieldDialog {
  readonly #entry = typedDayEntry();
  readonly #days = this.part<HTMLInputElement>('[data-credential-days]');
  /**
   * `drawn` also comes when the user merely turns the month, so that too clears a refusal and puts
   * the number of days back to the chosen day's.
   */
  readonly #calendar = new CredentialCalendar(this.part('.credential-date-calendar'), {
    choose: (day) => this.#choose(day),
    drawn: () => this.#showDays(),
  });
  #day: Day = today();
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
    this.confirmWith('[data-credential-confirm]', () => this.#confirm());
  }

  get #isExpiry(): boolean {
    return this.input === expiryField();
  }

  get #issued(): Day | '' {
    // Empty while the issue itself is being chosen, so that it isn't measured against its old
    // value.
    return this.#isExpiry ? dayOfValue(issuedField()?.value ?? '') : '';
  }

  override open(input: HTMLInputElement): void {
    // Goes first: `#isExpiry` compares the input that this call sets.
    super.open(input);
    this.element.dataset.kind = this.#isExpiry ? 'expiry' : 'issued';
    this.part('#credentialDateTitle').textContent = this.#isExpiry ? '选择到期日期' : '选择发证 / 创办日期';
    this.part('.credential-validity').hidden = !this.#isExpiry;
    this.#choose(dayOfValue(input.value) || today());
    this.#calendar.focus();
  }

  /** Shows it everywhere, but for the text that says it already. */
  #choose(day: Day): void {
    // Must precede the calendar, whose drawing leads to `#showDays`, which counts up to this day.
    this.#day = day;
    this.#entry.show(day);
    this.#calendar.show(day);
  }

  #showDays(): void {
    this.#daysRefusal = '';
    this.#refuse('');
    const days = validityDays(this.#issued, this.#day);
    // A typed "007" ends up as "7" here, once its day has been chosen.
    if (this.#days.value !== days) this.#days.value = days;
  }

  #readEntry(): void {
    const told = this.#entry.read(false);
    if ('day' in told) this.#choose(told.day);
  }

  #readDays(): void {
    const told = expiryAfter(this.#issued, this.#days.value.trim());
    if ('day' in told) this.#choose(told.day);
    else {
      // The day stays as it was, so the refusal is kept for `#confirm`, which would otherwise
      // accept the old day. The next drawing of the calendar lifts it.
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
  // `:disabled` also matches an input inside a disabled fieldset, which its own `disabled`
  // property doesn't tell.
  if (input.matches(':disabled') || input.readOnly || dialog?.element.open) return;
  dialog ??= new CredentialDateDialog();
  dialog.open(input);
}

export function startCredentialDatePicker(): void {
  // A page may have both fields, one or neither.
  for (const input of [issuedField(), expiryField()]) if (input) useOwnDatePicker(input, { open });
}
