/*
 * Drives the real till page in a browser, from a code, a name or a scan to the lines in the cart.
 * The shop's interface is replaced by a promise that never settles, so what is found comes from
 * the products put into memory or kept on the device. The page and its listeners are set up once
 * and shared; before each test the dialogs are closed, the order is followed anew and the shelf is
 * put back.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { followOrder } from '../cart/present-order';
import { startCart } from '../cart/start';
import { persistCatalog } from '../catalogue/kept';
import { checkout } from '../state';
import { openTillPage } from '../till-under-test';
import { acceptBarcode, lookupBarcode } from './barcode';
import { searchProductsByText } from './search';
import { startLookup } from './start';

/**
 * Serves as both confirm and alert, and answers yes at once unless a test gives it another answer.
 */
const alert = vi.fn(async () => true);
const field = (): HTMLInputElement => element('#outageBarcodeInput');
const isOpen = (id: string): boolean => element<HTMLDialogElement>(`#${id}`).open;
/**
 * Any white space becomes a plain space, so expected texts need not know which kind the page uses.
 */
const message = (): string => (element('#outageCheckoutMessage').textContent ?? '').replace(/\s/g, ' ');
/**
 * One text for each line in the order of the cart, such as "2 Pan", so a changed sequence fails a
 * test too.
 */
const order = (): string[] => [...checkout.cart.values()].map(({ name, quantity }) => `${quantity} ${name}`);

/**
 * The price is in pesos while cart lines count cents: the 100 given here is expected as 10_000.
 */
const product = (barcode: string, name: string, retail_price = 100): CheckoutCatalogProduct => ({
  barcode,
  name,
  specification: '1',
  unit: 'kg',
  retail_price,
  promotion_rules: [],
  source_updated_at: '2026-05-07T12:00:00Z',
  checkout_details_complete: true,
});
/**
 * Queso is sold by scale labels that begin with 2001234, while Fiambre is kept under a code that
 * reads like a whole label. Pan stands before Papa so that the list of short codes has something
 * to sort.
 */
const shelf = [
  product('7790000000011', 'Yerba'),
  product('12345', 'Galletas'),
  product('2001234', 'Queso', 9000),
  product('2007777012504', 'Fiambre', 800),
  product('10', 'Pan'),
  product('2', 'Papa'),
  product('7790000000028', 'Sin precio', 0),
];

beforeAll(() => {
  // The shop doesn't answer: nothing here waits for it.
  openTillPage({ api: () => new Promise(() => {}) });
  // Questions and alerts go through this object, so no real dialog opens for them and a test can
  // count the calls.
  window.LumatraDialog = { confirm: alert, alert, close: () => {} };
  startCart();
  startLookup();
});
beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('dialog[open]')) dialog.close();
  element<HTMLDialogElement>('#outageCheckoutDialog').showModal();
  checkout.activeScopeKey = '';
  followOrder();
  checkout.products = new Map(shelf.map((one) => [one.barcode, one]));
});

// The Queso label has 01250 between the product's 2001234 and the last digit, and the line costs
// 1250 pesos, 125_000 cents, instead of the 9000 on the shelf. With a zero before it, the label is
// still kept without that zero. Fiambre costs its 800 pesos and keeps no label.
test.each<[string, string, string, number, string]>([
  ['a code', '7790000000011', 'Yerba', 10_000, ''],
  ['a code with zeros before it', '0000012345', 'Galletas', 10_000, ''],
  ['a code with signs in it', '779-0000 000011', 'Yerba', 10_000, ''],
  ['a scale’s label', '2001234012508', 'Queso', 125_000, '2001234012508'],
  ['a label read with a zero before it', '02001234012508', 'Queso', 125_000, '2001234012508'],
  ['a product kept under a whole label’s code', '2007777012504', 'Fiambre', 80_000, ''],
])('%s brings its product at its price', async (_, code, name, unit_price_cents, scale_barcode) => {
  expect(await lookupBarcode(code)).toMatchObject({ name, unit_price_cents, scale_barcode, quantity: 1 });
});

// Two refusals at different steps: Sin precio is found but can't be made into a cart line, while
// sixteen digits are turned away before the catalogue is asked.
test.each<[string, string, string]>([
  ['without a price', '7790000000028', '还没有零售价'],
  ['with sixteen digits', '1234567890123456', '1 到 15 位数字'],
])('a code %s adds nothing and says why', async (_, code, told) => {
  expect([await lookupBarcode(code), message(), order()]).toEqual([null, expect.stringContaining(told), []]);
});

test('a code that the shop doesn’t have is told once, however often it is scanned; the camera tells it itself', async () => {
  // The alert stays open for a frame, so the three lookups overlap. Clearing the mocks forgets
  // calls but keeps this answer for the tests that follow.
  alert.mockImplementation(() => nextFrame().then(() => true));
  expect(await Promise.all([lookupBarcode('999'), lookupBarcode('999'), lookupBarcode('998')])).toEqual([
    null,
    null,
    null,
  ]);
  // Even 998, a different code, joins the alert that is already under way.
  expect(alert).toHaveBeenCalledTimes(1);
  expect(await acceptBarcode('999', { source: 'camera' })).toBeNull();
  // Pan is on the shelf, so only the caller's refusal can keep it out of the order.
  expect(await acceptBarcode('10', { source: 'camera', isCurrent: () => false })).toBeNull();
  expect([alert.mock.calls.length, order()]).toEqual([1, []]);
});

test('one field takes codes, names, and amounts with a category’s key', async () => {
  window.VarnoCategoryShortcuts = {
    parse: () => null,
    refreshCheckout: async () => {},
    parseCheckout: (text) => {
      if (text === '1+2+3A') throw new Error('请输入金额+快捷键');
      return text === '3+150A'
        ? { name: 'Verdura', category_id: 4, quantity: 3, unit_price_cents: 15_000, source: 'category' }
        : null;
    },
  };
  await userEvent.fill(field(), '10');
  await userEvent.keyboard('{Enter}');
  // The key itself is the end of the entry.
  await userEvent.type(field(), '3+150A');
  expect([order(), field().value]).toEqual([['1 Pan', '3 Verdura'], '']);
  // Filling alone shows the error, without Enter. The order keeps its two lines.
  await userEvent.fill(field(), '1+2+3A');
  expect([message(), order().length]).toEqual(['请输入金额+快捷键', 2]);
  delete window.VarnoCategoryShortcuts;
  // What wasn't found gives way to the next code.
  await userEvent.fill(field(), 'jabón');
  // The name finds nothing and is left selected, so typing 10 replaces it. Pan then rises to 2 and
  // moves behind Verdura.
  await userEvent.keyboard('{Enter}10{Enter}');
  expect(order()).toEqual(['3 Verdura', '2 Pan']);
});

test.each([
  ['the next customer’s code', '77', ['1 Verdura'], '77'],
  // Nobody need press Enter.
  ['the same once more', '150A', ['1 Verdura', '1 Verdura'], ''],
  ['another', '99A', ['1 Verdura', '1 Pan'], ''],
])(
  'a price and a key typed before the till knows its keys are taken as soon as it does, and then %s',
  async (_, next, taken, left) => {
    const names: Record<string, string> = { '150A': 'Verdura', '99A': 'Pan' };
    let give = (): void => {};
    let isRead = false;
    // The test decides when the keys are known: nothing is parsed until give is called.
    const read = new Promise<void>((resolve) => {
      give = resolve;
    });
    checkout.categoryKeysTask = read.then(() => {
      isRead = true;
    });
    window.VarnoCategoryShortcuts = {
      parse: () => null,
      refreshCheckout: async () => {},
      parseCheckout: (text) =>
        isRead && text.endsWith('A')
          ? { name: names[text] ?? '', category_id: 4, quantity: 1, unit_price_cents: 15_000, source: 'category' }
          : null,
    };
    await userEvent.fill(field(), '150A');
    // Enter empties the field while the entry waits, so what is typed next starts clean.
    await userEvent.keyboard(`{Enter}${next}`);
    expect([order(), field().value]).toEqual([[], next]);
    give();
    // Taking the entries runs over several promise steps after give, hence the repeated look. The
    // same amount and key typed twice make two lines, not one with quantity 2.
    await vi.waitFor(() => expect([order(), field().value]).toEqual([taken, left]));
    checkout.categoryKeysTask = null;
    delete window.VarnoCategoryShortcuts;
  },
);

test.each([
  ['77912345', []],
  // Enter was pressed out of habit.
  ['1500', ['1 ALMACEN']],
])(
  'whoever goes from "%s", which the shop does not have, straight to the key for a price sells %j',
  async (typed, sold) => {
    field().value = typed;
    // A code that isn't found stays in the field, so the key for a price meets it there. 1500 is
    // then sold as an ALMACEN line, while 77912345 adds nothing.
    await lookupBarcode(typed);
    element('#openOutageManualItem').click();
    expect(order()).toEqual(sold);
  },
);

test('a scanner reaches the order wherever the cursor stands, but not through an open question', async () => {
  // False means that a listener took the scan by preventing its default.
  const scan = (target: EventTarget): boolean =>
    target.dispatchEvent(new CustomEvent('varno:scan', { bubbles: true, cancelable: true, detail: '7790000000011' }));
  element('#openOutageSettings').focus();
  // With products in memory this way runs without waiting, so the line is there as soon as the
  // event returns.
  expect([scan(element('#openOutageSettings')), order()]).toEqual([false, ['1 Yerba']]);
  // Its first digits went to a dialog that was just closing.
  field().value = '11';
  // The scan's own detail is looked up and the 11 in the field is ignored. This way passes through
  // promises first, hence the poll below.
  expect(scan(field())).toBe(false);
  await expect.poll(order).toEqual(['2 Yerba']);
  element<HTMLDialogElement>('#outageExitConfirmDialog').showModal();
  const notice = vi.fn();
  provide({ notice });
  // The scan is still taken, so nothing else acts on it, but it ends in a notice instead of a cart
  // line.
  expect([scan(document.body), order()]).toEqual([false, ['2 Yerba']]);
  expect(notice).toHaveBeenCalledWith(expect.stringContaining('7790000000011 没有加入订单'), true);
});

test('a code scanned into the note of a shift stays there, and closes no shift', () => {
  // Without bubbles the event never reaches the document's listener that sells. The settings
  // dialog listens in the capture phase, so it still sees it and prevents the default.
  const scan = new CustomEvent('varno:scan', { cancelable: true, detail: '7790000000011' });
  expect([element('#outageShiftCloseForm [name="notes"]').dispatchEvent(scan), order()]).toEqual([false, []]);
});

test('a code typed after a press of “加 1” is the next article, and raises nothing', async () => {
  await lookupBarcode('10');
  await userEvent.click(element('#outageIncreaseItem'));
  // Left over in the field: the first typed digit moves the cursor there and selects this, so the
  // code becomes 12345 and not 15012345. Were the cursor still on the button, Enter would raise
  // Pan to 3.
  field().value = '150';
  await userEvent.keyboard('12345{Enter}');
  expect(order()).toEqual(['2 Pan', '1 Galletas']);
});

test('a name leads to a list that the arrows walk through; only what is in sight is drawn', async () => {
  element('#outageProductSearchResults').style.cssText = 'height: 400px; overflow: auto';
  const many = Array.from({ length: 5000 }, (_, place) => product(`9${place}`, `Leche ${place}`));
  checkout.products = new Map(many.map((one) => [one.barcode, one]));
  await userEvent.fill(field(), 'leche');
  await userEvent.keyboard('{Enter}');
  expect(element('#outageProductSearchStatus').textContent).toContain('5.000');
  // At 400 pixels and 80 a card, five fit, and at the top of the list eight are drawn.
  expect(document.querySelectorAll('.outage-search-card').length).toBeLessThan(12);
  // From the first card the keys lead to places 5, 10, 11, 10 and 11, and Enter presses the card
  // that has the focus.
  await userEvent.keyboard('{PageDown}{PageDown}{ArrowDown}{ArrowUp}{ArrowDown}{Enter}');
  expect([order(), isOpen('outageProductSearchDialog'), checkout.searchResults]).toEqual([['1 Leche 11'], false, []]);
});

test('products that arrive when the customer is already paying open no list over the payment', async () => {
  await persistCatalog({ store_id: 'store-1', product_count: 1, products: shelf.slice(0, 1) });
  checkout.products = new Map();
  // Not awaited yet: the payment has to open while the search is still waiting for the kept
  // catalogue.
  const searching = searchProductsByText('yerba');
  element<HTMLDialogElement>('#outagePaymentDialog').showModal();
  // The one product did arrive in memory; only the list was held back.
  expect([await searching, checkout.products.size, isOpen('outageProductSearchDialog')]).toEqual([[], 1, false]);
  checkout.catalog = null;
});

test('short codes stand in the order of their numbers', async () => {
  element('#openOutageProductCodes').click();
  const tiles = [...document.querySelectorAll<HTMLElement>('.outage-code-tile')];
  // Sorted as text, 10 and 12345 would come before 2. The seven digits of Queso are no longer a
  // short code.
  expect(tiles.map((tile) => tile.querySelector('b')?.textContent)).toEqual(['2', '10', '12345']);
  tiles[1]?.click();
  expect([order(), isOpen('outageProductCodeDialog')]).toEqual([['1 Pan'], false]);
});
