/*
 * Drives the till's order through the page: articles go in with addCartLine or the key for goods
 * without a barcode, and the tests read back the rows, the message and what localStorage holds.
 * The page and the state of its modules live on from test to test; beforeEach clears the storage,
 * sets scope and cashier back and has the order read anew. The deletion queue and the question
 * before clearing are mocks, so a test decides how they answer. Saving normally waits for a frame,
 * so tests that look into the storage make the page write at once.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CashierDeletionEvent } from '../../../contract/cashier';
import type { PromotionRule } from '../../../contract/promotions';
import { Fraction } from '../../core/prices/exact-under-test';
import { writeText } from '../../core/storage';
import { element } from '../../ui/page-under-test';
import { currentReceiptNumber } from '../session/receipt-number';
import { cartStorageKey } from '../session/scope';
import { checkout } from '../state';
import { cashierScope, openTillPage, scopeNow, signedIn } from '../till-under-test';
import { addCartLine } from './adding';
import { changeSelectedQuantity, clearCart, deleteSelectedLine } from './changing';
import { selectNeighbour } from './drawing';
import { followOrder } from './present-order';
import type { CartRecord } from './records';
import { startCart } from './start';

const enqueue = vi.fn<(scope: unknown, event: CashierDeletionEvent) => Promise<string>>();
const discard = vi.fn(async () => {});
const confirm = vi.fn(async () => true);

const yerba: CartRecord = { barcode: '7790000000011', name: 'Yerba', unit_price_cents: 250_050 };
/**
 * These labels share one barcode; the cart_key, made from the whole code, keeps their lines apart.
 */
const label = (code: string, unit_price_cents: number): CartRecord => ({
  barcode: '2000001',
  name: 'Queso',
  unit_price_cents,
  cart_key: `scale:${code}`,
  scale_barcode: code,
});
const bread: CartRecord = { name: 'ALMACEN', unit_price_cents: 150_000, source: 'manual' };

const text = (selector: string): string => (element(selector).textContent ?? '').replace(/\s+/g, ' ').trim();
const message = (): string => text('#outageCheckoutMessage');
/** Newest first, as the cashier reads them. */
const shownLines = (): string[] =>
  [...document.querySelectorAll('.outage-cart-item')].map((row) =>
    ['.outage-line-name', '.outage-line-price', '.outage-line-total']
      .map((part) => row.querySelector(part)?.textContent?.replace(/\s/g, ' ').trim())
      .join(' | '),
  );
/** As when the page closes; else it is done after the next frame. */
const keepOrder = (): boolean => window.dispatchEvent(new Event('pagehide'));
/**
 * Null when nothing is stored under the key, which is different from the empty list that a cleared
 * order leaves behind.
 */
const kept = (): { name: string; quantity: number }[] => JSON.parse(localStorage.getItem(cartStorageKey()) ?? 'null');

beforeAll(() => {
  openTillPage();
  element<HTMLDialogElement>('#outageCheckoutDialog').showModal();
  startCart();
  window.LumatraDialog = { confirm, alert: confirm, close: () => {} };
  window.VarnoCashierDeletions = { enqueue, discard, flush: async () => {} };
});
beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
  // Clearing the calls need not undo what a test made the mock do, so the good answer is set
  // again.
  enqueue.mockResolvedValue('key');
  Object.assign(scopeNow, cashierScope);
  // With this key empty, followOrder reads the order anew, here from cleared storage, so a test
  // starts with an empty cart.
  Object.assign(checkout, { activeScopeKey: '', cashierEntry: signedIn });
  followOrder();
});

// What is added to moves to the top. The first label comes again last and so stands first with 2
// pieces; the Yerba, added three times, stands above both typed prices.
test('pieces of one product share a line; each label and each typed price has its own', () => {
  for (const record of [yerba, bread, label('2000001012348', 123_400), yerba, bread, yerba]) addCartLine(record);
  addCartLine(label('2000001099993', 999_900));
  addCartLine(label('2000001012348', 123_400));
  expect(shownLines()).toEqual([
    'Queso | 2 × $ 1.234,00 | $ 2.468,00',
    'Queso | 1 × $ 9.999,00 | $ 9.999,00',
    'Yerba | 3 × $ 2.500,50 | $ 7.501,50',
    'ALMACEN | 1 × $ 1.500,00 | $ 1.500,00',
    'ALMACEN | 1 × $ 1.500,00 | $ 1.500,00',
  ]);
  expect(element('.outage-cart-item.selected').dataset.outageItem).toContain('2000001012348');
});

// A point groups thousands and a comma starts the cents. Read as a price, the barcode would be
// 779,000,000,001,100 cents, far above the highest price of 99,999,999,999.
test.each([
  ['1.500', 'ALMACEN | 1 × $ 1.500,00 | $ 1.500,00'],
  ['12,5', 'ALMACEN | 1 × $ 12,50 | $ 12,50'],
  ['0', undefined],
  ['abc', undefined],
  // The shop doesn't have it, and the cashier goes straight to the key.
  ['7790000000011', undefined],
  ['', undefined],
])('the typed price "%s" is sold as %s', (typed, line) => {
  const field = element<HTMLInputElement>('#outageBarcodeInput');
  field.value = typed;
  element('#openOutageManualItem').click();
  expect([shownLines()[0], field.value]).toEqual([line, line ? '' : typed]);
  if (!line) expect([message(), document.activeElement]).toEqual([expect.stringContaining('价格'), field]);
});

/**
 * The threshold counts in currency units while prices are in cents: in a later test, 250,050 cents
 * don't reach a threshold of 3000.
 */
const tenth: PromotionRule = {
  id: '10',
  revision: 1,
  editable: true,
  type: 'order_total',
  name: '满百减一成',
  starts_on: null,
  ends_on: null,
  weekdays: [],
  amount_threshold: 100,
  discount_percent: 12.5,
};

test('an offer on the purchase lowers what is due to the cent, and the lines add up to it', () => {
  addCartLine({ ...yerba, promotion_rules: [tenth] }, 3);
  addCartLine({ ...yerba, barcode: '41', unit_price_cents: 33_333, promotion_rules: [tenth] }, 7);
  addCartLine(bread);
  // 3 × 250,050 and 7 × 33,333 make 983,481 cents. Of that 12.5 percent is 122,935.125, rounded to
  // 122,935. The bread has no offer and adds its full 150,000, so 1,010,546 is due.
  const offered = Fraction.of(250_050).times(3).plus(Fraction.of(33_333).times(7));
  const discount = offered.times('12.5').over(100).roundHalfUp();
  const due = offered.plus(150_000).minus(discount).roundDown();
  // Keeping only the digits turns $ 1.500,00 into 150000. It drops a minus sign too, so the sign
  // of the discount is checked separately.
  const cents = (shown: string): bigint => BigInt(shown.replace(/\D/g, ''));
  const totals = [...document.querySelectorAll('.outage-line-total')].map((total) => cents(total.textContent ?? ''));
  expect([cents(text('#outageTotalAmount')), totals.reduce((sum, total) => sum + total, 0n)]).toEqual([due, due]);
  expect(text('#outageTotalDiscount')).toMatch(/^-\$ /);
  expect([cents(text('#outageTotalDiscount')), text('#outageTotalQuantity')]).toEqual([discount, '11']);
});

test('an offer that can’t be reckoned is left out and told once; the customer can pay', () => {
  const { amount_threshold: _, ...faulty } = tenth;
  // Which ids were told is remembered as long as the page lives, so another test that expects this
  // message needs an id of its own.
  addCartLine({ ...yerba, promotion_rules: [{ ...faulty, id: 'faulty' }] });
  expect([shownLines().length, message()]).toEqual([1, expect.stringContaining('“满百减一成”')]);
  // The faulty offer is still in the cart and is met again in this drawing, but its id has been
  // told, so the message stays empty.
  addCartLine(bread);
  expect(message()).toBe('');
});

test('a price that changed since the last piece counts for all of them, and the cashier is told', () => {
  addCartLine(yerba, 2);
  addCartLine({ ...yerba, unit_price_cents: 300_000 });
  // Both amounts are for the 2 pieces that were there before: 2 × 2.500,50 and 2 × 3.000,00. The
  // third piece shows only in the line.
  expect(message().replace(/\s/g, ' ')).toBe('Yerba 报价已更新：原有 2 件 $ 5.001,00，现为 $ 6.000,00。');
  expect(shownLines()).toEqual(['Yerba | 3 × $ 3.000,00 | $ 9.000,00']);
});

test('while the customer pays, nothing comes in and nothing goes', async () => {
  addCartLine(yerba);
  element<HTMLDialogElement>('#outagePaymentDialog').showModal();
  // The mocked question would answer yes, so the last false comes from the lock.
  // deleteSelectedLine doesn't look at the payment itself; recordCartDeletion refuses for it.
  expect([addCartLine(bread), await changeSelectedQuantity(1), await deleteSelectedLine(), await clearCart()]).toEqual([
    null,
    false,
    false,
    false,
  ]);
  element<HTMLDialogElement>('#outagePaymentDialog').close();
  expect([shownLines().length, message()]).toEqual([1, expect.stringContaining('没有加入')]);
});

// Text that can't be parsed, or isn't a list, gives an empty order. In a list each line is judged
// alone: 0 pieces, an empty id or a negative price drops it, while '2' and '150' are turned into
// numbers and make 300 cents. Rules that aren't a list become none.
test.each<[string, string, string[]]>([
  ['nothing', '', []],
  ['no JSON', '[{"id":', []],
  ['something else', '{"id":"a"}', []],
  [
    'lines that can’t be sold',
    JSON.stringify([
      { id: 'a', quantity: 0, unit_price_cents: 100 },
      { id: '', quantity: 1, unit_price_cents: 100 },
      { id: 'b', quantity: '2', unit_price_cents: '150', name: 'Pan', promotion_rules: 'none' },
      { id: 'c', quantity: 1, unit_price_cents: -5 },
    ]),
    ['Pan | 2 × $ 1,50 | $ 3,00'],
  ],
])('from a device that has kept %s the till opens all the same', (_, stored, lines) => {
  writeText(cartStorageKey(), stored);
  checkout.activeScopeKey = '';
  followOrder();
  expect(shownLines()).toEqual(lines);
});

test('an order outlives a reload, another account’s order in between, and a second opening of a full device', () => {
  addCartLine(yerba, 2);
  // No frame has passed, so the two pieces still wait to be written. They must be kept before the
  // other account's order takes the page.
  scopeNow.account_key = 'luis';
  expect([addCartLine(bread), shownLines(), message()]).toEqual([null, [], expect.stringContaining('已变化')]);
  addCartLine(bread);
  scopeNow.account_key = 'ana';
  expect([followOrder(), shownLines()]).toEqual([true, ['Yerba | 2 × $ 2.500,50 | $ 5.001,00']]);

  // Writing fails from here on, but the bread still goes into the cart, and followOrder must not
  // replace the order with the older one on the device.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  addCartLine(bread);
  expect([followOrder(), shownLines().length]).toEqual([false, 2]);
  // Clearing mocks before a test doesn't bring back the real setItem, so it is restored here.
  full.mockRestore();
});

test('an order is kept again on a device that was cleared, and at once when the page leaves the screen', () => {
  addCartLine(yerba);
  keepOrder();
  // Storage that is empty counts as cleared, not as sold: the next change forgets the known text,
  // so that the whole order may be written again and not just the bread.
  localStorage.clear();
  addCartLine(bread);
  document.dispatchEvent(new Event('visibilitychange'));
  expect(kept()).toMatchObject([{ name: 'Yerba' }, { name: 'ALMACEN' }]);
});

test('the order stays as it was rung up when the owner changes the cashier’s rights, also after a reload', () => {
  addCartLine(yerba, 2);
  const number = currentReceiptNumber();
  scopeNow.permission_version = 'rights-2';
  expect([followOrder(), addCartLine(yerba)?.quantity]).toEqual([false, 3]);
  keepOrder();
  Object.assign(scopeNow, { permission_version: 'rights-3' });
  // Stands in for a reload: with the cart and both keys emptied, the lines can come only from the
  // device.
  Object.assign(checkout, { activeScopeKey: '', activeCartKey: '' });
  checkout.cart.clear();
  followOrder();
  expect([shownLines(), currentReceiptNumber()]).toEqual([['Yerba | 3 × $ 2.500,50 | $ 7.501,50'], number]);
});

// In the first case nothing is kept for the present rights, so the highest receipt number decides,
// and rights-1 comes after rights-0. In the second an empty list is kept for the present rights;
// that is an answer too, and the older order stays where it is.
test.each<[string, Record<string, string[]>, string[]]>([
  ['the latest order', { 'rights-0': ['Pan'], 'rights-1': ['Leche'] }, ['Leche']],
  ['none when the last one was sold', { 'rights-0': ['Pan'], 'rights-2': [] }, []],
])('an older release kept an order for each set of rights: the till takes over %s', (_, orders, taken) => {
  Object.assign(scopeNow, { account_key: 'eva', permission_version: 'rights-2' });
  for (const [rights, names] of Object.entries(orders)) {
    const key = `varnoCheckoutCart:v1:eva:shop-1:device-1:${rights}`;
    writeText(key, JSON.stringify(names.map((name) => ({ id: name, name, quantity: 1, unit_price_cents: 100 }))));
    if (names.length > 0) writeText(`${key}:receipt-number`, `TD-2026-${rights}`);
  }
  followOrder();
  expect(kept().map(({ name }) => name)).toEqual(taken);
  if (taken.length > 0) expect(currentReceiptNumber()).toBe('TD-2026-rights-1');
});

test('the first account that may sell takes over what an older release kept for all', () => {
  const legacy = 'lumatraOutageCartV1';
  writeText(legacy, JSON.stringify([{ id: 'x', name: 'Pan', quantity: 1, unit_price_cents: 100 }]));
  // Without a valid lease the account gets nothing, and the old order has to stay for one that may
  // sell.
  Object.assign(scopeNow, { account_key: 'guest', lease_valid: false });
  followOrder();
  expect([shownLines().length, localStorage.getItem(legacy) !== null]).toEqual([0, true]);
  localStorage.removeItem(cartStorageKey());
  Object.assign(scopeNow, { account_key: 'luis', lease_valid: true });
  followOrder();
  expect([kept(), localStorage.getItem(legacy)]).toEqual([[expect.objectContaining({ name: 'Pan' })], null]);
});

test('what another window has sold is gone here too, and its payment dialog closes', () => {
  addCartLine(yerba);
  const payment = element<HTMLDialogElement>('#outagePaymentDialog');
  payment.showModal();
  keepOrder();
  // An empty list means that the order is gone. No text at all would count as a cleared device,
  // and the order here would stay.
  writeText(cartStorageKey(), '[]');
  // A browser sends storage events to the other windows, not to the one that wrote, so the test
  // fires it itself.
  window.dispatchEvent(new StorageEvent('storage', { key: cartStorageKey() }));
  expect([shownLines(), payment.open, message()]).toEqual([[], false, expect.stringContaining('另一个窗口')]);
  expect(element<HTMLButtonElement>('#openOutagePayment').disabled).toBe(true);
});

test('a window that only follows another writes nothing', () => {
  for (const record of [yerba, label('2000001012348', 123_400)]) addCartLine(record);
  keepOrder();
  const theirs = localStorage.getItem(cartStorageKey());
  Object.assign(checkout, { activeScopeKey: '', activeCartKey: '' });
  followOrder();
  keepOrder();
  // Compared as text because the order of the fields counts: a different text would look to the
  // other window like a change of the order.
  expect(localStorage.getItem(cartStorageKey())).toBe(theirs);
});

test('an article that another window’s change has kept out is told', async () => {
  addCartLine(yerba);
  keepOrder();
  const theirs = JSON.stringify([{ id: 'x', name: 'Pan', quantity: 1, unit_price_cents: 100 }]);
  addCartLine(bread);
  // The bread still waits for its frame when this text arrives, so saving it now would write over
  // the other window's order.
  writeText(cartStorageKey(), theirs);
  addCartLine({ ...yerba, barcode: '41', name: 'Leche' });
  // The message is set in a microtask, after the adding has cleared the line, so it can't be read
  // straight away.
  await vi.waitFor(() => expect(message()).toContain('没有记下'));
  expect(shownLines()).toHaveLength(2);
});

test('the last piece, a line and an order leave only after the shop’s record of it is kept', async () => {
  addCartLine(yerba);
  addCartLine(bread, 2);
  addCartLine({ ...yerba, barcode: '41', name: 'Pan' });
  const number = currentReceiptNumber();
  expect(await changeSelectedQuantity(-1)).toBe(true);
  // A deletion leaves nothing selected, so the top row is chosen by hand. It is the bread with 2
  // pieces; one goes, one stays, and no event is recorded.
  element('.outage-cart-item').click();
  expect(await changeSelectedQuantity(-1)).toBe(true);
  expect([currentReceiptNumber(), shownLines().length]).toEqual([number, 2]);
  addCartLine({ ...yerba, barcode: '42' });
  expect(await clearCart()).toBe(true);
  const events = enqueue.mock.calls.map(([, { kind, items, total_cents }]) => [kind, items.length, total_cents]);
  // The order event holds two lines at 250,050 and one bread at 150,000, which makes 650,100.
  expect(events).toEqual([
    ['item', 1, 250_050],
    ['order', 3, 650_100],
  ]);
  expect(new Set(enqueue.mock.calls.map(([, { receipt_number }]) => receipt_number))).toEqual(new Set([number]));
  keepOrder();
  expect([shownLines(), kept(), currentReceiptNumber() === number]).toEqual([[], [], false]);
});

test.each<[string, () => void, string]>([
  ['nobody is signed in', () => Object.assign(checkout, { cashierEntry: undefined }), '没有删除：收银登录已失效'],
  [
    'the record can’t be kept',
    () => enqueue.mockRejectedValue(new Error('删除记录保存失败')),
    '没有删除：删除记录保存失败',
  ],
  [
    'somebody else signs in meanwhile',
    () =>
      enqueue.mockImplementation(async () => {
        // The cashier changes while the record is being stored, so the check after the await finds
        // another entry_id.
        checkout.cashierEntry = { ...signedIn, entry_id: 'entry-2' };
        return 'key';
      }),
    '',
  ],
])('when %s, the line stays', async (_, happens, told) => {
  addCartLine(yerba);
  happens();
  expect([await deleteSelectedLine(), shownLines().length]).toEqual([false, 1]);
  expect(message()).toContain(told);
  // Only the last case has a stored record to take back. The other two fail before there is a key.
  expect(discard).toHaveBeenCalledTimes(told ? 0 : 1);
  // and the till goes on
  expect(addCartLine(yerba)?.quantity).toBe(2);
});

test('names from the catalogue are text', () => {
  addCartLine({ ...yerba, name: '<img src=x onerror=alert(1)>' });
  expect(element('.outage-line-name').textContent).toBe('<img src=x onerror=alert(1)>');
});

test('an amount that is too long for its column is written smaller, and whole, also when the window changes', async () => {
  const list = element('#outageCartList');
  const column = document.createElement('style');
  column.textContent = `
    .outage-cart-item { display: block; width: 100%; padding: 0; border: 0 }
    .outage-line-total { display: block; width: 30%; white-space: nowrap; font-size: 22px }`;
  document.head.append(column);
  addCartLine({ ...yerba, unit_price_cents: 99_999_999_999 });
  addCartLine(bread);
  const widths = (): number[] =>
    [...document.querySelectorAll('.outage-line-total')].map(({ firstChild }) => {
      // The element is as wide as its column whatever stands in it; the range measures the text
      // itself.
      const text = document.createRange();
      if (firstChild) text.selectNode(firstChild);
      return text.getBoundingClientRect().width;
    });
  for (const width of [300, 400]) {
    list.style.width = `${width}px`;
    await vi.waitFor(() => {
      // At a width of 300 the text must measure more than 81 and at most 90 pixels: it fits, but
      // is no smaller than it needs to be.
      expect(Math.max(...widths())).toBeLessThanOrEqual(0.3 * width);
      expect(Math.max(...widths())).toBeGreaterThan(0.27 * width);
    });
    addCartLine({ ...yerba, barcode: String(width), unit_price_cents: 88_888_888_888 });
    expect(Math.max(...widths())).toBeLessThanOrEqual(0.3 * width);
  }
  column.remove();
  list.style.width = '';
});

test('a new line leaves the others as they are, except for those that it makes cheaper', () => {
  // One Yerba at 2.500,50 stays below 3000; the Pan brings the two to 5.001,00, and both lines get
  // the offer.
  const together: PromotionRule = { ...tenth, id: 'both', amount_threshold: 3000 };
  addCartLine(bread);
  addCartLine({ ...yerba, promotion_rules: [together] });
  const [first, second] = document.querySelectorAll<HTMLElement>('.outage-cart-item');
  const texts = [first?.firstElementChild, second?.firstElementChild];
  second?.focus();
  addCartLine({ ...yerba, barcode: '41', name: 'Pan', promotion_rules: [together] });
  const rows = [...document.querySelectorAll<HTMLElement>('.outage-cart-item')];
  expect(rows.slice(1)).toEqual([first, second]);
  expect(rows.map((row) => row.querySelector('.applied') !== null)).toEqual([true, true, false]);
  // The Yerba's text is written again because its price fell, while the bread keeps the very same
  // element.
  expect([first?.firstElementChild === texts[0], second?.firstElementChild === texts[1]]).toEqual([false, true]);
  expect(rows.map((row) => [row.ariaPressed, row.tabIndex, row === document.activeElement])).toEqual([
    ['true', 0, true],
    ['false', -1, false],
    ['false', -1, false],
  ]);
});

test.each([
  ['down, to the line below', [4, 3, 2, 1], 2, 1, 1],
  ['up, to the line above', [4, 3, 2, 1], 2, -1, 3],
  ['down from the end, to the last one left', [4, 3, 2, 1], 1, 1, 2],
  ['down from the top, to the newest one left', [4, 3, 2, 1], 4, 1, 3],
] as const)('from where a line was deleted the arrows lead %s', async (_, newestFirst, deleted, step, expected) => {
  for (const number of newestFirst.toReversed()) addCartLine({ ...yerba, barcode: String(number) });
  const selected = (): string | undefined => checkout.cart.get(checkout.selectedId)?.barcode;
  // The newest line is selected at first, so the steps lead down to the one to delete. Afterwards
  // none is selected, and selectNeighbour goes by the remembered neighbours: for 2 these are 1
  // below and 3 above, and for 1 there is none below, so 2 is taken.
  while (selected() !== String(deleted)) selectNeighbour(1);
  await deleteSelectedLine();
  selectNeighbour(step);
  expect(selected()).toBe(String(expected));
});

test('a long order stays in its order, whatever is added again or goes', async () => {
  const article = (number: number): CartRecord => ({ ...yerba, barcode: String(number), name: `Pan ${number}` });
  const names = (): string[] => shownLines().map((line) => line.split(' | ')[0] ?? '');
  const expected: string[] = [];
  for (let number = 1; number <= 60; number += 1) {
    addCartLine(article(number));
    expected.unshift(`Pan ${number}`);
  }
  expect(names()).toEqual(expected);
  for (const number of [3, 59, 20]) addCartLine(article(number));
  const moved = ['Pan 20', 'Pan 59', 'Pan 3'];
  expect(names()).toEqual([...moved, ...expected.filter((name) => !moved.includes(name))]);
  for (let left = 60; left > 0; left -= 1) {
    expect(names()).toHaveLength(left);
    await deleteSelectedLine();
    // A deletion clears the selection, so the top row is clicked for the next round. After the
    // last line only the note of the empty order is left to click.
    element('.outage-cart-item, .outage-empty').click();
  }
  expect(text('#outageCartList')).toBe('尚未添加商品');
});
