import { beforeEach, describe, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../page-under-test';
import { startScanner } from './scanner';

startScanner();
const scanned = vi.fn();
document.addEventListener('varno:scan', ({ detail }) => scanned(detail));

const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const values = (): string[] => ['cost', 'total', 'note'].map((name) => field(name).value);

beforeEach(() => {
  scanned.mockClear();
  provide({ notice: vi.fn() });
  document.body.innerHTML = `<form data-basis="total"><input name="cost" inputmode="decimal" value="2,50">
    <input name="total" inputmode="decimal" value="29,99"><input name="note"><button type="button"></button></form>`;
  field('cost').addEventListener('input', ({ target }) => {
    const cost = target instanceof HTMLInputElement ? target.value : '';
    field('total').value = String(Number(cost.replace(',', '.')) * 12);
    element('form').dataset.basis = 'cost';
  });
});

let now = 1000;

/** Keys with their times, as the browser tells them; answers whether Enter came through. */
function type(keys: string, pauseMs: number, repeat = false, heldUp = -1): boolean {
  let isHeard = true;
  for (const [place, key] of [...keys, 'Enter'].entries()) {
    const event = new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true });
    now += place === heldUp ? 120 : pauseMs;
    Object.defineProperty(event, 'timeStamp', { value: now });
    isHeard = (document.activeElement ?? document.body).dispatchEvent(event);
    if (key !== 'Enter' && isHeard) document.execCommand('insertText', false, key);
  }
  return isHeard;
}

describe('a code from a scanner', () => {
  test('is no amount: the field and all that followed from it are as before', () => {
    field('cost').select();
    expect(type('77901230', 8)).toBe(false);
    expect(values()).toEqual(['2,50', '29,99', '']);
    expect(element('form').dataset.basis).toBe('total');
    expect(scanned.mock.calls).toEqual([['77901230']]);
  });

  test('is whole although the computer held up one of its digits', () => {
    field('cost').select();
    expect(type('77901230', 8, false, 3)).toBe(false);
    expect(values()).toEqual(['2,50', '29,99', '']);
    expect(scanned.mock.calls).toEqual([['77901230']]);
  });

  test('presses no key', () => {
    element('button').focus();
    expect(type('7790123456789', 30)).toBe(false);
    expect(scanned).toHaveBeenCalledOnce();
  });

  test('may be the text of a field: there it stays', () => {
    field('note').focus();
    field('note').addEventListener('varno:scan', ({ detail }) => scanned(`note ${detail}`));
    expect(type('123456', 8)).toBe(true);
    expect(values()).toEqual(['2,50', '29,99', '123456']);
    expect(scanned.mock.calls).toEqual([['note 123456']]);
  });

  test.each([
    ['whose first digits came slowly is whole', '779', '7790123456789'],
    ['behind another one is told apart from it', '7790123456780', '0123456789'],
  ])('in a text field %s', (_, before, told) => {
    field('note').addEventListener('varno:scan', ({ detail }) => scanned(detail));
    field('note').value = before;
    field('note').focus();
    field('note').setSelectionRange(before.length, before.length);
    type('0123456789', 8);
    expect(scanned.mock.lastCall).toEqual([told]);
  });
});

test.each([
  ['typed by a person', '250000', 40, false],
  ['typed with a key held down', '100000', 30, true],
  ['of a few digits', '99990', 8, false],
])('an amount %s is one', (_, amount, pauseMs, repeat) => {
  field('cost').select();
  expect(type(amount, pauseMs, repeat)).toBe(true);
  expect(field('cost').value).toBe(amount);
  expect(scanned).not.toHaveBeenCalled();
});
