/*
 * Drives the date picker in a real browser as a user would: by mouse, wheel, finger and keyboard.
 * Each test puts its inputs into one shared form, opens the picker through the trigger that stands
 * for an input, and compares the dialog with what is written to that input. The picker is started
 * once and its dialog is shared, so the dialog, the clock and the time zone are put back after
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { startDatePicker } from './picker';
import '../look/components.css';
import './picker.css';
import '../look/tokens.css';
import { centreOf, element, nextFrame, touch } from '../page-under-test';

// Runs before there is any input; the picker has to notice those that the tests add later.
startDatePicker();

const frame = document.createElement('form');
document.body.append(frame);
/**
 * These look their element up at each call, since the dialog comes only with the first opening and
 * days and triggers are replaced.
 */
const dialog = (): HTMLDialogElement => element('#varnoDatePicker');
const input = (id: string): HTMLInputElement => element(`#${id}`);
const trigger = (id: string): HTMLButtonElement => element(`[data-date-picker-for="${id}"]`);
const day = (value: string): HTMLButtonElement => element(`#varnoDateDays [data-date-value="${value}"]`);
const confirm = (): HTMLButtonElement => element('[data-date-confirm]');
const selection = (): string => element('#varnoDateSelection').textContent;
const wheelRow = (wheel: string): string => element(`#varnoDate${wheel} [aria-selected="true"]`).textContent;

beforeEach(() => {
  // Nine in the morning in Buenos Aires, so "today" is 2026-03-09 there. Without fake timers only
  // the date is mocked, and polling goes on in real time.
  vi.setSystemTime(new Date('2026-03-09T12:00:00Z'));
});
afterEach(async () => {
  // A test that never opened the picker may find no dialog to close.
  if (document.querySelector('#varnoDatePicker')) dialog().close();
  vi.useRealTimers();
  // The time zone is set through the browser's protocol, so restoring the timers would not reset
  // it.
  await cdp().send('Emulation.setTimezoneOverride', { timezoneId: '' });
});

async function show(markup: string): Promise<void> {
  frame.innerHTML = markup;
  // The triggers appear only after the markup has changed, so they can't be looked up at once.
  await nextFrame();
}

async function open(id: string): Promise<void> {
  await userEvent.click(trigger(id));
  expect(dialog().open).toBe(true);
}

test('the trigger stands for the input: its label, its value, its states', async () => {
  await show('<label>开始日期 <input type="date" id="from" required></label><input type="date" data-date-picker-skip>');
  expect(frame.querySelectorAll('.varno-date-trigger')).toHaveLength(1);
  expect(trigger('from').ariaLabel).toBe('开始日期：未选择');
  // A value set by script fires no event, yet the very next line expects the label to tell it.
  input('from').value = '2026-03-01';
  expect(trigger('from').ariaLabel).toBe('开始日期：2026-03-01');
  expect(trigger('from').textContent).toContain('2026-03-01');
  input('from').disabled = true;
  await nextFrame();
  expect(trigger('from').disabled).toBe(true);
  frame.reset();
  // A form sends its reset event before its fields are reset, so the label may follow a little
  // later.
  await expect.poll(() => trigger('from').ariaLabel).toBe('开始日期：未选择');
});

test('a chosen day is written with the events of an input, and the focus returns', async () => {
  await show('<input type="date" id="day" aria-label="日期" value="2026-03-02">');
  const events: string[] = [];
  // Listening on the form also shows that the events bubble.
  for (const type of ['input', 'change']) frame.addEventListener(type, () => events.push(type), { once: true });
  await open('day');
  expect(document.activeElement).toBe(confirm());
  await userEvent.click(day('2026-03-20'));
  // A click on a day only changes the choice in the dialog; the input keeps its value until the
  // confirmation.
  expect(input('day').value).toBe('2026-03-02');
  await userEvent.click(confirm());
  expect([input('day').value, ...events]).toEqual(['2026-03-20', 'input', 'change']);
  await expect.poll(() => document.activeElement).toBe(trigger('day'));
  expect(dialog().open).toBe(false);
});

test('a slow press on the date opens its picker, though the bounds are set when it gets the focus', async () => {
  await show('<label>结束 <input type="date" id="day" value="2026-03-02"></label>');
  // Changes the input between pressing and releasing. If the trigger's content were replaced in
  // that time, the click would miss the element that was pressed.
  element('label').addEventListener('focusin', () => {
    input('day').min = '2026-03-01';
  });
  await userEvent.click(element('.varno-date-value'), { delay: 100 });
  expect(dialog().open).toBe(true);
});

test('leaving the dialog writes nothing, clearing writes an empty value', async () => {
  await show('<label>日期 <input type="date" id="day" value="2026-03-02" required></label>');
  await open('day');
  await userEvent.click(day('2026-03-20'));
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => document.activeElement).toBe(trigger('day'));
  // The corner of the label is its text, not the trigger, so this shows that a label opens the
  // picker too.
  await userEvent.click(element('label'), { position: { x: 4, y: 4 } });
  expect([dialog().open, input('day').value]).toEqual([true, '2026-03-02']);
  await userEvent.click(element('[data-part="clear"]'));
  expect([dialog().open, input('day').value]).toEqual([false, '']);
});

// With weeks from Monday, February 2027 fills 4 exactly, August 2025 has 4 blanks and 31 days, and
// June 2025 needs 6 blanks, 30 days and 6 fillers.
test.each([
  ['2027-02-01', 28],
  ['2025-08-01', 35],
  ['2025-06-01', 42],
])('the month of %s has as many weeks as it needs', async (value, cells) => {
  await show(`<input type="date" id="day" aria-label="日期" value="${value}">`);
  await open('day');
  expect(element('#varnoDateDays').children).toHaveLength(cells);
});

test('the keyboard alone finds a day in the next month', async () => {
  await show('<input type="date" id="day" value="2026-01-31">');
  trigger('day').focus();
  await userEvent.keyboard('{Enter}');
  element('#varnoDateMonth').focus();
  await userEvent.keyboard('{ArrowDown}');
  // February has no 31st, so the day falls back to the month's last.
  expect([selection(), wheelRow('Month')]).toEqual(['2026-02-28', '2月']);
  // The first tab reaches the key for the next month, the second the one day in the tab order.
  await userEvent.tab();
  await userEvent.tab();
  expect(document.activeElement).toBe(day('2026-02-28'));
  // A week on from 28 February is 7 March, and one day back is the 6th, so the grid has to change
  // its month under the keyboard.
  await userEvent.keyboard('{ArrowDown}{ArrowLeft}{Enter}');
  expect([selection(), document.activeElement]).toEqual(['2026-03-06', day('2026-03-06')]);
  element('#varnoDateYear').focus();
  // End goes to 2031, the last year, and the further step has to be refused with a message.
  await userEvent.keyboard('{End}{ArrowDown}');
  expect(element('.varno-date-limits').textContent).toBe('已到年份上限：2016—2031年');
  confirm().focus();
  await userEvent.keyboard('{Enter}');
  expect(input('day').value).toBe('2031-03-06');
});

test('a turned wheel counts where it stands when the choice is confirmed', async () => {
  await show('<input type="date" id="day" value="2026-03-09">');
  await open('day');
  await userEvent.wheel(element('#varnoDateYear'), { delta: { y: 100 } });
  // How far one turn of the wheel carries is left to the browser, so three years are accepted.
  await expect.poll(() => selection()).toMatch(/^202[789]-03-09$/);
  // The top row is 2016. The click follows without a wait, so confirming has to read where the
  // wheel stands and not the last reported choice.
  element('#varnoDateYear').scrollTop = 0;
  await userEvent.click(confirm());
  expect(input('day').value).toBe('2016-03-09');
});

test('a finger turns the clock; nothing is decided before it lifts', async () => {
  await show('<input type="datetime-local" id="at" step="60" value="2026-03-09T18:00">');
  await open('at');
  const minutes = element('#varnoDateMinute');
  const { x, y } = centreOf(minutes);
  await touch({ x, y });
  // Small steps make a drag of 100 pixels, a little over two rows of 44.
  for (let distance = 10; distance <= 100; distance += 10) await touch({ x, y: y - distance });
  await expect.poll(() => wheelRow('Minute')).not.toBe('00');
  expect(selection()).toBe('2026-03-09  18:00');
  // Without a point the finger lifts, and only then may the choice follow the wheel.
  await touch();
  await expect.poll(() => selection()).not.toBe('2026-03-09  18:00');
  expect(selection()).toBe(`2026-03-09  18:${wheelRow('Minute')}`);
});

test('the clock turns for ever and has seconds only where the input has them', async () => {
  await show('<input type="time" id="at" value="10:00"><input type="datetime-local" id="exact" step="1">');
  await open('at');
  expect(document.querySelectorAll('.varno-date-clock .varno-date-wheel')).toHaveLength(2);
  const minutes = element('#varnoDateMinute');
  minutes.focus();
  await userEvent.keyboard('{ArrowUp}');
  // The minutes go round from 00 to 59 without taking the hour along.
  expect(selection()).toBe('10:59');
  minutes.scrollTop = 44 * 170;
  // Row 170 shows 50, as 170 is twice 60 and 50. The wheel then jumps to row 110, which shows 50
  // too, so there is always room to turn on.
  await expect.poll(() => [selection(), minutes.scrollTop]).toEqual(['10:50', 44 * 110]);
  await userEvent.click(confirm());
  expect(input('at').value).toBe('10:50');
  await open('exact');
  element('#varnoDateSecond').focus();
  await userEvent.keyboard('{End}');
  await userEvent.click(confirm());
  // The empty input begins at today's midnight, and End moves only the seconds.
  expect(input('exact').value).toBe('2026-03-09T00:00:59');
});

// At the first moment it is 22:00 on the 9th in Buenos Aires but already the 10th in Shanghai; at
// the second it is 01:00 on the 10th there and still the 9th in Los Angeles.
test.each([
  ['Asia/Shanghai', '2026-03-10T01:00:00Z', '2026-03-09', '2026-03-10'],
  ['America/Los_Angeles', '2026-03-10T04:00:00Z', '2026-03-10', '2026-03-11'],
])('with the device in %s the future begins when it does in Buenos Aires', async (timezoneId, now, today, tomorrow) => {
  await cdp().send('Emulation.setTimezoneOverride', { timezoneId });
  vi.setSystemTime(new Date(now));
  await show('<input type="date" id="day" data-date-no-future="true">');
  await open('day');
  expect(input('day').max).toBe(today);
  expect([day(today).disabled, day(tomorrow).disabled]).toEqual([false, true]);
});

test('the two ends of a range limit each other', async () => {
  await show(`<input type="datetime-local" id="saleStartAt" value="2026-03-09T08:00">
    <input type="datetime-local" id="saleEndAt" value="2026-03-10T09:30">
    <input type="date" name="valid_from"><input type="date" name="valid_to" id="until" min="2026-02-01" max="2026-01-01">`);
  await open('saleStartAt');
  // The end's own day stays open to the start, because an earlier hour on it is still possible.
  expect([day('2026-03-10').disabled, day('2026-03-11').disabled]).toEqual([false, true]);
  await userEvent.click(day('2026-03-10'));
  element('#varnoDateHour').focus();
  // Two hours on make it 10:00 on the 10th, past the end at 09:30. The day alone can't rule this
  // out, so the confirmation has to refuse it.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  await userEvent.click(confirm());
  expect([dialog().open, input('saleStartAt').value]).toEqual([true, '2026-03-09T08:00']);
  expect(element('#varnoDateError').textContent).toContain('开始不能晚于结束');
  await userEvent.keyboard('{Escape}');
  await open('until');
  // The input's `min` lies after its `max`, so no day is left to choose.
  expect([confirm().disabled, element('.varno-date-calendar').hidden]).toEqual([true, true]);
});

test('an input in a dialog that opens does not open the picker by itself', async () => {
  await show('<dialog id="other"><input type="date" id="day"><button type="button">好</button></dialog>');
  element<HTMLDialogElement>('#other').showModal();
  // Opening a dialog moves the focus to its first field, here the trigger; focus alone must not
  // count as a click.
  expect(document.activeElement).toBe(trigger('day'));
  expect(document.querySelector('#varnoDatePicker[open]')).toBe(null);
});

test('another picker can take an input over by catching its clicks', async () => {
  await show('<label for="day">签发日期</label><input type="date" id="day">');
  const taken: EventTarget[] = [];
  const take = (event: Event): void => {
    event.preventDefault();
    event.stopPropagation();
    if (event.target) taken.push(event.target);
  };
  // Catching on the way down at the document keeps the clicks from handlers further in.
  document.addEventListener('click', take, true);
  input('day').focus();
  trigger('day').click();
  document.removeEventListener('click', take, true);
  // The input was only focused, yet it is among the clicked: focusing it has to raise a click that
  // another picker can catch.
  expect(taken).toEqual([input('day'), trigger('day')]);
  expect(document.querySelector('#varnoDatePicker[open]')).toBe(null);
});
