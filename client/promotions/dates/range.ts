/*
 * Joins the start and the end of an activity into one period. Both inputs get a typed entry in the
 * picker, and each change leads to `check`, which remembers the length and puts the message for a
 * bad period on the end, so that the form counts as invalid until it is mended. The end from the
 * time of setup stays in `defaultValue` and serves as the former end throughout.
 */
import { html, setHtml } from '../../core/dom';
import { type DateEntry, offerDateEntry, typedDayEntry } from '../../ui/dates/entry';
import { addDays } from '../../ui/dates/values';
import type { PromotionEditorUi } from '../services';
import { daysBetween, promotionEndDateLimits, promotionPeriodMessage } from './end-dates';

export const setupDateRange: PromotionEditorUi['setupDateRange'] = (start, end) => {
  for (const input of [start, end]) input.type = 'date';
  // What an activity has stays allowed.
  end.defaultValue = end.value;
  start.dataset.dateMovesPeer = '';
  offerDateEntry(start, () => typedDayEntry());
  // The start is read when the entry is asked for, so the days count from the start as it is by
  // then.
  offerDateEntry(end, () => endEntry(start.value, end.defaultValue));

  // NaN while a date is missing; `days >= 0` is then false and the end stays put.
  let days = daysBetween(start.value, end.value);
  start.addEventListener('change', () => {
    // An activity that is put off keeps its length.
    if (start.value > end.value && days >= 0) end.value = addDays(start.value, days);
    // Only after the move, since `check` overwrites the length that the move needs.
    check();
  });
  const check = (): void => {
    days = daysBetween(start.value, end.value);
    end.setCustomValidity(promotionPeriodMessage(start.value, end.value, end.defaultValue));
  };
  end.addEventListener('change', check);
  // The picker opens with the bounds of the present day.
  end.closest('label')?.addEventListener('focusin', () => Object.assign(end, promotionEndDateLimits(end.defaultValue)));
  // A period that is already bad on opening is marked at once, not just after the first change.
  check();
};

/** The end can also be told by the days from the start on. */
function endEntry(start: string, former: string): DateEntry {
  const entry = typedDayEntry((day) => promotionPeriodMessage(start, day, former));
  if (!start) return entry;
  const label = document.createElement('label');
  setHtml(label, html`从开始起<input class="preview-date-days" type="number" min="1" max="365" step="1">天`);
  const days = label.querySelector('input');
  if (!days) throw new Error('The entry has no field for the days.');
  entry.element.append(label);
  days.addEventListener('input', () => {
    // An empty field gives NaN, which passes neither comparison, so the date stays while somebody
    // retypes the number.
    if (days.valueAsNumber > 365) days.value = '365';
    if (days.valueAsNumber >= 1) entry.firstField.value = addDays(start, days.valueAsNumber);
  });
  // `entry` itself keeps its text field as `firstField`, which the listener above writes to; only
  // the returned copy begins with the days.
  return {
    ...entry,
    firstField: days,
    show(day) {
      entry.show(day);
      const length = daysBetween(start, day);
      // A number that already fits isn't written again under the hands of whoever is typing it.
      if (days.valueAsNumber !== length) days.value = length > 0 ? String(length) : '';
    },
  };
}
