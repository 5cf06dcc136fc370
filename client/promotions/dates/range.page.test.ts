/*
 * Tests the two date fields of an activity in a real browser, with the date fixed to 2027-01-01.
 * Each test builds a fresh form, hands its inputs to `setupDateRange`, works the picker with mouse
 * and keyboard, and reads back the values, the error text and the form's validity. The picker
 * itself is started once for all tests, so a dialog that one of them leaves open has to be closed
 * before the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { startDatePicker } from '../../ui/dates/picker';
import { element, nextFrame } from '../../ui/page-under-test';
import { setupDateRange } from './range';
import '../../ui/look/tokens.css';
import '../../ui/look/components.css';
import '../../ui/dates/picker.css';

startDatePicker();

const start = (): HTMLInputElement => element('#start');
const end = (): HTMLInputElement => element('#end');
const key = (): HTMLButtonElement => element('[data-date-confirm]');
const error = (): string => element('#varnoDateError').textContent;
const dates = (): string[] => [start().value, end().value];

// Without fake timers `setSystemTime` replaces only the date; frames and timeouts run on, and the
// clicks and `nextFrame` need them.
beforeEach(async () => {
  await page.viewport(1280, 800);
  vi.setSystemTime(new Date('2027-01-01T15:00:00Z'));
  document.querySelector('dialog')?.close();
});
afterEach(() => {
  vi.useRealTimers();
});

async function build(from: string, to: string): Promise<void> {
  // The former form goes first, otherwise `#start` and `#end` would still find its inputs.
  document.querySelector('form')?.remove();
  const form = document.createElement('form');
  form.innerHTML = `<label>起始<input id="start" value="${from}"></label><label>结束<input id="end" value="${to}"></label>`;
  document.body.append(form);
  setupDateRange(start(), end());
  await nextFrame();
}

const open = (id: string): Promise<void> => userEvent.click(element(`[data-date-picker-for="${id}"]`));

test('the end can be told in days from the start', async () => {
  await build('2027-01-01', '2027-01-10');
  await open('end');
  expect(document.activeElement).toBe(element('.preview-date-days'));
  await userEvent.keyboard('30{Enter}');
  // 30 days after 1 January is 31 January: the start itself isn't counted.
  expect(dates()).toEqual(['2027-01-01', '2027-01-31']);
  await open('end');
  await userEvent.keyboard('400');
  // 400 is cut to 365, and 365 days from 2027-01-01 is 2028-01-01, which is also the latest end
  // allowed today.
  expect([
    element<HTMLInputElement>('.preview-date-days').value,
    element<HTMLInputElement>('.preview-date-text').value,
  ]).toEqual(['365', '2028-01-01']);
});

// An empty day means a refusal: the field then keeps 2027-02-01. The order of the checks shows in
// 2026-12-30, which is both before the start and before tomorrow, and is told about the start.
test.each([
  ['2027/1/9', '2027-01-09', ''],
  ['20270109', '2027-01-09', ''],
  ['2027-01-01', '', '最早可选 2027-01-02'],
  ['2026-12-30', '', '结束日期不能早于开始日期'],
  ['2028-01-02', '', '最晚可选 2028-01-01'],
  ['2027-02-30', '', '2027年2月没有30日，请核对日期。'],
  ['2027-13-1', '', '没有13月，请核对月份。'],
  ['1-2', '', '请填写完整日期，例如 2027-1-2。'],
])('typed %s ends the activity on %j, or says %j', async (typed, day, message) => {
  await build('2027-01-01', '2027-02-01');
  await open('end');
  await userEvent.fill(element('.preview-date-text'), typed);
  await userEvent.click(key());
  expect([end().value, error()]).toEqual([day || '2027-02-01', message]);
});

test('calendar and typed day follow each other', async () => {
  await build('2027-01-01', '2027-02-01');
  await open('end');
  const text = element<HTMLInputElement>('.preview-date-text');
  await userEvent.fill(text, '2027-3-9');
  expect(element('#varnoDateDays .selected').dataset.dateValue).toBe('2027-03-09');
  await userEvent.click(element('[data-date-value="2027-03-20"]'));
  // From 1 January to 20 March are 30 + 28 + 20 = 78 days.
  expect([text.value, element<HTMLInputElement>('.preview-date-days').value]).toEqual(['2027-03-20', '78']);
});

test('an activity that is put off keeps its length', async () => {
  await build('2027-01-01', '2027-01-11');
  await open('start');
  await userEvent.fill(element('.preview-date-text'), '2072-03-01');
  await userEvent.keyboard('{Enter}');
  // A refused start moves nothing; the length of ten days is still there for the next try, which
  // takes the end from 11 January to 11 March.
  expect([start().value, error()]).toEqual(['2027-01-01', '超出可选范围，请重新选择。']);
  await userEvent.fill(element('.preview-date-text'), '2027-03-01');
  await userEvent.keyboard('{Enter}');
  expect(dates()).toEqual(['2027-03-01', '2027-03-11']);
});

// The end is today, earlier than the usual minimum of tomorrow, and passes only because the
// activity already had it.
test('an activity can be changed on its last day, and its end only moved to a later one', async () => {
  await build('2026-12-24', '2027-01-01');
  const isFit = (): boolean => element<HTMLFormElement>('form').checkValidity();
  await open('end');
  await userEvent.click(key());
  expect([...dates(), isFit()]).toEqual(['2026-12-24', '2027-01-01', true]);
  vi.setSystemTime(new Date('2027-01-02T15:00:00Z'));
  // Nothing checks again when the day turns; a change event does, and by then the kept end lies in
  // the past.
  end().dispatchEvent(new Event('change'));
  expect(isFit()).toBe(false);
});

test('a period that can’t be saved is mended where it is refused', async () => {
  await build('2026-10-01', '2026-12-24');
  expect(element<HTMLFormElement>('form').reportValidity()).toBe(false);
  await expect.poll(error).toBe('最早可选 2027-01-02');
  await userEvent.click(key());
  // Confirming without choosing takes the first allowed day, 2027-01-02, in place of the end that
  // has passed.
  expect([end().value, element<HTMLFormElement>('form').checkValidity()]).toEqual(['2027-01-02', true]);
  await open('end');
  await userEvent.click(element('[data-part="clear"]'));
  // An activity without an end is valid.
  expect([end().value, element<HTMLFormElement>('form').checkValidity()]).toEqual(['', true]);
});
