/*
 * Tries the picker for date and time in a real browser, beside the page's general date picker. The
 * tables check the two functions put on `window`; the later tests open the dialog from the key of
 * a field, type and press in it, and look at the input's value, the message and the focus.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDatePicker } from '../../ui/dates/picker';
import '../../ui/look/components.css';
import '../../ui/dates/picker.css';
import './credential-validity.css';
import '../../ui/look/tokens.css';
import { element } from '../../ui/page-under-test';
import { startCredentialValidityPicker } from './credential-validity';

document.body.innerHTML = `<input type="datetime-local" id="calendarCredentialIssued" aria-label="发证">
  <input type="datetime-local" id="calendarCredentialExpiry" aria-label="到期">`;
// Both are started, since the tests press the keys that belong to the general picker and expect
// the other dialog to answer.
startDatePicker();
startCredentialValidityPicker();

const issued = element<HTMLInputElement>('#calendarCredentialIssued');
const expiry = element<HTMLInputElement>('#calendarCredentialExpiry');
const picker = window.VarnoCredentialValidityPicker;

beforeEach(() => {
  // Without fake timers this fixes the date alone; timeouts and polling go on as usual.
  vi.setSystemTime(new Date('2025-03-09T12:00:00Z'));
});

test.each([
  ['2023-02-29T10:00'],
  ['2025-01-01T24:00'],
  ['2025-1-01T10:00'],
  ['2025-01-01 10:00'],
  ['0999-01-01T10:00'],
])('%s is no moment', (text) => {
  expect(picker?.parse(text)).toBeNull();
});

// Thirty days from 31 January reach 2 March, or 1 March in a leap year. The rest give an empty
// text: past year 9999, one day over the maximum, and a fraction.
test.each([
  ['2025-01-31T10:00', 30, '2025-03-02T10:00'],
  ['2024-01-31T10:00', 30, '2024-03-01T10:00'],
  ['9999-12-31T10:00', 1, ''],
  ['2025-01-31T10:00', 36_501, ''],
  ['2025-01-31T10:00', 1.5, ''],
])('%s and %s days', (text, days, sum) => {
  expect(picker?.addDays(text, days)).toBe(sum);
});

const dialog = (): HTMLElement => element('.credential-validity-picker');
const problem = (): string | null => element('.credential-picker-error').textContent;
const entry = (): HTMLInputElement => element('.credential-picker-entry');
const days = (): HTMLInputElement => element('.credential-picker-duration input');
const keyOf = ({ id }: HTMLInputElement): HTMLElement => element(`[data-date-picker-for="${id}"]`);

test('the end begins a day after the issue, follows the days, and lies at least a minute later', async () => {
  const events: string[] = [];
  for (const type of ['input', 'change']) expiry.addEventListener(type, () => events.push(type), { once: true });
  issued.value = '2025-03-10T09:15';
  await userEvent.click(keyOf(expiry));
  expect([entry().value, days().value]).toEqual(['2025-03-11 09:15', '1']);
  // Zero days put the end at the very minute of the issue, 09:15, which is refused; minute 16 is
  // the earliest that passes.
  await userEvent.fill(days(), '0');
  await userEvent.click(element('[data-credential-confirm]'));
  expect([expiry.value, problem()]).toEqual(['', '到期时间必须晚于发证时间']);
  await userEvent.fill(element('[aria-label="分钟"]'), '16');
  await userEvent.click(element('[data-credential-confirm]'));
  expect([expiry.value, ...events]).toEqual(['2025-03-10T09:16', 'input', 'change']);
  // The browser sends a dialog's `close` event a little later, and the focus is settled in its
  // listener, hence the polling.
  await expect.poll(() => document.activeElement).toBe(keyOf(expiry));
  expect(document.querySelector('dialog[open]')).toBeNull();
});

test('what is typed moves the calendar; without an issue there are no days to count', async () => {
  [issued.value, expiry.value] = ['', '2025-03-10T23:00'];
  await userEvent.click(keyOf(expiry));
  expect([days().disabled, problem()]).toEqual([true, expect.stringContaining('发证时间')]);
  await userEvent.fill(entry(), '2025-02-30 10:00');
  expect(problem()).toBe('请输入完整有效的日期和时间');
  await userEvent.fill(entry(), '2025-04-02 10:00');
  expect(dialog().querySelector('[aria-pressed="true"]')?.getAttribute('aria-label')).toBe('2025-04-02');
  await userEvent.click(element('[data-date-value="2025-04-05"]'));
  // Hour 24 isn't taken over, but neither is it passed over: confirming reads the time fields
  // themselves and refuses.
  await userEvent.fill(element('[aria-label="小时"]'), '24');
  await userEvent.click(element('[data-credential-confirm]'));
  expect(problem()).toContain('23:59');
  await userEvent.fill(element('[aria-label="小时"]'), '7');
  // Enter confirms from within a field, and the single 7 is written as 07.
  await userEvent.keyboard('{Enter}');
  expect(expiry.value).toBe('2025-04-05T07:00');
});
