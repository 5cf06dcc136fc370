/*
 * Tests the rules behind the review without a dialog or a server: which values count as equal,
 * which rows appear, what a prepared change contains and when it is refused. jobOf and contextOf
 * build a pair that passes all checks, and each case spoils one part of it. A refusal therefore
 * comes from that part alone, as long as the shared values keep matching each other.
 */
import { describe, expect, test } from 'vitest';
import type { PosProduct, PosProductEditorContext } from '../../../contract/editor';
import type { ProductSaveJob, SaveRequest } from '../queue/job';
import { compareFields, isSameValue } from './compared-fields';
import { isSameProduct, prepareReview } from './prepare';

/**
 * The second part has to equal database_resource_id in contextOf, or every prepared change is
 * refused.
 */
const identity = '["1","7"]';
/**
 * Exactly 20 characters follow 'single-', the fewest that prepareReview accepts.
 */
const requestId = 'single-0123456789abcdef0123';
/**
 * 64 hexadecimal digits, the form categoryBinding asks for.
 */
const snapshot = 'a'.repeat(64);
/**
 * Serves as the whole request body. It has no `product` of its own, so requestedProduct takes the
 * body itself; request_id has no label and gives no row.
 */
const phone = { name: 'YERBA', retail_price: 12, cost_price: 8, subcategory_code: '02', request_id: 'single-1' };
const product = { barcode: '779', gid: 5, name: 'MATE', retail_price: 12, stock: 8, updated_at: '2026-03-12' };

/**
 * Changes replace whole top-level parts and are not merged into them.
 */
const jobOf = (changes: Partial<ProductSaveJob> = {}): ProductSaveJob =>
  ({
    id: 'single-1',
    identity,
    scope: 'here',
    barcode: '779',
    mode: 'create',
    state: 'unknown',
    request: { url: '/api/pos-products', method: 'POST', body: phone } as unknown as SaveRequest,
    followups: {},
    progress: {},
    ...changes,
  }) as ProductSaveJob;

/**
 * As with jobOf, a case that changes `details` must give all of its fields, or it fails for more
 * than one reason.
 */
const contextOf = (changes: object = {}) =>
  ({
    database_resource_id: '7',
    barcode: '779',
    product,
    details: { gid: 5, resource: '7', version: 3 },
    save_ready: true,
    permissions: ['edit_product'],
    purchase_context: { state: 'verified', purchase: null },
    ...changes,
  }) as unknown as PosProductEditorContext;

// In turn: decimals by value, text to the letter, null like '', and 0 unlike ''.
test.each<[boolean, Parameters<typeof isSameValue>]>([
  [true, ['retail_price', '12.00', 12]],
  [false, ['name', 'YERBA', 'YERBA ']],
  [true, ['short_name', null, '']],
  [false, ['safe_stock', 0, '']],
])('same value: %s', (isSame, values) => {
  expect(isSameValue(...values)).toBe(isSame);
});

test('stock is shown and never chosen, and what neither side has is left out', () => {
  // The null cost makes a row with a dash on the computer's side, since the phone has a cost. The
  // phone's stock of 99 must not show up anywhere.
  const compared = compareFields({ ...product, cost_price: null } as PosProduct, { ...phone, stock: 99 }, String);
  expect(
    compared.map(({ name, computer, phone, isChanged, isChoosable }) => [
      name,
      computer,
      phone,
      isChanged,
      isChoosable,
    ]),
  ).toEqual([
    ['name', 'MATE', 'YERBA', true, true],
    ['retail_price', '$\u00a012,00', '$\u00a012,00', false, true],
    ['cost_price', '—', '$\u00a08,00', true, true],
    ['subcategory_code', '—', '02', true, true],
    ['stock', '8', '—', false, false],
  ]);
});

describe('the change that is made of a creation', () => {
  // The phone also sent retail_price and cost_price; their absence from the expected body shows
  // that unticked fields stay out.
  test('names the version that was seen, and only what was chosen', () => {
    const metadata = { category_snapshot: snapshot };
    expect(prepareReview(jobOf(), contextOf(), ['name', 'subcategory_code'], metadata, requestId)).toEqual({
      original_id: 'single-1',
      identity,
      scope: 'here',
      barcode: '779',
      gid: 5,
      request: {
        url: '/api/pos-products/779/editor-save',
        method: 'POST',
        body: {
          request_id: requestId,
          gid: 5,
          resource: '7',
          version: 3,
          product: {
            name: 'YERBA',
            subcategory_code: '02',
            expected_category_snapshot: snapshot,
            expected_updated_at: '2026-03-12',
          },
        },
      },
    });
  });

  // The same verified state as in contextOf, so the currency alone makes the difference.
  const dollars = { purchase_context: { state: 'verified', purchase: { currency: 'USD' } } };
  // Each message is a fragment, enough to tell which check refused. Columns left out fall back to
  // the valid job, context and id.
  test.each<[message: string, fields: string[], context?: object, job?: Partial<ProductSaveJob>, id?: string]>([
    ['请勾选', []],
    ['请勾选', ['name', 'name']],
    ['请勾选', ['stock']],
    ['手机没有填', ['specification']],
    ['按美元进货', ['cost_price'], dollars],
    ['当前分类尚未核实', ['subcategory_code']],
    ['编辑请求编号无效', ['name'], {}, {}, 'single-1'],
    ['尚未核实', ['name'], { permissions: ['view_products'] }],
    ['尚未核实', ['name'], { save_ready: false }],
    ['尚未核实', ['name'], { details: { gid: 6, resource: '7', version: 3 } }],
    ['尚未核实', ['name'], { database_resource_id: '8' }],
    ['尚未核实', ['name'], {}, { mode: 'edit' }],
  ])('is refused with “%s”', (message, fields, context = {}, job = {}, id = requestId) => {
    // The metadata is null throughout. That matters for the category case alone, since the other
    // cases choose no category.
    expect(() => prepareReview(jobOf(job), contextOf(context), fields, null, id)).toThrow(message);
  });
});

test('another product under the same barcode is not the one that was saved', () => {
  // Database and barcode still agree, so only gid 6 against the product's 5 can turn the answer to
  // false. The plain job has no gid anywhere and passes.
  const base = { gid: 6 } as ProductSaveJob['base'];
  expect([isSameProduct(jobOf(), contextOf()), isSameProduct(jobOf({ base }), contextOf())]).toEqual([true, false]);
});
