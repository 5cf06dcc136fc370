import { $, html, setHtml } from '../../core/dom';
import { type DateEntry, offerDateEntry, typedDayEntry } from '../../ui/dates/entry';
import { addDays as addCalendarDays, deviceTime, isDay } from '../../ui/dates/values';
import { daysBetween } from '../days';

/** Issue and end of a credential to the minute, for pages of their own; the calendar asks for the days alone. */

const mostDays = 36_500;

function parse(text: string): Date | null {
  if (!/^[1-9]\d{3}-\d\d-\d\dT\d\d:\d\d$/.test(text)) return null;
  const moment = new Date(text);
  // Days that a month doesn't have, and times that the clock skips, come out as others.
  return !Number.isNaN(moment.getTime()) && deviceTime(moment).startsWith(text) ? moment : null;
}

function addDays(text: string, days: number): string {
  if (!parse(text) || !Number.isInteger(days) || days < 0 || days > mostDays) return '';
  const day = addCalendarDays(text.slice(0, 10), days);
  return isDay(day) ? day + text.slice(10) : '';
}

function expiryEntry(issued: string): DateEntry {
  const entry = typedDayEntry((day, time) => {
    const expiry = `${day}T${time.slice(0, 5)}`;
    return parse(issued) && expiry <= issued ? '到期时间必须晚于发证时间' : '';
  });
  const label = document.createElement('label');
  setHtml(label, html`有效期<input class="preview-date-days" type="number" min="0" max="${mostDays}" step="1">天`);
  const days = label.querySelector('input');
  if (!days) throw new Error('The entry has no field for the days.');
  days.disabled = !parse(issued);
  days.addEventListener('input', () => {
    const expiry = addDays(issued, days.valueAsNumber);
    if (expiry) entry.firstField.value = expiry.slice(0, 10);
  });
  entry.element.append(label);
  return {
    ...entry,
    beginning: addDays(issued, 1),
    show(day) {
      entry.show(day);
      const length = parse(issued) ? daysBetween(issued.slice(0, 10), day) : Number.NaN;
      if (days.valueAsNumber !== length) days.value = length >= 0 ? String(length) : '';
    },
    read(isFinished, time) {
      const isWrong = !days.disabled && !days.validity.valid;
      return isWrong ? { refusal: `有效天数请填 0 到 ${mostDays} 的整数。` } : entry.read(isFinished, time);
    },
  };
}

export function startCredentialValidityPicker(): void {
  const open = (input: HTMLInputElement): void => window.VarnoDatePicker?.open(input);
  window.VarnoCredentialValidityPicker = Object.freeze({ parse, addDays, open });
  const [issued, expiry] = [
    $<HTMLInputElement>('#calendarCredentialIssued'),
    $<HTMLInputElement>('#calendarCredentialExpiry'),
  ];
  if (issued) offerDateEntry(issued, () => typedDayEntry());
  if (expiry) offerDateEntry(expiry, () => expiryEntry(issued?.value ?? ''));
}
