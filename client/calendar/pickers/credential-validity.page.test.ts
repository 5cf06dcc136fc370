import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDatePicker } from '../../ui/dates/picker';
import '../../ui/dates/picker.css';
import '../../ui/look/tokens.css';
import { element } from '../../ui/page-under-test';
import { startCredentialValidityPicker } from './credential-validity';

document.body.innerHTML = `<input type="datetime-local" id="calendarCredentialIssued" aria-label="发证">
  <input type="datetime-local" id="calendarCredentialExpiry" aria-label="到期">`;
startDatePicker();
startCredentialValidityPicker();

const issued = element<HTMLInputElement>('#calendarCredentialIssued');
const expiry = element<HTMLInputElement>('#calendarCredentialExpiry');
const picker = window.VarnoCredentialValidityPicker;

beforeEach(() => {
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

test.each([
  ['2025-01-31T10:00', 30, '2025-03-02T10:00'],
  ['2024-01-31T10:00', 30, '2024-03-01T10:00'],
  ['9999-12-31T10:00', 1, ''],
  ['2025-01-31T10:00', 36_501, ''],
  ['2025-01-31T10:00', 1.5, ''],
])('%s and %s days', (text, days, sum) => {
  expect(picker?.addDays(text, days)).toBe(sum);
});

test('the end begins a day after the issue, follows the days, and lies at least a minute later', async () => {
  issued.value = '2025-03-10T09:15';
  picker?.open(expiry);
  expect(element('#varnoDateSelection').textContent).toBe('2025-03-11  09:15');
  const days = element<HTMLInputElement>('.preview-date-days');
  expect(days.value).toBe('1');
  await userEvent.fill(days, '0');
  await userEvent.click(element('[data-date-confirm]'));
  expect([expiry.value, element('#varnoDateError').textContent]).toEqual(['', '到期时间必须晚于发证时间']);
  element('#varnoDateMinute').focus();
  await userEvent.keyboard('{ArrowDown}');
  await userEvent.click(element('[data-date-confirm]'));
  expect(expiry.value).toBe('2025-03-10T09:16');
});
