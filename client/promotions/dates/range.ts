import { html, setHtml } from '../../core/dom';
import { type DateEntry, offerDateEntry } from '../../ui/dates/entry';
import { addDays } from '../../ui/dates/values';
import type { PromotionEditorUi } from '../services';
import { daysBetween, promotionEndDateLimits, promotionPeriodMessage } from './end-dates';
import { incompleteDate, readTypedDate } from './typed-date';

export const setupDateRange: PromotionEditorUi['setupDateRange'] = (start, end) => {
  for (const input of [start, end]) input.type = 'date';
  start.dataset.dateMovesPeer = '';
  offerDateEntry(start, () => dateEntry());
  offerDateEntry(end, () => dateEntry(start.value));

  let days = daysBetween(start.value, end.value);
  start.addEventListener('change', () => {
    // An activity that is put off keeps its length.
    if (start.value > end.value && days >= 0) end.value = addDays(start.value, days);
    check();
  });
  const check = (): void => {
    days = daysBetween(start.value, end.value);
    end.setCustomValidity(promotionPeriodMessage(start.value, end.value));
  };
  end.addEventListener('change', check);
  // The picker opens with the bounds of the present day.
  end.closest('label')?.addEventListener('focusin', () => Object.assign(end, promotionEndDateLimits()));
  check();
};

/** The end can also be told by the days from the start on. */
function dateEntry(start?: string): DateEntry {
  const element = document.createElement('div');
  element.className = 'preview-date-entry';
  const withDays =
    start && html`<label>从开始起<input class="preview-date-days" type="number" min="1" max="365" step="1">天</label>`;
  setHtml(
    element,
    html`<input class="preview-date-text" aria-label="输入日期" placeholder="年-月-日" maxlength="10" autocomplete="off">${withDays}`,
  );
  const [text, days] = element.querySelectorAll('input');
  if (!text) throw new Error('The entry has no field.');

  days?.addEventListener('input', () => {
    if (days.valueAsNumber > 365) days.value = '365';
    if (start && days.valueAsNumber >= 1) text.value = addDays(start, days.valueAsNumber);
  });
  return {
    element,
    firstField: days ?? text,
    show(day) {
      const told = readTypedDate(text.value);
      if (!('day' in told) || told.day !== day) text.value = day;
      const length = daysBetween(start ?? '', day);
      if (days && days.valueAsNumber !== length) days.value = length > 0 ? String(length) : '';
    },
    read(isFinished) {
      const told = readTypedDate(text.value);
      if ('refusal' in told) return isFinished || told.refusal !== incompleteDate ? told : { refusal: '' };
      const refusal = start === undefined ? '' : promotionPeriodMessage(start, told.day);
      return refusal ? { refusal } : told;
    },
  };
}
