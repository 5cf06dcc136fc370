/*
 * Runs the rule editor in a real browser page and checks what it shows and what it would send.
 * Tests open the editor through `open`, type into its fields by name and press save. They then
 * read either the last call of the mocked `api` or the text the editor shows. `promotionLists`,
 * the mocks and `window.LumatraDialog` are shared by the tests, so they are filled before each one
 * and the lists are emptied after it. Because saving goes on after the click, a request or an
 * answer is polled for, while refusals at a field can be read at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PromotionRule, PromotionType } from '../../../contract/promotions';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import type { DialogOptions } from '../../ui/services';
import type { PromotionProduct, RuleEditorElement } from '../inner-services';
import { promotionLists } from '../lists';
import { openPromotionRuleEditor } from './editor';

/**
 * Answers each request with an id unless a test queues another answer for one call.
 */
const api = vi.fn(async (_path: string, _options?: ApiOptions): Promise<unknown> => ({ id: '1' }));
const onSaved = vi.fn();
const ask = vi.fn(async (_question?: DialogOptions | string) => true);

/**
 * `changes` is spread last and so overrides the defaults. Revision 4 is the number that comes back
 * as `expected_revision` when a stored rule is saved.
 */
const rule = (changes: Partial<PromotionRule>): PromotionRule => ({
  ...{ id: '1', revision: 4, editable: true, type: 'quantity_discount', name: '果汁' },
  ...{ starts_on: null, ends_on: null, weekdays: [1, 2] },
  ...changes,
});

beforeEach(async () => {
  await page.viewport(1280, 800);
  // Empties the recorded calls but keeps the implementations, so a test that gives `ask` a lasting
  // answer has to set it back itself.
  vi.clearAllMocks();
  window.LumatraDialog = { confirm: ask, alert: ask, close: () => {} };
  // Prices follow the position: a costs 100, b 200 and c 300. The expected amounts below are
  // worked out from these.
  promotionLists.products = ['a', 'b', 'c'].map((barcode, index) => ({
    ...{ barcode, product_name: `商品${barcode}`, internal_code: '', supplier_codes: [] },
    retail_price: 100 * (index + 1),
  }));
  provide({ api: api as never, posProductMetadataCacheKey: () => '7|lan||1', notice: vi.fn() });
});
afterEach(async () => {
  // Closing lets the editor's own close handler remove the element. Queries here search the whole
  // document, so fields left over would be found by the next test.
  document.querySelector('dialog')?.close();
  // It goes away in the next frame.
  await nextFrame();
  promotionLists.products = [];
  promotionLists.rules = [];
});

interface Opened {
  rule?: PromotionRule;
  product?: PromotionProduct;
}
const open = (type: PromotionType, { rule, product }: Opened = {}): RuleEditorElement =>
  openPromotionRuleEditor({
    ...{ host: document.body, returnHost: document.body, type, rule, product, onSaved },
    scope: { resource_id: '7', database_fingerprint: 'f' },
  });

/**
 * Finds the fields in document order, so with several products the index is the place of the
 * product.
 */
const fields = (name: string): HTMLInputElement[] => [
  ...document.querySelectorAll<HTMLInputElement>(`[name="${name}"]`),
];
/**
 * `place` is the position among fields of the same name: 0 is the first product, 1 the second. A
 * name without a field at that place is passed over without an error.
 */
async function fill(values: Record<string, string>, place = 0): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    const field = fields(name)[place];
    if (field) await userEvent.fill(field, value);
  }
}
async function pick(...barcodes: string[]): Promise<void> {
  for (const barcode of barcodes) await userEvent.fill(element('.preview-picker-bar input'), barcode);
}
/**
 * Clicks only the days whose state differs, so that calling it without arguments clears them all.
 */
function chooseDays(...chosen: string[]): void {
  for (const day of fields('weekdays')) if (day.checked !== chosen.includes(day.value)) day.click();
}
/**
 * The submit handler runs within the click, up to and including the check of the fields. Only the
 * request itself comes later.
 */
const save = (): void => element('[data-part="save"]').click();
const said = (): string => element('.promo-rule-error').textContent;
const problem = (): string | undefined => document.querySelector('.promo-problem')?.textContent;
/**
 * Turns the recorded calls into path, method and body; a call without options or a body gets null
 * as its body.
 */
const requests = () =>
  api.mock.calls.map(([path, { method, json } = {}]) => ({ path, method, body: received(json) ?? null }));
const sent = () => requests().at(-1);

test('each product has its own terms, and the first stands for the activity', async () => {
  open('buy_get');
  await pick('b', 'a');
  await fill({ buy_quantity: '2', gift_quantity: '1' });
  // Place 1 is product a, because b was picked first.
  await fill({ buy_quantity: '3', gift_quantity: '1' }, 1);
  // The first line belongs to b at 200: two are paid and three are received, so 400 / 3 gives
  // 133,33.
  expect(element('.promo-paid output').textContent).toMatch(/133,33/);
  save();
  await expect.poll(() => onSaved.mock.calls.length).toBe(1);
  // Name and barcode come from b, the first product picked, not from a. The days are all seven in
  // the order of the chips, with Sunday as 0 at the end.
  expect(sent()).toMatchObject({
    path: '/api/pos-promotions/rules',
    method: 'POST',
    body: {
      name: '商品b',
      ...{ barcode: 'b', buy_quantity: 2, gift_quantity: 1, weekdays: [1, 2, 3, 4, 5, 6, 0] },
      product_quantities: { b: { buy_quantity: 2, gift_quantity: 1 }, a: { buy_quantity: 3, gift_quantity: 1 } },
    },
  });
  await expect.poll(() => document.querySelector('.promo-editor-page')).toBeNull();
});

test('a product leaves its activity, also when it is the one that was opened', async () => {
  const members = ['a', 'b', 'c'].map((barcode, index) =>
    rule({ id: `${index + 1}`, group_key: 'g', barcode, tiers: [{ quantity: 2, discount_percent: 10 }] }),
  );
  promotionLists.rules = members;
  // Opens the second of the three, so that the product removed below is b, the one the request
  // belongs to. The check before `&&` only satisfies the type of an indexed access.
  open('quantity_discount', members[1] && { rule: members[1] });
  expect(element('.preview-product-count').textContent).toBe('共 3 款商品');
  element('.promo-product-keys button').click();
  await expect.poll(() => document.querySelectorAll('.promo-product').length).toBe(2);
  save();
  await expect.poll(() => onSaved.mock.calls.length).toBe(1);
  // The path keeps the id of the opened rule although its product b has gone, and a takes its
  // place as the barcode. The revisions still name all three rules, the removed one included.
  expect(sent()).toMatchObject({
    ...{ path: '/api/pos-promotions/rules/2', method: 'PUT' },
    body: { barcode: 'a', expected_revision: 4, expected_revisions: { 1: 4, 2: 4, 3: 4 } },
  });
  expect(Object.keys(sent()?.body.product_tiers)).toEqual(['a', 'c']);
});

test('a price kept for one piece by another program is shown for the whole tier', () => {
  // Without `price_mode` the price is per piece, so 3 × 33.33 shows as 99,99. With `tier_total`
  // the stored 33.33 is already the total and shows unchanged.
  const tiers = [{ quantity: 3, unit_price: 33.33 }];
  for (const [price_mode, total] of [
    [undefined, '99,99'],
    ['tier_total', '33,33'],
  ] as const) {
    const editor = open('quantity_price', {
      rule: rule({ type: 'quantity_price', barcode: 'a', tiers, ...(price_mode && { price_mode }) }),
    });
    expect(fields('unit_price').map(({ value }) => value)).toEqual([total]);
    editor.close();
    // The close event comes only later, so the editor is removed by hand; otherwise the next round
    // would find the price fields of both.
    editor.remove();
  }
});

test('whoever comes from a product has its main product, and chooses the other', async () => {
  open('bound', { product: { barcode: 'a', product_name: '商品a', retail_price: 100 } });
  expect(element('.preview-bound-picker-caption').textContent).toBe('选择搭配商品');
  // The main product can't be its own partner, so picking a leaves the other field empty.
  await pick('a');
  expect(fields('related_barcode')[0]?.value).toBe('');
  await pick('b');
  await fill({ bound_price: '50' });
  // One a at its full price of 100 and one b at 50 make 150.
  expect(element('.promo-paid output').textContent).toMatch(/150,00/);
  save();
  await expect
    .poll(sent)
    .toMatchObject({ body: { barcode: 'a', related_barcode: 'b', bound_quantity: 1, bound_price: 50 } });
});

test.each([
  ['减金额', { amount_off: '20' }, { amount_off: 20 }, '80,00'],
  ['按比例减', { discount_percent: '10' }, { discount_percent: 10 }, '90,00'],
])('an offer on the whole purchase by %s names that alone', async (mode, typed, stored, paid) => {
  open('order_total');
  await userEvent.click(page.getByText(mode));
  await fill({ name: '满减', amount_threshold: '100', ...typed });
  expect(element('.promo-paid output').textContent).toContain(paid);
  save();
  await expect.poll(() => onSaved.mock.calls.length).toBe(1);
  // `toEqual` passes over keys that are undefined. The test therefore holds only if the other kind
  // of reduction and `amount_mode` aren't sent at all.
  const { amount_threshold, amount_off, discount_percent, amount_mode } = sent()?.body ?? {};
  expect({ amount_threshold, amount_off, discount_percent, amount_mode }).toEqual({ amount_threshold: 100, ...stored });
});

// Each case starts from a valid activity and spoils one thing, so the message can only come from
// that.
test.each<[string, () => Promise<void> | void, string]>([
  ['no name', () => fill({ name: ' ' }), '请填写活动名称'],
  ['the name of another activity', () => fill({ name: ' 果汁 ' }), '已有同名活动，请换一个名称'],
  ['no day', () => chooseDays(), '请至少选择一天'],
  ['half a piece', () => fill({ quantity: '1.5' }), '“满几件”要填整数'],
  ['no discount', () => fill({ discount_percent: '' }), '请填写“减免（%）”'],
])('%s is told at its field, and nothing is sent', async (_, spoil, message) => {
  // Puts an activity named 果汁 in the list for the case of the duplicate name, which is typed with
  // blanks around it to show that they don't count.
  promotionLists.rules = [rule({})];
  open('quantity_discount');
  await pick('a');
  await fill({ quantity: '2', discount_percent: '10' });
  await spoil();
  save();
  // No polling is needed: the check runs within the click and stops before any request.
  expect([problem(), api.mock.calls.length]).toEqual([message, 0]);
});

// `told` reads the place where each refusal should appear: at the field it names, in the line of
// the editor, or in the alert. The permission code and the conflict bring texts of their own, so
// the message x never shows.
test.each<[ApiError, () => unknown, unknown]>([
  [new ApiError(400, { message: '名称不行', field: 'name' }), problem, '名称不行'],
  [new ApiError(409, { message: '已在其他设备修改' }), said, '已在其他设备修改'],
  [new ApiError(403, { message: 'x', code: 'PROMOTION_PERMISSION_REQUIRED' }), said, '当前设备没有修改门店促销的权限'],
  [
    new ApiError(409, { message: 'x', conflict: { type: 'buy_get', name: '周末', code: 'a', product: '可乐' } }),
    () => ask.mock.lastCall?.[0],
    expect.objectContaining({ message: '可乐\n已在买赠优惠「周末」中。' }),
  ],
])('what the shop refuses stays to be mended: %o', async (error, told, message) => {
  const editor = open('order_total');
  await fill({ name: '满减', amount_threshold: '100', amount_off: '20' });
  api.mockRejectedValueOnce(error);
  save();
  await expect.poll(told).toEqual(message);
  // A refused save leaves the editor open with its entries, so the user can correct them and try
  // again.
  expect([editor.open, fields('amount_off')[0]?.value]).toEqual([true, '20']);
  editor.close();
  // The page reads anew what somebody else may have changed.
  await expect.poll(() => onSaved.mock.lastCall).toEqual(['']);
});

test('a product that is typed before the shop’s products are there isn’t left out', async () => {
  // A promise that never settles keeps the shop's products in the state of still being read.
  window.VarnoPromotionCatalog = () => new Promise(() => {});
  open('buy_get', { product: { barcode: 'a', product_name: '商品a', retail_price: 100 } });
  await fill({ buy_quantity: '2', gift_quantity: '1' });
  // With the list emptied, b is a barcode that nothing on the page knows yet.
  promotionLists.products = [];
  element('.preview-picker-toggle').click();
  await pick('b');
  save();
  await expect.poll(said).toContain('还在读取');
  expect(api).not.toHaveBeenCalled();
  window.VarnoPromotionCatalog = undefined;
});

test('a product that is in the activity needn’t wait for what has changed in the shop since', async () => {
  window.VarnoPromotionCatalog = () => new Promise(() => {});
  open('buy_get');
  await pick('a');
  await fill({ buy_quantity: '2', gift_quantity: '1' });
  save();
  await expect.poll(() => onSaved.mock.calls.length).toBe(1);
  // The hooks don't restore this property, so the test takes it away for those that follow.
  window.VarnoPromotionCatalog = undefined;
});

test('what is filled in isn’t lost by a hasty key', async () => {
  const editor = open('order_total');
  // Gives the number of questions asked so far and whether the editor is still open.
  const leave = async (): Promise<[number, boolean]> => {
    await userEvent.keyboard('{Escape}');
    return [ask.mock.calls.length, editor.open];
  };
  await fill({ name: '满减' });
  ask.mockResolvedValue(false);
  expect(await leave()).toEqual([1, true]);
  expect(await leave()).toEqual([2, true]);
  // An emptied name makes the form equal to how it was opened, so Escape closes it and the count
  // of questions stays at 2.
  await fill({ name: '' });
  expect(await leave()).toEqual([2, false]);
  ask.mockResolvedValue(true);
});

test('a second press sends nothing, and the editor stays until it is answered', async () => {
  const editor = open('order_total');
  await fill({ name: '满减', amount_threshold: '100', amount_off: '20' });
  // Placeholder for the resolver. The promise below replaces it as soon as it is created, which
  // leaves the test to decide when the request is answered.
  let answer = (_reply: unknown): void => {};
  api.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  save();
  await expect.poll(() => api.mock.calls.length).toBe(1);
  // The save key is disabled by now and a click on it would do nothing, so the event goes straight
  // to the form.
  element('form').dispatchEvent(new SubmitEvent('submit', { cancelable: true }));
  element('.promo-editor-page-header .close-sign').click();
  expect([api.mock.calls.length, editor.open]).toEqual([1, true]);
  answer({ id: '1' });
  await expect.poll(() => editor.open).toBe(false);
});

test('one list of discounts goes to every product, and a new price shows in all that follows from it', async () => {
  const editor = open('quantity_discount');
  await pick('a', 'b');
  await userEvent.click(page.getByRole('button', { name: '统一设置' }));
  const dialog = element('.promo-apply-to-all');
  // Searches within the dialog, since the products in the editor have fields of the same names.
  await userEvent.fill(element('[name="quantity"]', dialog), '5');
  await userEvent.fill(element('[name="discount_percent"]', dialog), '20');
  await userEvent.click(page.getByRole('button', { name: '应用到全部商品' }));
  const prices = (): string[] =>
    [...document.querySelectorAll<HTMLInputElement>('.preview-discount-amount')].map(({ value }) => value);
  // The dialog that was closed has such fields too, until it has gone.
  await vi.waitFor(() => expect(dialog.isConnected).toBe(false));
  // 20 % off leaves 80 of the 100 for a, and 160 of the 200 for b.
  expect([fields('quantity').map(({ value }) => value), prices()]).toEqual([
    ['5', '5'],
    ['80,00', '160,00'],
  ]);
  // The new price of 50 for a, less 20 %, makes 40, while b keeps its amount.
  api.mockResolvedValueOnce({ barcode: 'a', name: '商品a', specification: 1, unit: 'L', retail_price: 50 });
  await editor.refreshPromotionProduct?.('a');
  expect(prices()).toEqual(['40,00', '160,00']);
});
