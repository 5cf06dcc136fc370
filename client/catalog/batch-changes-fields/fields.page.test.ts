/*
 * Drives the real edit dialog in a page: types into its fields, clicks its method buttons, and
 * compares what is shown with what the request readers return. The dialog is opened and wired
 * once, so all tests share one form and one batch state, and the reset before each test is what
 * keeps them apart. Numbers are typed and shown with a decimal comma, while the request carries
 * them with a point.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { fillBatchChoices } from '../batch-changes-choices/choices';
import { openEditDialog, type } from '../batch-changes-choices/edit-dialog-under-test';
import { batch } from '../batch-changes-state/workspace';
import { moveBatchFocus } from './focus';
import { fillBatchValues, resetBatchEditFields } from './form';
import { readBatchChanges, readBatchRule } from './request-values';
import { startBatchFields } from './start';

const carton = '#batchAdjustment_carton_price';
const cost = '#batchAdjustment_cost_price';
const retail = '#batchRetailAdjustment';
const field = (key: string): string => `[data-batch-value="${key}"]`;
const text = (selector: string): string => element<HTMLInputElement>(selector).value;
/**
 * The text lying over a purchase price that follows from the other one; empty when nothing covers
 * the field.
 */
const covering = (selector: string): string =>
  document.querySelector(`${selector} ~ .batch-linked-derived:not([hidden])`)?.textContent ?? '';
/**
 * Formatted money may hold no-break spaces, which the pattern turns into plain ones for comparing.
 */
const shown = (selector: string): string => element(selector).textContent?.replace(/\s/g, ' ') ?? '';
const changeBy = (method: string): void => element(`[data-batch-price-method="${method}"]`).click();

// The list's renderer has to be provided because a change of method calls it; the stub keeps the
// list out of these tests.
beforeAll(() => {
  provide({ renderBatchList: () => {} });
  openEditDialog();
  startBatchFields();
  fillBatchChoices();
});
// Also puts the method back to fixed, so a test that needs percent or amount has to choose it
// itself.
beforeEach(resetBatchEditFields);

test('the cost follows from the carton, and the carton from the cost, whichever was typed last', () => {
  type(carton, '100');
  type(field('carton_quantity'), '3');
  // 100 / 3 to four decimals is 33.3333. The request still sends the typed carton price, not the
  // derived cost.
  expect([covering(cost), readBatchRule()]).toMatchObject(['33,3333', { basis: 'carton', linked_value: '100' }]);
  type(cost, '12,5');
  // Typing a cost empties the carton field and turns the relation round: 12.5 × 3 = 37.5.
  expect([text(carton), covering(carton), covering(cost)]).toEqual(['', '37,5', '']);
  type(field('carton_quantity'), '');
  // Without a quantity there is no single sum to show, but the carton price still follows, product
  // by product.
  expect(covering(carton)).toBe('按各商品箱规换算');
  expect(readBatchRule()).toMatchObject({ mode: 'fixed', basis: 'cost', linked_value: '12.5', retail_value: null });
});

test('a percentage holds for both purchase prices, an amount for the one it was typed for', () => {
  changeBy('percent');
  type(cost, '1');
  // Under percent the typed value is copied into the other purchase field; under amount, further
  // down, the other one is emptied instead.
  expect(text(carton)).toBe('1');
  changeBy('amount');
  // Changing the method clears the prices and the basis, since a number typed as a percentage
  // means something else as an amount.
  expect([text(cost), text(carton), batch.basis]).toEqual(['', '', null]);
  type(cost, '50');
  type(carton, '-3');
  expect([text(cost), readBatchRule()]).toMatchObject(['', { mode: 'amount', basis: 'carton', linked_value: '-3' }]);
});

test('the retail price is rounded only where the present ones change', () => {
  changeBy('percent');
  type('#batchRetailRounding', 'ten');
  // The choice is kept in the dialog, but without a retail value there is nothing to round, so the
  // request says none.
  expect(readBatchRule().retail_rounding).toBe('none');
  type(retail, '+12,50');
  expect(readBatchRule()).toMatchObject({ basis: null, retail_value: '12.5', retail_rounding: 'ten' });
  changeBy('fixed');
  type(retail, '1.234,50');
  // Back on fixed the rounding is none even with a retail price, and the point in the typed text
  // is read as a thousands mark.
  expect(readBatchRule()).toMatchObject({ retail_value: '1234.5', retail_rounding: 'none' });
});

test('another way to change prices leaves the other fields as they were filled in', () => {
  type(field('carton_quantity'), '12');
  changeBy('percent');
  // Only the price fields are emptied by a change of method; the carton quantity moves to another
  // row with its text.
  expect(readBatchChanges()).toEqual({ carton_quantity: 12 });
  expect(element(field('carton_quantity')).checkVisibility()).toBe(true);
  changeBy('fixed');
  expect(text(field('carton_quantity'))).toBe('12');
});

test('what a cost comes to on the shelf is shown while it is typed', () => {
  type(cost, '100');
  type(field('total_fee_percent'), '21');
  type(field('profit_percent'), '30');
  // 100 plus 21 % is 121, and 121 plus 30 % is 157.30.
  expect([shown('#batchAfterTaxPrice'), shown('#batchSuggestedPrice')]).toEqual(['$ 121,00', '$ 157,30']);
  type(field('total_fee_percent'), '');
  // An empty fee leaves the price after tax untold but counts as 0 for the suggestion: 100 plus 30
  // % is 130.
  expect([shown('#batchAfterTaxPrice'), shown('#batchSuggestedPrice')]).toEqual(['—', '$ 130,00']);
});

test('only what was filled in is sent; a new category takes the old subcategory away', () => {
  expect(readBatchChanges()).toEqual({});
  type(field('similar_code'), ' leche ');
  type(field('package_weight_kg'), '0,125');
  type(field('unit_code'), '2');
  type(field('product_form'), 'STOPPED');
  type(field('category_code'), '02');
  const common = { similar_code: 'leche', package_weight_kg: 0.125, unit_code: '2', product_form: 'STOPPED' };
  // The subcategory wasn't touched, yet it is sent empty because the category changes.
  expect(readBatchChanges()).toEqual({ ...common, category_code: '02', subcategory_code: '' });
  type(field('subcategory_code'), '0201');
  expect(readBatchChanges()).toEqual({ ...common, category_code: '02', subcategory_code: '0201' });
});

test('what can’t be right is refused by name, and the cursor goes there', () => {
  type(field('profit_percent'), '-1');
  type(retail, '1.2.3');
  // The least profit is 0, so -1 is refused, and the message names the field.
  expect(readBatchChanges).toThrow('利润');
  expect(document.activeElement).toBe(element(field('profit_percent')));
  expect(readBatchRule).toThrow('零售价：请输入有效数值');
  // The mark stays until the field's next input event, which the typing below raises.
  expect(element(retail).ariaInvalid).toBe('true');
  type(retail, '1.2');
  expect(element(retail).ariaInvalid).toBeNull();
});

test('numbers that another screen fills in are read as the same numbers', () => {
  // Null is passed over, so the fee stays empty and is missing from the changes.
  fillBatchValues({ cost_price: 12.345, retail_price: '1234.5', profit_percent: 33.333, total_fee_percent: null });
  expect(readBatchRule()).toMatchObject({ basis: 'cost', linked_value: '12.345', retail_value: '1234.5' });
  expect(readBatchChanges()).toEqual({ profit_percent: 33.333 });
});

test('Enter goes from field to field as they stand on the screen', () => {
  const path: string[] = [];
  element(carton).focus();
  for (let steps = 0; steps < 6; steps += 1) {
    const input = element<HTMLInputElement>(':focus');
    path.push(input.dataset.batchPriceInput ?? input.dataset.batchValue ?? '');
    moveBatchFocus(input);
  }
  // In the fixed layout; the two derived sums between these fields are no inputs and are passed
  // over.
  expect(path).toEqual([
    'carton_price',
    'carton_quantity',
    'cost_price',
    'total_fee_percent',
    'profit_percent',
    'retail_price',
  ]);
});

test('a preview belongs to what the dialog says: typing and choosing end it', () => {
  const before = batch.previewGeneration;
  type(retail, '5');
  type(field('category_code'), '01');
  element('#batchRetailValidation').click();
  // One step for each of the three actions, the checkbox included, although it changes no value
  // that is read here.
  expect(batch.previewGeneration).toBe(before + 3);
});
