/*
 * Keeps the two dates of a filing in step with each other and with today. `limitDates` sets what
 * each field accepts, judges the period and shows the outcome; `followDates` runs it at the start,
 * after each change and when the window gets the focus.
 */
import { $ } from '../../core/dom';
import { type FilingProblem, periodProblem } from './filing-rules';
import { registryToday } from './page';

const start = (): HTMLInputElement | null => $<HTMLInputElement>('#productRiskStartDate');
const end = (): HTMLInputElement | null => $<HTMLInputElement>('#productRiskEndDate');

export function showDateProblem(message: string): void {
  $('#productRiskDateError')?.replaceChildren(message);
  for (const input of [start(), end()]) {
    input?.classList.toggle('is-date-range-invalid', message !== '');
    if (input) input.ariaInvalid = message ? 'true' : null;
  }
}

/** The goods were bought and sold until today, and not sooner ended than begun. */
export function limitDates(): FilingProblem | null {
  const [first, last] = [start(), end()];
  if (!first || !last) return null;
  const today = registryToday();
  // Days compare as text. With today 2026-03-10, an end of 2026-03-05 caps the start at 03-05,
  // while an end of 2026-03-12 leaves the cap at today.
  first.max = last.value && last.value < today ? last.value : today;
  last.min = first.value;
  last.max = today;
  const period = { transaction_start_date: first.value || null, transaction_end_date: last.value || null };
  const problem = periodProblem(period, today);
  // Called for a good period as well: the empty message removes the earlier text and marks.
  showDateProblem(problem?.message ?? '');
  return problem;
}

export function followDates(): void {
  for (const input of [start(), end()])
    for (const change of ['input', 'change']) input?.addEventListener(change, limitDates);
  // The day may have ended while the window was away.
  window.addEventListener('focus', limitDates);
  limitDates();
}
