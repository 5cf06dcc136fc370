/*
 * Plays key presses to the running scanner listener and checks three things: whether the last
 * Enter came through, what the fields hold, and which codes were told as `varno:scan`. `type`
 * sends the keys with made-up times and writes into the focused field whatever wasn't cancelled.
 * The listener starts once and keeps its state from test to test, while form and mocks are new
 * each time. Each run ends with Enter, which empties what was typed, so no digits reach the next
 * run.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../page-under-test';
import { startScanner } from './scanner';

startScanner();
const scanned = vi.fn();
// Hears codes only where the event bubbles. In a text field it doesn't, so tests there listen on
// the field itself.
document.addEventListener('varno:scan', ({ detail }) => scanned(detail));

const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const values = (): string[] => ['cost', 'total', 'note'].map((name) => field(name).value);

beforeEach(() => {
  scanned.mockClear();
  provide({ notice: vi.fn() });
  document.body.innerHTML = `<form data-basis="total"><input name="cost" inputmode="decimal" value="2,50">
    <input name="total" inputmode="decimal" value="29,99"><input name="note"><button type="button"></button></form>`;
  // The total follows from the cost, as in a real price form. 2,50 times 12 is 30 and not 29,99,
  // so the old total returns only if it is written back after the `input` event of the restored
  // cost.
  field('cost').addEventListener('input', ({ target }) => {
    const cost = target instanceof HTMLInputElement ? target.value : '';
    field('total').value = String(Number(cost.replace(',', '.')) * 12);
    element('form').dataset.basis = 'cost';
  });
});

/**
 * Runs on through all tests and never goes back, since pauses are reckoned from the last digit's
 * time.
 */
let now = 1000;

/** Keys with their times, as the browser tells them, the pauses in turn; answers whether Enter came through. */
function type(keys: string, pausesMs: readonly number[], repeat = false): boolean {
  let isHeard = true;
  for (const [place, key] of [...keys, 'Enter'].entries()) {
    const event = new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true });
    now += pausesMs[place % pausesMs.length] ?? 0;
    // An event's own time can't be set when it is made; this property hides it.
    Object.defineProperty(event, 'timeStamp', { value: now });
    // False once a listener has cancelled the key. After the loop it is the answer for Enter.
    isHeard = (document.activeElement ?? document.body).dispatchEvent(event);
    // Made-up key events write nothing by themselves. This replaces the selection and fires
    // `input`, as typing does.
    if (key !== 'Enter' && isHeard) document.execCommand('insertText', false, key);
  }
  return isHeard;
}

describe('a code from a scanner', () => {
  test('is no amount: the field and all that followed from it are as before', () => {
    field('cost').select();
    expect(type('77901230', [8])).toBe(false);
    expect(values()).toEqual(['2,50', '29,99', '']);
    expect(element('form').dataset.basis).toBe('total');
    expect(scanned.mock.calls).toEqual([['77901230']]);
  });

  // One of the seven pauses between the digits is 120 ms: below the 150 that would begin a new
  // code, and eight digits may have two slow ones.
  test('is whole although the computer held up one of its digits', () => {
    field('cost').select();
    expect(type('77901230', [8, 8, 8, 120, 8])).toBe(false);
    expect(values()).toEqual(['2,50', '29,99', '']);
    expect(scanned.mock.calls).toEqual([['77901230']]);
  });

  test('presses no key', () => {
    element('button').focus();
    expect(type('7790123456789', [30])).toBe(false);
    expect(scanned).toHaveBeenCalledOnce();
  });

  test('may be the text of a field: there it stays', () => {
    field('note').focus();
    field('note').addEventListener('varno:scan', ({ detail }) => scanned(`note ${detail}`));
    expect(type('123456', [8])).toBe(true);
    expect(values()).toEqual(['2,50', '29,99', '123456']);
    expect(scanned.mock.calls).toEqual([['note 123456']]);
  });

  // 779 and the ten digits make 13, which can be one code, so the whole text is told. Behind a
  // code of 13 they make 23, more than the longest code of 14, so only the new digits are.
  test.each([
    ['whose first digits came slowly is whole', '779', '7790123456789'],
    ['behind another one is told apart from it', '7790123456780', '0123456789'],
  ])('in a text field %s', (_, before, told) => {
    field('note').addEventListener('varno:scan', ({ detail }) => scanned(detail));
    field('note').value = before;
    field('note').focus();
    field('note').setSelectionRange(before.length, before.length);
    type('0123456789', [8]);
    expect(scanned.mock.lastCall).toEqual([told]);
  });
});

// Each misses by one rule: 40 ms is over the scanner's 35, a repeated key empties what was typed,
// and five digits are one too few.
test.each([
  ['typed by a person', '250000', 40, false],
  ['typed with a key held down', '100000', 30, true],
  ['of a few digits', '99990', 8, false],
])('an amount %s is one', (_, amount, pauseMs, repeat) => {
  field('cost').select();
  expect(type(amount, [pauseMs], repeat)).toBe(true);
  expect(field('cost').value).toBe(amount);
  expect(scanned).not.toHaveBeenCalled();
});

// At 80 ms pace proves nothing here. On the button six digits with a prompt Enter are enough; in
// the cost field 13 digits are more than the 11 of the longest amount.
test('a slow scanner presses no key either, and no price has as many digits as its code', () => {
  element('button').focus();
  expect(type('77901230', [80])).toBe(false);
  field('cost').select();
  expect([type('7790123456789', [80]), field('cost').value]).toEqual([false, '2,50']);
  expect(scanned).toHaveBeenCalledTimes(2);
});

describe('at the till', () => {
  beforeEach(() => {
    document.body.insertAdjacentHTML(
      'beforeend',
      '<dialog id="outageCheckoutDialog" open><input id="outageFiadoCustomer"></dialog>',
    );
  });

  const paces = [5, 20, 34, 36, 45, 60, 80, 100, 120];
  // Pauses stray by a fifth at most, within the quarter that an even pace allows. The longest, 120
  // * 1.2 = 144 ms, stays below the 150 that would split the code.
  const jitter = [1, 0.8, 1.2, 0.9, 1.1, 1.2, 0.8];

  // 77901231 ends in its right check digit and so counts at any of these paces. 77901230 doesn't,
  // and needs a usual pause below 90 ms.
  test.each([
    ['7790123456789', paces],
    ['2000001012348', paces],
    ['77901231', paces],
    // Slower, nothing tells it from an amount.
    ['77901230', paces.filter((paceMs) => paceMs <= 80)],
  ])('%s is no amount, however slow the scanner', (code, possible) => {
    field('cost').select();
    // Selecting once is enough: putting the field back selects it again, so the next round
    // overwrites 2,50.
    for (const paceMs of possible) {
      expect(
        type(
          code,
          jitter.map((part) => part * paceMs),
        ),
      ).toBe(false);
      expect([values(), scanned.mock.lastCall]).toEqual([['2,50', '29,99', ''], [code]]);
    }
    expect(scanned).toHaveBeenCalledTimes(possible.length);
  });

  // 20000 is too short for a slow code. 12500000 has a usual pause of 125 ms and ends in 00. In
  // 10000000 the usual pause is 1 ms, but three of 85 stray from it, and only two may.
  test.each([
    ['20000', [90]],
    ['20000', [150, 95, 120]],
    ['12500000', [95, 140, 110, 125]],
    // Some keyboards have a key for three zeros.
    ['10000000', [85, 85, 85, 1, 1, 85, 1, 1]],
  ])('%s typed by a person is an amount', (amount, pausesMs) => {
    field('cost').select();
    expect(type(amount, pausesMs)).toBe(true);
    expect([field('cost').value, scanned.mock.calls]).toEqual([amount, []]);
  });

  test('a customer’s number is text, and its Enter counts', () => {
    const customer = element<HTMLInputElement>('#outageFiadoCustomer');
    customer.focus();
    expect([type('20304050607', [60]), customer.value, scanned.mock.calls]).toEqual([true, '20304050607', []]);
  });

  // At the till one digit before a prompt Enter is enough where nobody types. An Enter with no
  // digits before it is a person's.
  test('a short code presses no key, and answers no question', () => {
    element('button').focus();
    expect(type('123', [100])).toBe(false);
    expect(scanned.mock.calls).toEqual([['123']]);
    expect(type('', [100])).toBe(true);
  });

  test.each(['AB1234', 'F12345', 'https://qr.com/?id=2500&x=A', 'Lote 25 B'])(
    '%s, as in a QR code, neither pays nor changes what is paid',
    (code) => {
      for (const place of ['button', '[name="cost"]']) {
        for (const paceMs of [5, 40, 100]) {
          element<HTMLInputElement>(place).focus();
          expect(type(code, [paceMs])).toBe(false);
          expect([values(), scanned.mock.lastCall]).toEqual([['2,50', '29,99', ''], [code]]);
        }
      }
      // In a text field Enter is held back only if a listener takes the event, so this one does.
      // At 100 ms the letters count as typed by a person, and nothing is told.
      element('#outageFiadoCustomer').addEventListener('varno:scan', (event) => event.preventDefault());
      element('#outageFiadoCustomer').focus();
      expect(type(code, [5])).toBe(false);
      expect(type(code, [100])).toBe(true);
    },
  );

  // Six or more digits after the letter are a code by themselves; with fewer, as in F12345, the
  // letter belongs to it.
  test('the letter that a scanner writes before a code is none of it', () => {
    element('button').focus();
    expect(type('F7790123456789', [8])).toBe(false);
    expect(scanned.mock.calls).toEqual([['7790123456789']]);
  });
});
