import { $ } from '../../core/dom';
import { shopMidnight, shopToday } from '../../ui/dates/buenos-aires-time';
import { addDays } from '../../ui/dates/values';
import { nextDay } from '../workbench-state/fields';

/** Which products the list is made of: when they were last changed, and whether only those that wait for a label. */

/** Before any shop of ours. */
const firstDay = '2000-01-01';
const weekDays = 7;

const field = (id: string): HTMLInputElement | null => $(`#${id}`);
const range = (): HTMLSelectElement | null => $('#lpRange');

/** The shop's day, "2026-03-09", moved by whole days. */
export const labelToday = (days = 0): string => addDays(shopToday(), days);

/** Only who wants other days sees the fields for them; they begin with the last week. */
export function applyLabelDateRange(): void {
  const [start, end] = [field('lpStart'), field('lpEnd')];
  if (start && end) {
    start.value ||= labelToday(1 - weekDays);
    end.value ||= labelToday();
  }
  const dates = $('#lpDateFilters');
  if (dates) dates.hidden = range()?.value !== 'custom';
}

function chosenDays(): [first: string | undefined, last: string | undefined] {
  const chosen = range()?.value;
  if (chosen === 'custom') return [field('lpStart')?.value, field('lpEnd')?.value];
  const first = { allPending: firstDay, today: labelToday() }[chosen ?? ''];
  return [first ?? labelToday(1 - weekDays), labelToday()];
}

export function chooseWaiting(): void {
  const choice = range();
  if (choice) choice.value = 'allPending';
  const waiting = field('lpPendingOnly');
  if (waiting) waiting.checked = true;
  applyLabelDateRange();
}

interface ListFilter {
  start_at: string;
  end_exclusive: string;
  pending_only: boolean;
}

/** Fails with a message for the user while a date is missing. */
export function listFilter(): ListFilter {
  const [first, last] = chosenDays();
  if (!first || !last) throw new Error('请选择开始日期和结束日期。');
  return {
    start_at: shopMidnight(first),
    end_exclusive: shopMidnight(nextDay(last)),
    pending_only: field('lpPendingOnly')?.checked === true,
  };
}
