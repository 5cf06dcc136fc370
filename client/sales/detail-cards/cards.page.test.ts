/*
 * Runs the cards of the sales details in a page, from `startDetailCards` to what is seen and
 * pressed. The page's markup is built anew for each test, and `control` plays the rest of the
 * details: it answers reads, opens receipts and records what it was asked. `guard` is the thread
 * through the asynchronous tests: it names the shop and the way to it, and a reply that arrives
 * after it has changed must not be taken as it is. Tests press real buttons and wait for the page
 * to change, instead of looking inside the cards.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { PosProduct } from '../../../contract/editor';
import type { SalesDetailLine, SalesDetails, SalesDocuments } from '../../../contract/sales';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import { keepDetailExtras, normalizeDetailExtras } from '../detail-fields/kept';
import type { SalesDetailsControl } from '../published';
import { salesState } from '../state';
import { startDetailCards } from './start';

const line = (record_id: string, values: Partial<SalesDetailLine> = {}): SalesDetailLine =>
  ({
    record_id,
    line_id: record_id,
    receipt_no: `98-${record_id}`,
    register: '1',
    barcode: `779${record_id}`,
    full_product_name: `Producto ${record_id}`,
    specification: '500',
    unit: 'ml',
    entry_source: 'scan',
    quantity: 2,
    amount: 300,
    promotion_snapshot: null,
    ...values,
  }) as SalesDetailLine;
/**
 * `line_count` follows the lines given, so a test can't state a total that doesn't match.
 */
const details = (...items: SalesDetailLine[]): SalesDetails =>
  ({ items, totals: { line_count: items.length } }) as SalesDetails;

/**
 * Changed by tests while a read is under way; `control` and the cache key read it through
 * functions, so they see the new value at once.
 */
let guard = 'shop 1';
/**
 * Every barcode asked for is answered with a product named "Hoy", which is how tests tell today's
 * name from the recorded "Producto …". `capture` returns the place in the list that `restore`
 * should later be handed.
 */
const control = {
  guard: () => guard,
  scope: () => guard,
  readProducts: vi.fn(async (barcodes: string[]) => ({
    items: barcodes.map((barcode) => ({ barcode, name: 'Hoy', specification: 1, unit: 'KG', stock: 7 }) as PosProduct),
  })),
  readPeople: vi.fn(async () => ({}) as SalesDocuments),
  capture: vi.fn(() => ({ page: 2 })),
  openReceipt: vi.fn(async (_line: SalesDetailLine) => {}),
  restore: vi.fn(),
  query: vi.fn(),
  error: vi.fn(),
  preset: vi.fn(),
  dateChanged: vi.fn(),
};
/**
 * What the page itself does on the back button. It must stay silent while the cards answer the
 * press.
 */
const pageBack = vi.fn();

/**
 * Fails with a clear message if `startDetailCards` has not published the cards.
 */
const cards = () => {
  if (!window.VarnoSalesDetailCards) throw new Error('The details have no cards.');
  return window.VarnoSalesDetailCards;
};
/**
 * Product names in the order of the page, used for both wording and order.
 */
const names = (): string[] =>
  [...document.querySelectorAll('.detail-product-name')].map(({ textContent }) => textContent);
/**
 * Makes exactly the given fields visible and hides the others; without arguments none is left.
 */
const show = (...keys: string[]): void =>
  keepDetailExtras(
    normalizeDetailExtras({
      fields: [...normalizeDetailExtras().fields.map((field) => ({ ...field, visible: keys.includes(field.key) }))],
    }),
  );

// Calls, storage, state and page all start afresh, since the cards keep what they learn beyond one
// render.
beforeEach(() => {
  vi.clearAllMocks();
  localStorage.clear();
  // A new key for each test, also given out as the cache key below, so products learned in one
  // test aren't found under the key of the next.
  guard = `shop ${crypto.randomUUID()}`;
  // A copy, so that tests which change the state leave `salesState` as it was.
  Object.assign(state, structuredClone(salesState));
  provide({ posProductMetadataCacheKey: () => guard });
  window.VarnoSalesDetailsControl = control as unknown as SalesDetailsControl;
  document.body.innerHTML = `<section id="salesDetails">
    <div id="salesSelectedDocument"><button id="backToSalesDocuments">← 返回销售单据</button></div>
    <input id="salesDetailsProductSearch">
    <div id="salesDetailsQuickRanges">${['yesterday', 'custom'].map((key) => `<button data-sales-details-quick="${key}"></button>`)}</div>
    <div id="salesDetailsPeopleRow"><select id="salesDetailsRegister"></select><select id="salesDetailsOperator"></select></div>
    <div id="salesDetailsStats"></div><div><table id="salesDetailsTable"></table></div></section>`;
  // The cards start once the markup is there, and before the page's own listener is added to the
  // back button.
  startDetailCards();
  element('#backToSalesDocuments').addEventListener('click', pageBack);
  // Hides all extra fields, so that cards hold only their fixed parts unless a test asks for more.
  show();
});

// Each row changes one thing about the line. With quantity 0 there is no price for one piece, so a
// dash stands there; a specification that already holds its unit doesn't get it twice.
describe('a card', () => {
  test.each([
    ['what one of them cost', {}, '2 × $ 150,00'],
    ['nothing of a price that isn’t known', { quantity: 0 }, '0 × —'],
    ['a unit once', { specification: '1 KG', unit: 'kg' }, '规格：1 KG'],
    ['the number with its unit', {}, '规格：500ml'],
    ['that goods were typed by hand', { entry_source: 'manual' }, '手动输入'],
    ['names as text', { full_product_name: '<i>Pan</i>' }, '<i>Pan</i>'],
  ] as const)('says %s', (_, values, text) => {
    cards().render(details(line('1', values)));
    // Amounts are written with a no-break space, which is made a plain one to compare.
    expect(element('#salesDetailCards').textContent.replace(/\u00a0/g, ' ')).toContain(text);
  });

  // `receipt_no` and `unit` form one pair of the settings; the partner of `model` is hidden, so
  // `model` takes the whole second row.
  test('shows two ticked fields side by side, and one alone across', () => {
    show('receipt_no', 'unit', 'model');
    cards().render(details(line('1')));
    const places = [...document.querySelectorAll<HTMLElement>('.detail-extras > div')].map(({ style }) => [
      style.gridRow,
      style.gridColumn,
    ]);
    expect(places).toEqual([
      ['1', '1'],
      ['1', '2'],
      ['2', '1 / -1'],
    ]);
  });

  test('learns in its place what its product is like today, each product asked for once', async () => {
    const typed = line('3', { entry_source: 'no_barcode', full_product_name: '', specification: '' });
    cards().render(details(line('1', { full_product_name: '' }), line('2', { barcode: '7791' }), typed));
    const card = element('[data-detail-record="1"]');
    await vi.waitFor(() => expect(names()[0]).toBe('Hoy'));
    expect([card.isConnected, names()[2]]).toEqual([true, '未命名商品']);
    expect(control.readProducts.mock.calls).toEqual([[['7791']]]);
  });
});

// The first reply comes back empty and under a changed `guard`. The name can only come from a
// second read, which the mock answers as usual.
test('today’s products are asked for once more where the way to the shop was found meanwhile', async () => {
  control.readProducts.mockImplementationOnce(async () => {
    guard = 'on the way that was found';
    return { items: [] };
  });
  cards().render(details(line('1', { full_product_name: '' })));
  await vi.waitFor(() => expect(names()).toEqual(['Hoy']));
});

test('a receipt shows what was given behind what earned it, and what the offer saved', () => {
  const offer = { promotion_group_id: 'a', discount_amount: 5 };
  const gift = line('1', { ...offer, is_gift: true, gift_of_line_id: '3' });
  cards().render(details(gift, line('2'), line('3', offer), line('4', { promotion_group_id: 'b' })), true);
  expect(names()).toEqual(['Producto 3', 'Producto 1', 'Producto 2', 'Producto 4']);
  expect(element('.detail-recorded-saving').textContent).toContain('10,00');
});

// Both lines have a discount of 150. Only the one with a recorded offer says so, as a price the
// cashier lowered is no offer.
test.each([
  ['an offer', { type: 'buy_get', description: '买2件送1件' }, ['买2件送1件 · 已省 $ 150,00']],
  ['the cashier’s own price', null, []],
])('a receipt says what an offer saved: %s', (_, promotion_snapshot, texts) => {
  cards().render(details(line('1', { promotion_snapshot, discount_amount: 150 })), true);
  const shown = [...document.querySelectorAll('.detail-offer-saving')].map(({ textContent }) => textContent);
  expect(shown.map((text) => text.replace(/\u00a0/g, ' '))).toEqual(texts);
});

// Opening a receipt from the list remembers the place in the list, so that the first press of the
// back button returns there and not to the documents.
describe('from a line to its receipt', () => {
  const found = details(line('1'), line('2'));
  // Does what the page does when a receipt opens: sets the selected document, then renders as a
  // receipt with nothing loaded yet.
  const select = (receiptNo: string): void => {
    state.selectedSalesDocument = { receiptNo, register: '', operator: '', soldAt: '' };
    cards().render(null, true);
  };
  const back = (): HTMLElement => element('#backToSalesDocuments');

  // Each test begins inside the receipt. Index 1 is the second line, hence receipt 98-2.
  beforeEach(() => {
    control.openReceipt.mockImplementation(async ({ receipt_no }) => select(receipt_no));
    cards().render(found);
    element('[data-detail-receipt="1"]').click();
  });

  // The first press hands `restore` what `capture` gave and keeps the page's own step from
  // running. The way back is then used up, so the second press belongs to the page.
  test('and back to the list as it was', () => {
    expect(control.openReceipt).toHaveBeenCalledWith(expect.objectContaining({ receipt_no: '98-2' }));
    expect(back().textContent).toBe('← 返回销售明细');
    back().click();
    expect([control.restore.mock.calls, pageBack.mock.calls]).toEqual([[[{ page: 2 }]], []]);
    back().click();
    expect(pageBack).toHaveBeenCalledOnce();
  });

  // Opening a receipt by another path drops the remembered place, even for the same number, and so
  // does a change of shop. The press then goes to the page alone.
  test.each([
    ['another receipt was opened from elsewhere', () => select('98-2')],
    [
      'the shop was changed',
      () => {
        guard = 'other';
      },
    ],
  ])('but not back there once %s', (_, change) => {
    change();
    back().click();
    expect([control.restore.mock.calls.length, pageBack.mock.calls.length]).toEqual([0, 1]);
  });
});

// The failed read must not leave the button disabled, or the line couldn't be opened until the
// list is drawn again.
test('a receipt that can’t be opened says why, and can be tried again', async () => {
  control.openReceipt.mockRejectedValueOnce(new Error('no line'));
  cards().render(details(line('1')));
  const key = element<HTMLButtonElement>('[data-detail-receipt]');
  key.click();
  await vi.waitFor(() => expect(control.error).toHaveBeenCalledWith('no line'));
  expect(key.disabled).toBe(false);
});

// A changed range is reported once in each case, but lines are read at once only if there is a
// text to search for and the range is complete. A text of blanks counts as none, and a custom
// range still waits for its times.
test.each([
  ['days, with a text', 'yesterday', 'leche', 1],
  ['days, without one', 'yesterday', ' ', 0],
  ['minutes that are still to be chosen', 'custom', 'leche', 0],
])('%s: a range reads the lines by itself so often', (_, range, text, reads) => {
  const load = vi.fn(async () => {});
  vi.stubGlobal('loadSalesDetails', load);
  element<HTMLInputElement>('#salesDetailsProductSearch').value = text;
  element(`[data-sales-details-quick="${range}"]`).click();
  expect([control.dateChanged.mock.calls.length, load.mock.calls.length]).toEqual([1, reads]);
});

// Two registers, of which only the first may check out, and one cashier known by code 9 and name
// Ana.
describe('people', () => {
  const people = {
    register_roster_verified: true,
    register_options: [
      { code: '1', name: 'Caja 1', checkout_permitted: true, selectable: true, note: '' },
      { code: '2', name: 'Depósito', checkout_permitted: false, selectable: true, note: '' },
    ],
    operators: ['9'],
    operator_labels: { 9: 'Ana' },
    operator_roster_available: true,
  } as unknown as SalesDocuments;
  const select = (name: string): HTMLSelectElement => element<HTMLSelectElement>(`#salesDetails${name}`);
  const optionsOf = (name: string): string[] => [...select(name).options].map(({ text }) => text);

  // Code 5 isn't in the roster but is chosen, so it is kept and marked as past. Register 2 isn't
  // offered, because it isn't permitted to check out.
  test('who left can still be chosen', () => {
    select('Operator').add(new Option('Luis', '5', true, true));
    cards().setPeople(people);
    expect(optionsOf('Operator')).toEqual(['全部收银员', 'Ana', 'Luis（历史）']);
    expect([select('Operator').value, optionsOf('Register')]).toEqual(['5', ['全部收银台', 'Caja 1 · 1']]);
  });

  // The guard changes from "server" to "lan" during the first read, so that reply belongs to the
  // old way and a second read must follow. The register chosen in the meantime has to survive the
  // new options.
  test('are asked for once more where the way to the shop was found meanwhile; who is chosen stays', async () => {
    guard = `${guard}|server||7`;
    cards().enter();
    control.readPeople.mockImplementationOnce(async () => {
      guard = guard.replace('server', 'lan');
      return people;
    });
    // Queued behind the reply above: answers are used up in order, one for each read.
    control.readPeople.mockResolvedValueOnce(people);
    cards().enter();
    select('Register').add(new Option('Caja 1', '1', true, true));
    await vi.waitFor(() => expect(optionsOf('Operator')).toEqual(['全部收银员', 'Ana']));
    expect([select('Operator').disabled, select('Register').value]).toEqual([false, '1']);
  });

  // The cards don't wait for the people. The label changes from the bare code to the name, and the
  // button found earlier is still in the page.
  test('come after the cards, which are named in their place', async () => {
    control.readPeople.mockResolvedValueOnce(people);
    cards().render(details(line('1')));
    const key = element('[data-detail-receipt]');
    await vi.waitFor(() => expect(element('.detail-register-label').textContent).toBe('收银台：Caja 1 · 1'));
    expect(key.isConnected).toBe(true);
  });

  // The first read fails and the second succeeds. `waitFor` repeats the whole function, so each
  // try renders a list, and a later one brings the read that works.
  test('are asked for once more with the next list after the line was cut', async () => {
    control.readPeople.mockRejectedValueOnce(new Error('no line')).mockResolvedValueOnce(people);
    cards().enter();
    await vi.waitFor(() => {
      cards().render(details(line('1')));
      expect(optionsOf('Operator')).toContain('Ana');
    });
  });

  // Setting `value` in code fires no event, so the change is sent by hand. Choosing the register
  // empties the cashier and asks for page 1 once.
  test('a register and a cashier exclude each other', () => {
    cards().setPeople(people);
    select('Operator').value = '9';
    select('Register').value = '1';
    select('Register').dispatchEvent(new Event('change', { bubbles: true }));
    expect([select('Operator').value, control.query.mock.calls]).toEqual(['', [[1]]]);
  });
});
