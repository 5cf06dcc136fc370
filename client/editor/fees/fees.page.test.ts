/*
 * Works the fee field, the calculator and the presets in a real browser page, built anew before
 * each test from the editor's form and the panel's markup. Time is moved by hand past the two
 * waits that matter: 350 ms for a second tap and 1000 ms of busy calculator. Storage is emptied
 * before each test, so presets and last values from one can't change the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';
import panel from './panel.html?raw';
import { start } from './start';

const calculator = (): HTMLDialogElement => element('#posFeeCalculator');
const lines = (): HTMLInputElement[] => [...calculator().querySelectorAll('input')];
const key = (selector: string): HTMLButtonElement => element(selector, calculator());
const press = (selector: string): void => key(selector).click();
const total = (): string => element('output', calculator()).textContent;
const complaint = (): string => element('.pos-fee-error', calculator()).textContent;
const feeCell = (): HTMLElement => element('[data-pos-field="total_fee_percent"]');
const reuseKey = (): HTMLElement => element('[data-fee-reuse]');

function openPage(): void {
  openForm();
  document.body.insertAdjacentHTML('beforeend', panel);
  start();
}

/**
 * Setting a value from code fires no event, so the input event is sent by hand for the calculator
 * to notice.
 */
function type(index: number, text: string): void {
  const line = lines()[index];
  if (!line) throw new Error(`The calculator has no line ${index}.`);
  line.value = text;
  line.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/**
 * No time passes between the clicks, so they count as a double tap; the second that follows ends
 * the busy state.
 */
function openCalculator(): void {
  feeCell().click();
  feeCell().click();
  vi.advanceTimersByTime(1000);
}

/**
 * The close event comes only after close() has returned. The test listens before closing and
 * waits, so that the event has happened before it goes on.
 */
async function closeEditor(): Promise<void> {
  const editor = element<HTMLDialogElement>('#posProductEditor');
  const closed = new Promise((resolve) => editor.addEventListener('close', resolve, { once: true }));
  editor.close();
  await closed;
}

beforeEach(() => {
  // Only the timeouts are faked; promises and browser events keep running by themselves.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  localStorage.clear();
  openPage();
});
afterEach(() => {
  vi.useRealTimers();
});

test('two taps open the calculator, and what it adds up becomes the product’s fee', () => {
  openCalculator();
  for (const [index, text] of ['21', '3', '1,5', '-2', '1'].entries()) type(index, text);
  // 21 + 3 + 1,5 - 2 + 1 makes 24,5: the fourth line is the discount and is taken off.
  expect(total()).toBe('合计 24,5%');
  expect(lines()[3]?.value).toBe('2');
  fill('cost_price', '1000');
  press('[type="submit"]');
  // The fee field takes a decimal point. The price of 1000 with 24.5% on top is 1245, shown with a
  // grouping point as 1.245.
  expect([field('total_fee_percent').value, field('after_tax_price').value]).toEqual(['24.5', '1.245']);
  expect(calculator().open).toBe(false);
  openCalculator();
  // Reopening empties the lines, while the values filled in before stay available through their
  // own key.
  expect(lines().map(({ value }) => value)).toEqual(['', '', '', '', '', '']);
  press('[data-fee-last]');
  expect(total()).toBe('合计 24,5%');
});

test('one tap goes into the field after a moment, or with the first key', async () => {
  field('cost_price').focus();
  feeCell().click();
  // The first tap leaves the cursor where it was, as a second one may still follow.
  expect(document.activeElement).toBe(field('cost_price'));
  vi.advanceTimersByTime(350);
  expect(document.activeElement).toBe(field('total_fee_percent'));

  field('total_fee_percent').value = '21';
  field('retail_price').focus();
  feeCell().click();
  // The tap's timeout was set on the faked clock, which no longer moves, so only the key press can
  // bring the cursor into the fee. That happens before the character is entered: 7 replaces the 21
  // and the price stays empty.
  vi.useRealTimers();
  await userEvent.keyboard('7');
  expect([field('retail_price').value, field('total_fee_percent').value]).toEqual(['', '7']);
});

test('taps that come right after it has opened do nothing', () => {
  localStorage.setItem('varno.pos.fee.presets', JSON.stringify(['21', '', '', '', '', '']));
  feeCell().click();
  feeCell().click();
  // The calculator is open but still busy, so neither the preset nor the submit key does anything.
  // The same preset works once the second is over.
  press('[data-fee-preset="0"]');
  press('[type="submit"]');
  expect([calculator().open, lines()[0]?.value]).toEqual([true, '']);
  vi.advanceTimersByTime(1000);
  press('[data-fee-preset="0"]');
  expect([total(), key('[data-fee-preset="1"]').disabled]).toEqual(['合计 21%', true]);
});

test('a wrong entry or a sum out of bounds can’t be filled in', () => {
  openCalculator();
  // On an empty line the sign key leaves a lone "-", which may stand there but is no complete
  // entry.
  press('[data-toggle-sign]');
  expect([total(), lines()[5]?.ariaInvalid, key('[type="submit"]').disabled]).toEqual(['合计 —', 'true', true]);
  // The line itself takes -1000; it is the total that falls below the limit of -100.
  type(5, '-1000');
  expect(complaint()).toBe('总费用要在 -100% 到 1000% 之间。');
  // A plain line ends at 99, so 100 is turned down and the line stays empty.
  type(0, '100');
  expect(lines()[0]?.value).toBe('');
  type(5, '5');
  expect([complaint(), key('[type="submit"]').disabled]).toEqual(['', false]);
});

test('the next product takes over the fee that stood in the last one', async () => {
  expect(reuseKey().ariaDisabled).toBe('true');
  // 2000 is above the limit of 1000, so the 18.5 typed after it is the fee to be offered.
  fill('total_fee_percent', '2000');
  fill('total_fee_percent', '18.5');
  await closeEditor();
  expect(reuseKey().ariaDisabled).toBe('false');
  openPage();
  reuseKey().click();
  expect(field('total_fee_percent').value).toBe('18.5');
});

test('presets are checked and kept; a damaged one is left out', () => {
  // The "x" is no entry and comes up empty with a notice, while "-2" stands in the discount line
  // and loses its sign.
  localStorage.setItem('varno.pos.fee.presets', JSON.stringify(['21', 'x', '', '-2', '', '']));
  openCalculator();
  press('[data-fee-settings]');
  const presets = element<HTMLDialogElement>('#posFeePresets');
  const fields = [...presets.querySelectorAll('input')];
  expect(fields.map(({ value }) => value)).toEqual(['21', '', '', '2', '', '']);
  expect(element('.pos-fee-error', presets).textContent).toContain('已忽略');
  const [, second] = fields;
  if (!second) throw new Error('There is no second preset.');
  const save = element('[type="submit"]', presets);
  // A lone "+" may be typed but not saved: the dialog stays open and the cursor goes to the wrong
  // field.
  second.value = '+';
  second.dispatchEvent(new InputEvent('input', { bubbles: true }));
  save.click();
  expect([presets.open, document.activeElement]).toEqual([true, second]);
  second.value = '3';
  second.dispatchEvent(new InputEvent('input', { bubbles: true }));
  save.click();
  // The second preset's key is enabled as soon as the presets are saved, without opening the
  // calculator again.
  expect([presets.open, key('[data-fee-preset="1"]').disabled]).toEqual([false, false]);
});
