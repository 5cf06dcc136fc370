/*
 * Drives the editor of mixed activities in a real browser and checks what the user reads and what
 * is sent to the shop. `open` puts the edited rule into the shared lists and shows the editor; the
 * tests then type and click, and `sent` reads the bodies given to the mocked `api`. Messages that
 * follow a save are polled for, because saving is asynchronous. The lists, services and dialogs
 * outlive a test, so they are set up before each one and cleared after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PromotionRule } from '../../../contract/promotions';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { promotionLists } from '../lists';
import { openMixedQuantityEditor } from './editor';

/**
 * Answers with the id that `rule` has, as though the shop had stored that activity.
 */
const api = vi.fn(async (_path: string, _options?: ApiOptions): Promise<unknown> => ({ id: '1' }));
const onSaved = vi.fn();

/**
 * Twelve are two more than an activity may hold, so the limit can be overstepped. The prices fall
 * by one, 1000, 999, 998 and so on, which gives two chosen products different regular prices.
 */
const products = Array.from({ length: 12 }, (_, index) => ({
  barcode: `77900000000${10 + index}`,
  product_name: `Yogur ${index}`,
  internal_code: '',
  supplier_codes: [],
  retail_price: 1000 - index,
}));
const [first, second] = products.map(({ barcode }) => barcode);

/**
 * The day is counted in UTC, as `toISOString` writes it, and cut to the form that a date field
 * takes.
 */
const dayFromNow = (days: number): string => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);

/**
 * Valid as it stands: two products at 1000 and 999, six pieces for 5000, every weekday. A test
 * changes just what it is about. Revision 4 has to come back as `expected_revision`.
 */
const rule = (changes: Partial<PromotionRule> = {}): PromotionRule => ({
  id: '1',
  revision: 4,
  editable: true,
  type: 'mixed_quantity_price',
  name: '任选酸奶',
  starts_on: dayFromNow(0),
  ends_on: dayFromNow(7),
  weekdays: [0, 1, 2, 3, 4, 5, 6],
  products: products.slice(0, 2).map(({ barcode, product_name, retail_price }) => ({
    barcode,
    product_name,
    retail_price,
  })),
  tiers: [{ quantity: 6, total_price: 5000 }],
  ...changes,
});

/**
 * Without a rule the editor starts a new activity, and the list is empty.
 */
function open(edited?: PromotionRule): void {
  promotionLists.rules = edited ? [edited] : [];
  openMixedQuantityEditor({
    host: document.body,
    type: 'mixed_quantity_price',
    rule: edited,
    scope: { resource_id: '7', database_fingerprint: 'f' },
    onSaved,
    returnHost: document.body,
    product: undefined,
  });
}

const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const said = (): string => element('.promo-rule-error').textContent;
/**
 * Holds one entry per call of `api`, so an empty array proves that nothing went out.
 */
const sent = (): unknown[] => api.mock.calls.map(([, options]) => received(options?.json));
const save = (): void => element('[data-part="save"]').click();

// Clearing forgets the recorded calls but keeps the answer that `api` was created with.
beforeEach(async () => {
  await page.viewport(1280, 800);
  vi.clearAllMocks();
  promotionLists.products = products;
  provide({ api: api as never, posProductMetadataCacheKey: () => 'a', notice: vi.fn() });
});
// The dialogs are closed before the lists are emptied, so no open editor is left without its data.
afterEach(async () => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  // They go away in the next frame.
  await nextFrame();
  promotionLists.products = [];
  promotionLists.rules = [];
});

test('the prices are asked for once there is a product, and ten products are the most', async () => {
  open();
  expect(element<HTMLFieldSetElement>('.mixed-tiers').checkVisibility()).toBe(false);
  await userEvent.fill(field('name'), '任选');
  save();
  await expect.poll(said).toBe('请选择1至10种商品');
  // Eleven barcodes go in, one more than the limit. The last one has to bring the message and
  // leave the count at ten.
  for (const { barcode } of products.slice(0, 11)) {
    await userEvent.fill(element('.preview-picker-bar input'), barcode);
  }
  expect(element('.mixed-tiers').checkVisibility()).toBe(true);
  expect([said(), element('.preview-product-count').textContent]).toEqual(['一个活动最多10种商品', '共 10 款商品']);
  expect(sent()).toEqual([]);
});

test('the activity is sent whole, and holds on every day', async () => {
  // Monday and Tuesday are a restriction that the editor can't keep, so it has to announce the
  // change before the user saves.
  open(rule({ weekdays: [1, 2] }));
  expect(element('.promo-rule-fields').textContent).toContain('现在只限周一、二，保存后每天有效');
  // The button after the rows adds a second tier below the stored one.
  element('.mixed-tiers .preview-tiers + div button').click();
  const [, quantity] = document.querySelectorAll<HTMLInputElement>('[name="quantity"]');
  const [, total] = document.querySelectorAll<HTMLInputElement>('[name="total_price"]');
  if (!quantity || !total) throw new Error('There is no second tier.');
  await userEvent.fill(quantity, '12');
  // The comma is the decimal sign: 4999.50 for twelve pieces is less than the 5000 for six, so the
  // save is refused.
  await userEvent.fill(total, '4999,50');
  save();
  await expect.poll(said).toBe('件数多的一档，合计售价也须更高');
  await userEvent.fill(total, '9000,50');
  save();
  await expect.poll(() => onSaved.mock.calls.length).toBe(1);
  // One entry in total: the refused save before it sent nothing. The days are sorted before they
  // are compared, since their order doesn't matter.
  expect(sent()).toEqual([
    expect.objectContaining({
      type: 'mixed_quantity_price',
      products: [first, second],
      tiers: [
        { quantity: 6, total_price: 5000 },
        { quantity: 12, total_price: 9000.5 },
      ],
      weekdays: expect.toSatisfy((days: number[]) => days.toSorted().join('') === '0123456'),
      expected_revision: 4,
    }),
  ]);
});

test('without a first or last day nothing is sent', async () => {
  open(rule({ starts_on: null }));
  save();
  await expect.poll(said).toBe('请选择开始和结束日期');
  expect(sent()).toEqual([]);
});

test('what a customer would pay follows the prices, and a doubtful offer is pointed out', async () => {
  open(rule());
  // No-break spaces in the amount become plain ones, so that the expected texts can be typed
  // normally.
  const paid = (): string => element('.mixed-trial output').textContent.replaceAll('\u00a0', ' ');
  expect(paid()).toBe('6 件 $ 5.000,00');
  await userEvent.fill(field('quantity'), '3');
  await userEvent.fill(field('total_price'), '2998');
  // The trial takes the first product's price: 3 × 1000 = 3000, so 2998 is still a gain and is
  // shown. The doubt goes by the cheapest product: 3 × 999 = 2997, which is less than the offer.
  expect([paid(), element('.preview-tier-doubt').textContent]).toEqual([
    '3 件 $ 2.998,00',
    expect.stringContaining('原价只要'),
  ]);
  // 2500 is below 2997 as well, so the doubt has to go.
  await userEvent.fill(field('total_price'), '2500');
  expect([paid(), element('.preview-tier-doubt').textContent]).toEqual(['3 件 $ 2.500,00', '']);
  // A new tier is still blank and can't be reckoned with, so the price disappears. Removing that
  // tier has to bring it back without anything being typed.
  element('.mixed-tiers .preview-tiers + div button').click();
  expect(paid()).toBe('');
  element('.preview-tier:last-child > button').click();
  expect(paid()).toBe('3 件 $ 2.500,00');
});
