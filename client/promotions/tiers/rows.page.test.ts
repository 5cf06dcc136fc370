/*
 * Drives real tier rows in a browser page and checks what the user sees in the fields and what the
 * reader returns. A fresh form is put into the document before each test, and `build` makes it
 * both the rows' container and the host of the add button, so the selectors below find everything
 * inside it. Typed text goes through real key events, while a change of the regular price shows up
 * at the next input event or read.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PromotionTier } from '../../../contract/promotions';
import { element } from '../../ui/page-under-test';
import { createTierRows } from './rows';

let form: HTMLFormElement;
/**
 * `build` hands over a closure on this variable, so a test can change the price after the rows are
 * built.
 */
let regularPrice: unknown = 100;

beforeEach(() => {
  regularPrice = 100;
  form = document.createElement('form');
  document.body.replaceChildren(form);
});

function build(type: 'quantity_discount' | 'quantity_price', tiers?: PromotionTier[]) {
  return createTierRows(form, type, tiers, form, true, () => regularPrice);
}

const fields = (name: string): HTMLInputElement[] => [...form.querySelectorAll<HTMLInputElement>(name)];
const values = (name: string): string[] => fields(name).map(({ value }) => value);
const buttons = (text: string): HTMLButtonElement[] =>
  [...form.querySelectorAll('button')].filter(({ textContent }) => textContent === text);

/**
 * The final tab takes the focus away, so the field gets its `change` event and is shown in its
 * settled form.
 */
async function type(field: HTMLInputElement | undefined, text: string): Promise<void> {
  if (!field) throw new Error('There is no such row.');
  await userEvent.clear(field);
  await userEvent.type(field, text);
  await userEvent.tab();
}

test('there is always one tier, and never more than eight', async () => {
  build('quantity_discount');
  expect(buttons('移除')[0]?.disabled).toBe(true);
  const [add] = buttons('添加一档');
  // One row is there from the start, so seven clicks make eight.
  for (let rows = 1; rows < 8; rows += 1) add?.click();
  expect([fields('[name=quantity]').length, add?.disabled]).toEqual([8, true]);
  expect(document.activeElement).toBe(fields('[name=quantity]')[7]);
  buttons('移除')[3]?.click();
  expect([fields('[name=quantity]').length, add?.disabled]).toEqual([7, false]);
});

test('the percentage and the price after it keep in step, whichever is typed', async () => {
  const read = build('quantity_discount', [{ quantity: 3, discount_percent: 10 }]);
  const [percent] = fields('[name=discount_percent]');
  const [price] = fields('.preview-discount-amount');
  const both = () => [percent?.value, price?.value];
  expect([...both(), form.querySelector('output')?.value]).toEqual(['10,00', '90,00', '$\u00a0270,00']);
  regularPrice = 10;
  // With a regular price of 10, a typed 7,5 means 25 percent off. A price above 10 is brought back
  // to 10, and 150 percent to 100. 12,346 is first rounded to 12,35 percent, which leaves 8,765,
  // shown as 8,77.
  for (const [field, typed, shown] of [
    [price, '7,5', ['25,00', '7,50']],
    [price, '12', ['0,00', '10,00']],
    [percent, '33.33', ['33,33', '6,67']],
    [percent, '12,346', ['12,35', '8,77']],
    [percent, '150', ['100,00', '0,00']],
  ] as const) {
    await type(field, typed);
    expect(both()).toEqual(shown);
  }
  expect(read()).toEqual([{ quantity: 3, discount_percent: 100 }]);
  // What the till will take, not what two decimals can't say
  regularPrice = 1234.5;
  // 999 of 1234,5 would need 19,0765 percent off. The percentage keeps two decimals, 19,08, and
  // the price is worked out again from that: 998,96.
  await type(price, '999');
  expect(both()).toEqual(['19,08', '998,96']);
  // Without a regular price there is nothing to work the amount out from: its field is emptied and
  // disabled, and the percentage stays.
  regularPrice = null;
  form.dispatchEvent(new Event('input'));
  expect([price?.disabled, ...both()]).toEqual([true, '19,08', '']);
});

test('a price that nobody would take is warned of once, and keeps the form from being sent', async () => {
  const sent = vi.fn((event: Event) => event.preventDefault());
  form.addEventListener('submit', sent);
  const read = build('quantity_price', [
    { quantity: 3, unit_price: 240 },
    { quantity: 2, unit_price: 150 },
  ]);
  const warnings = () => [...form.querySelectorAll<HTMLElement>('[role=alert]')].map(({ hidden }) => !hidden);
  // `unit_price` holds what the whole tier costs: 240 for 3 is 80 apiece, more than the 75 apiece
  // of 150 for 2.
  expect(warnings()).toEqual([true, false]);
  expect(() => read()).toThrow('满3件的单价不能高于满2件的单价');
  element<HTMLButtonElement>('[aria-label=关闭提示]').click();
  form.dispatchEvent(new Event('input'));
  expect(warnings()).toEqual([false, false]);
  // `requestSubmit` validates first and fires `submit` only for a valid form, so no call means
  // that the row holds it back. The attempt also brings the closed warning back.
  form.requestSubmit();
  expect([sent.mock.calls.length, ...warnings()]).toEqual([0, true, false]);

  element<HTMLButtonElement>('[aria-label=关闭提示]').click();
  await type(fields('[name=unit_price]')[0], '240,01');
  expect(warnings()).toEqual([true, false]);
  // 225 for 3 is 75 apiece, equal to the other tier, and equal is allowed.
  await type(fields('[name=unit_price]')[0], '225');
  expect(warnings()).toEqual([false, false]);
  expect([...form.querySelectorAll('output')].map(({ value }) => value.replace(/\s/, ''))).toEqual([
    '$75,00',
    '$300,00',
    '$75,00',
    '$200,00',
  ]);
});

test.each<['quantity_discount' | 'quantity_price', PromotionTier[], string]>([
  [
    'quantity_discount',
    [
      { quantity: 5, discount_percent: 5 },
      { quantity: 3, discount_percent: 9 },
    ],
    '每一档的件数须多于上一档',
  ],
  [
    'quantity_discount',
    [
      { quantity: 5, discount_percent: 5 },
      { quantity: 5, discount_percent: 9 },
    ],
    '每一档的件数须多于上一档',
  ],
  ['quantity_discount', [{ quantity: 5, discount_percent: 0 }], '减免比例须大于零'],
  ['quantity_price', [{ quantity: 5, unit_price: 0 }], '合计售价须大于零'],
])('%s: %j is refused: %s', (kind, tiers, message) => {
  // `build` returns the reader itself, and `toThrow` calls it: building such rows is accepted,
  // reading them is not.
  expect(build(kind, tiers)).toThrow(message);
});

test('other tiers can be put in place of these, and whoever listens hears of it once', () => {
  const read = build('quantity_price', [{ quantity: 3, unit_price: 240 }]);
  const heard = vi.fn();
  form.addEventListener('input', heard);
  const tiers = [
    { quantity: 2, unit_price: 180 },
    { quantity: 12, unit_price: 1000.5 },
  ];
  read.replace(tiers);
  // One event for two new rows shows that listeners hear of the replacement as a whole.
  expect([read(), heard.mock.calls.length, values('[name=unit_price]')]).toEqual([tiers, 1, ['180', '1.000,5']]);
});
