/*
 * Works out the day after a checked date, and rebuilds the options of a select.
 */
import { html, setHtml } from '../../core/dom';
import { addDays } from '../../ui/dates/values';

/** The day after "2026-09-07". */
export function nextDay(day: string): string {
  // Adding no days catches dates that parsing may roll over: 2026-02-30 would come back as a day
  // in March.
  const isDay = /^\d{4}-\d\d-\d\d$/.test(day) && !Number.isNaN(Date.parse(day)) && addDays(day, 0) === day;
  if (!isDay) throw new Error('请选择有效日期');
  return addDays(day, 1);
}

/** The placeholder stands for nothing chosen. */
export function fillSelect(
  select: HTMLSelectElement | null,
  choices: readonly (readonly [value: string, label: string])[],
  placeholder: string,
): void {
  const options = choices.map(([value, label]) => html`<option value="${value}">${label}</option>`);
  setHtml(select, html`<option value="">${placeholder}</option>${options}`);
}
