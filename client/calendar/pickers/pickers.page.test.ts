import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDatePicker } from '../../ui/dates/picker';
import '../../ui/look/components.css';
import '../../ui/dates/picker.css';
import '../../ui/look/tokens.css';
import './panel.css';
import { element } from '../../ui/page-under-test';
import { startAnnualDatePicker } from './annual-date';
import { startCredentialDatePicker } from './credential-date';

document.body.innerHTML = `<form>
  <label>每年日期 <input type="date" id="calendarTaskYearlyDate"></label>
  <label>发证 <input type="date" id="calendarCredentialIssued"></label>
  <label>到期 <input type="date" id="calendarCredentialExpiry"></label>
</form>`;
startDatePicker();
startAnnualDatePicker();
startCredentialDatePicker();

const yearly = element<HTMLInputElement>('#calendarTaskYearlyDate');
const issued = element<HTMLInputElement>('#calendarCredentialIssued');
const expiry = element<HTMLInputElement>('#calendarCredentialExpiry');
const triggerOf = ({ id }: HTMLInputElement): HTMLElement => element(`[data-date-picker-for="${id}"]`);
const press = (selector: string): Promise<void> => userEvent.click(element(selector));

beforeEach(() => {
  vi.setSystemTime(new Date('2026-03-09T12:00:00Z'));
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  for (const input of [yearly, issued, expiry]) input.value = '';
});

test.each([
  ['2026-01-31', '2000-02-29'],
  ['2028-05-10', '2028-02-29'],
])('from %s, 29 February stays a day that there is', async (value, written) => {
  yearly.value = value;
  await userEvent.click(triggerOf(yearly));
  await press('#annualMonth-1');
  expect(document.querySelectorAll('#annualDay [role="option"]')).toHaveLength(29);
  element('#annualDay').focus();
  await userEvent.keyboard('{End}');
  await expect.poll(() => element('[data-annual-summary]').textContent).toBe('每年2月29日');
  await press('[data-annual-confirm]');
  expect(yearly.value).toBe(written);
  expect([triggerOf(yearly).textContent, triggerOf(yearly).ariaLabel]).toEqual([
    expect.stringContaining('2月29日'),
    '每年2月29日',
  ]);
  await expect.poll(() => document.activeElement).toBe(triggerOf(yearly));
});

test('a wheel that still turns counts as it stands; leaving writes nothing', async () => {
  yearly.value = '2026-03-31';
  await userEvent.click(triggerOf(yearly));
  element('#annualMonth').scrollTop = 3 * 44;
  element('[data-annual-confirm]').click();
  expect(yearly.value).toBe('2026-04-30');
  await userEvent.click(triggerOf(yearly));
  await press('#annualMonth-0');
  await userEvent.keyboard('{Escape}');
  expect(yearly.value).toBe('2026-04-30');
});

test('the end of a credential is told by its days, and can’t come before the issue', async () => {
  const events: string[] = [];
  for (const type of ['input', 'change']) expiry.addEventListener(type, () => events.push(type), { once: true });
  issued.value = '2024-02-29';
  await userEvent.click(triggerOf(expiry));
  const days = element<HTMLInputElement>('[data-credential-days]');
  await userEvent.fill(days, '365');
  expect(element<HTMLInputElement>('[data-credential-date]').value).toBe('2025-02-28');
  await userEvent.fill(days, '');
  await press('[data-credential-confirm]');
  expect(element('.credential-date-error').textContent).toContain('有效天数');
  await userEvent.fill(element('[data-credential-date]'), '2024-02-28');
  await press('[data-credential-confirm]');
  expect([element('.credential-date-error').textContent, days.value]).toEqual([
    expect.stringContaining('早于发证日期'),
    '',
  ]);
  await press('.credential-date-grid .adjacent:last-child');
  await press('[data-credential-confirm]');
  expect([expiry.value, ...events]).toEqual(['2024-03-03', 'input', 'change']);
});

test('days without an issue say what is missing; a day of the grid goes on from there', async () => {
  await userEvent.click(triggerOf(expiry));
  await userEvent.fill(element('[data-credential-days]'), '30');
  expect(element('.credential-date-error').textContent).toContain('先选择发证日期');
  await press('[data-date-value="2026-03-20"]');
  await press('[data-credential-confirm]');
  expect(expiry.value).toBe('2026-03-20');
});

test('a picker that opened because its date was missing stays closed afterwards', async () => {
  issued.focus();
  await press('[data-credential-confirm]');
  expect(issued.value).toBe('2026-03-09');
  await expect.poll(() => document.activeElement).toBe(triggerOf(issued));
  expect(document.querySelector('dialog[open]')).toBeNull();
});

test('any year can be reached, by keyboard too, without changing what is chosen', async () => {
  issued.value = '2025-05-20';
  await userEvent.click(triggerOf(issued));
  await press('[data-credential-year]');
  const years = (): (string | null)[] =>
    [...document.querySelectorAll('[data-choice]')].map(({ textContent }) => textContent);
  expect([years()[0], years().at(-1)]).toEqual(['2020年', '2031年']);
  await press('[data-first-year]');
  await press('[data-choice="2010-05"]');
  expect(element<HTMLInputElement>('[data-credential-date]').value).toBe('2025-05-20');
  element('.credential-date-grid [tabindex="0"]').focus();
  await userEvent.keyboard('{ArrowUp}{Enter}');
  await press('[data-credential-confirm]');
  expect(issued.value).toBe('2010-04-24');
});
