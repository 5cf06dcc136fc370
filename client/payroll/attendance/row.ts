/*
 * Makes, fills, reads and marks the row of one day. The controls hold the data: `fillRow` writes a
 * day into them and `readRow` makes a day of them again, both finding a control by its
 * `data-field`, which has to be the name of the property. The usual status is kept on the row, so
 * `showDifferences` can compare again after an edit without being told it. A row from `createRow`
 * is blank until `fillRow` has run.
 */
import type { DayStatus, PayrollAttendanceDay } from '../../../contract/payroll-settlement';
import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { clampNumber, payrollNumber } from '../settlement/numbers';
import { keyOf, statuses } from '../settlement/tables';
import { differences } from './days';
import { holidayBadge, holidayKind, periodHolidays } from './holidays';
import { shortDay, weekdayName, weekdayOf } from './period';

/** One day of the attendance: on the computer a row, on the phone a card that says what is special and opens. */

type Field = Exclude<keyof PayrollAttendanceDay, 'date' | 'weekday'>;
export type Control = HTMLInputElement | HTMLSelectElement;

/** A whole day off in older periods: new ones say which kind of rest it is. */
const notOffered: DayStatus = 'rest';

/**
 * Makes new elements on every call, since an option can stand in only one select at a time.
 */
export const statusOptions = (): HTMLOptionElement[] =>
  Object.entries(statuses)
    .filter(([status]) => status !== notOffered)
    .map(([status, { label }]) => new Option(label, status));

/**
 * `showBounded` takes its limits from `min` and `max` here, so they decide which numbers can stay.
 */
const hours = (field: Field, name: string) =>
  html`<input type="number" min="0" max="24" step="0.25" inputmode="decimal" enterkeyhint="next" data-field="${field}" aria-label="${name}">`;

export function createRow(day: string): HTMLTableRowElement {
  const row = document.createElement('tr');
  row.dataset.day = day;
  setHtml(
    row,
    html`<td class="payroll-day" data-label="日期"><b>${shortDay(day)}</b><span>${weekdayName(day)}</span><span class="payroll-day-badge"></span
      ><button type="button" class="payroll-day-toggle" aria-expanded="false"><span class="payroll-day-gist"></span><span class="fold-toggle" aria-hidden="true">${rawHtml(icon('down', 'small'))}</span></button></td>
    <td data-label="上半 Turno"><select data-field="firstTurnoStatus" aria-label="上半 Turno"></select></td>
    <td data-label="下半 Turno"><select data-field="secondTurnoStatus" aria-label="下半 Turno"></select></td>
    <td data-label="计划/实际">${hours('plannedHours', '计划工时')}${hours('actualHours', '实际工时')}</td>
    <td data-label="迟到"><input type="number" min="0" max="1440" step="1" inputmode="numeric" enterkeyhint="next" data-field="lateMinutes" aria-label="迟到分钟"></td>
    <td data-label="加班/补工">${hours('overtimeHours', '加班小时')}${hours('makeupHours', '补工小时')}</td>
    <td data-label="备注"><input maxlength="80" autocomplete="off" enterkeyhint="next" data-field="note" aria-label="备注"></td>`,
  );
  for (const select of row.querySelectorAll('select')) select.append(...statusOptions());
  return row;
}

/**
 * In the order of the markup, which is the order in which Enter leads through a card on the phone.
 */
export const controlsOf = (row: Element): Control[] => [...row.querySelectorAll<Control>('[data-field]')];

const controlOf = (row: Element, field: string): Control | null => row.querySelector(`[data-field="${field}"]`);

export function fillRow(row: HTMLTableRowElement, day: PayrollAttendanceDay, usual: DayStatus): void {
  // Has to be set before `showDifferences` below, which reads it from the row.
  row.dataset.usual = usual;
  for (const [field, value] of Object.entries(day)) {
    // `date` and `weekday` have no control and are passed over.
    const control = controlOf(row, field);
    // Rewriting the same number would take away the point that somebody is just typing.
    const isShown = typeof value === 'number' && control?.value !== '' && payrollNumber(control?.value) === value;
    // Texts are written every time, a number only if the field is empty or reads as another
    // number. That is how a new row gets its zeros.
    if (control && !isShown) writeValue(control, String(value));
  }
  showHoliday(row, day.date);
  showDifferences(row);
}

export function writeValue(control: Control, value: string): void {
  control.value = value;
  // A select given a value that none of its options has ends up with another value. This happens
  // with `rest`, which `statusOptions` leaves out; the option is then added to this one select.
  if (control.value === value || !(control instanceof HTMLSelectElement)) return;
  // Kept in an older period, though nobody would choose it any more.
  const status = keyOf(statuses, value, 'absent');
  control.add(new Option(statuses[status].label, status));
  // Adding the option doesn't choose it, so the value is set a second time.
  control.value = status;
}

function showHoliday(row: HTMLTableRowElement, day: string): void {
  const record = periodHolidays.get(day);
  // Rows are used again when holidays come or change, so both classes are set or taken away each
  // time. A day without a record gets neither, as `undefined` is not `false`.
  row.classList.toggle('national', record?.is_national_holiday === true);
  row.classList.toggle('other', record?.is_national_holiday === false);
  const badge = record
    ? html`<button type="button" class="${holidayKind(record)}" data-payroll-holiday="${day}">${holidayBadge(record)}</button>`
    : html``;
  setHtml(row.querySelector('.payroll-day-badge'), badge);
}

/**
 * The grid compares the JSON of this result with the one taken when the row was drawn, to tell
 * whether somebody has touched it. The result must therefore depend on nothing but the row, with
 * its properties in a fixed order.
 */
export function readRow(row: HTMLTableRowElement): PayrollAttendanceDay {
  const date = row.dataset.day ?? '';
  const text = (field: Field): string => controlOf(row, field)?.value ?? '';
  const number = (field: Field): number => payrollNumber(text(field));
  const status = (field: Field): DayStatus => keyOf(statuses, text(field), 'absent');
  return {
    date,
    weekday: weekdayOf(date),
    firstTurnoStatus: status('firstTurnoStatus'),
    secondTurnoStatus: status('secondTurnoStatus'),
    plannedHours: number('plannedHours'),
    actualHours: number('actualHours'),
    lateMinutes: number('lateMinutes'),
    overtimeHours: number('overtimeHours'),
    makeupHours: number('makeupHours'),
    note: text('note'),
  };
}

/** Marks what differs from an ordinary day of this kind. */
export function showDifferences(row: HTMLTableRowElement): void {
  const usual = keyOf(statuses, row.dataset.usual, 'work');
  const day = readRow(row);
  for (const control of controlsOf(row)) {
    // For a select the usual status is ordinary, for a number zero is.
    const isUsual = control instanceof HTMLSelectElement ? control.value === usual : !payrollNumber(control.value);
    // Planned and actual hours and the note are never marked in their fields, though a note does
    // appear in the gist.
    const isCounted = !['plannedHours', 'actualHours', 'note'].includes(control.dataset.field ?? '');
    control.classList.toggle('differs', isCounted && !isUsual);
  }
  // With `work` as usual, an absent second half and 15 minutes late mark two controls and give two
  // entries here. With no entries the gist is the label of the usual status.
  const special = differences(day, usual);
  const gist = special.length ? special.map((text) => html`<em>${text}</em>`) : statuses[usual].label;
  setHtml(row.querySelector('.payroll-day-gist'), html`${gist}`);
  // The label replaces the button's content for screen readers, so it has to repeat the gist, with
  // the date before it.
  row
    .querySelector('.payroll-day-toggle')
    ?.setAttribute('aria-label', `${shortDay(day.date)} ${special.join('，') || statuses[usual].label}`);
}

/** Shows a number as it will be reckoned with: a day has 24 hours. */
export function showBounded(control: EventTarget | null): void {
  // An empty field stays empty instead of turning into a number while it is still to be filled in.
  if (!(control instanceof HTMLInputElement) || control.type !== 'number' || !control.value) return;
  // 90 in a field for hours becomes 24, while minutes of lateness may go up to 1440.
  control.value = String(clampNumber(control.value, Number(control.min), Number(control.max)));
}
