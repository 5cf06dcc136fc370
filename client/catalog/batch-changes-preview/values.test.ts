/*
 * Checks how the preview writes old and new values, how it sums up a rule, and when a retail price
 * counts as below cost. The value tests run one product through batchPreviewValue twice, as it is
 * now and as it will be, against metadata that is put into the shared batch state before each
 * test. The summary and below-cost tests need only their arguments.
 */
import { beforeEach, expect, test } from 'vitest';
import type { BatchPreview, BatchPriceRule } from '../../../contract/catalog';
import { provide } from '../../core/services';
import { batch, type PreviewedProduct } from '../batch-changes-state/workspace';
import { retailBelowCost } from './below-cost';
import { batchPreviewSummary } from './summary';
import { batchPreviewValue } from './values';

const category = (code: string, name: string) => ({ id: 1, code, name, tax_rate: 21, default_profit_percent: null });

beforeEach(() => {
  provide({ posUnitDisplayName: ({ name }) => name });
  // Both subcategories have the code 1 under different categories, so a lookup by code alone would
  // stop at 果汁 and the test for 大米 would fail.
  batch.metadata = {
    categories: [category('1', '饮料'), category('2', '粮油')],
    subcategories: [
      { id: 3, code: '1', name: '果汁', category_code: '1' },
      { id: 4, code: '1', name: '大米', category_code: '2' },
    ],
    units: [
      { id: 1, code: 'K', name: '公斤' },
      { id: 2, code: 'U', name: 'unidad' },
    ],
  };
});

/**
 * Unless preview values are given, the changes serve as both, so a changed field also counts as
 * reported.
 */
const product = (changes: Record<string, unknown>, values: Record<string, unknown> = changes): PreviewedProduct => ({
  ...{ barcode: '1', name: 'YERBA', is_new: false, original: null, errors: [], warnings: [], blocking_errors: [] },
  ...{ rounded_retail: 0, unit_code: 'U', category_code: '1', supplier_name: 'SUR' },
  supplierLabel: '012 RAMALLO',
  changes,
  preview_values: values,
});

/**
 * The index tells the sides apart: 0 is the value before, 1 the value after, which is passed on as
 * isNew.
 */
const texts = (key: string, before: unknown, after: unknown, changes: Record<string, unknown> = { [key]: after }) =>
  [before, after].map((value, index) => batchPreviewValue(product(changes), key, value, index === 1).text);

// The two cost rows show both sides of a zero: a new 0 is written as money, while an old 0 that is
// being replaced becomes a dash.
test.each([
  ['retail_price', 1234.5, 1300, '$ 1.234,50', '$ 1.300,00'],
  ['cost_price', null, 0, '—', '$ 0,00'],
  ['cost_price', 0, 12, '—', '$ 12,00'],
  ['carton_quantity', '12.50', 1200, '12,5', '1.200'],
  ['package_weight_kg', null, 0.25, '—', '0,25 kg'],
  ['similar_code', '', 'K7', '—', 'K7'],
  ['product_form', 'NORMAL', 'STOPPED', '正常商品', '停止销售'],
  ['subcategory_code', '1', '', '果汁', '无'],
  ['supplier_selection', undefined, { id: '12' }, 'SUR', '012 RAMALLO'],
  ['unit_code', 'U', 'X', 'unidad', 'X'],
])('%s goes from %s to %s as "%s" and "%s"', (key, before, after, ...shown) => {
  expect(texts(key, before, after)).toEqual(shown);
});

test('what a new unit or category means holds for the new values alone', () => {
  // The old specification still goes with unit U, whose name has no short form, so it stays a bare
  // 1; the new one goes with K, which gives kg.
  expect(texts('specification', 1, 1.5, { specification: 1.5, unit_code: 'K' })).toEqual(['1', '1,5 kg']);
  expect(texts('subcategory_code', '1', '1', { category_code: '2' })).toEqual(['果汁', '大米']);
});

/**
 * The cast is needed because the preview is filled just with the fields that the summary reads.
 */
const summary = (rule: Partial<BatchPriceRule>): string =>
  batchPreviewSummary({
    rule: { mode: 'fixed', basis: null, linked_value: null, retail_value: null, retail_rounding: 'none', ...rule },
    ...{ total_count: 50, modified_count: 48, error_count: 2 },
  } as BatchPreview);

// In the fixed cases the retail price and its rounding leave no trace, and with no linked value
// either, nothing precedes the counts.
test.each([
  [
    { mode: 'percent', basis: 'cost', linked_value: '12.5', retail_value: '10', retail_rounding: 'ten' },
    '按成本价 +12,5% 计算，零售价 +10%，取整 十位；',
  ],
  [{ mode: 'amount', basis: 'carton', linked_value: '-3' }, '按整箱价 -$\u00a03,00 计算；'],
  [
    { mode: 'fixed', basis: 'cost', linked_value: '1200', retail_value: '1500', retail_rounding: 'ten' },
    '按成本价 $\u00a01.200,00 计算；',
  ],
  [{ mode: 'fixed', retail_value: '1500' }, ''],
] as const)('%o is summed up as "%s"', (rule, text) => {
  expect(summary(rule)).toBe(`${text}已选 50 件，会修改 48 件，有问题 2 件`);
});

// The second number of the third row equals 0.1 once it is a JavaScript number, so the expected
// true holds only if the digits themselves are compared. A decimal comma makes a retail price that
// is not compared at all, and leading or trailing zeros change nothing.
test.each([
  ['9.99', '10', true],
  ['10.00', '10', false],
  ['0.1', '0.10000000000000001', true],
  ['-1', '0', true],
  ['00012', '12.0', false],
  ['12,5', '13', false],
  ['5', '-6', false],
  [undefined, '6', false],
])('%s is below a cost of %s: %s', (retail, cost, isBelow) => {
  expect(retailBelowCost(retail, cost)).toBe(isBelow);
});
