/*
 * Checks what intentOf keeps of an editor's input when it is compared with the product the editor
 * was filled with. Each row replaces top-level parts of one shared input and may alter the base;
 * the first table looks at the resulting intent, the second at the message thrown instead of it.
 */
import { expect, test } from 'vitest';
import type { ProductInput } from '../../editor/services';
import { baseWithDetails, intentOf, type StagedBase } from './intent';

const input: ProductInput = {
  fields: { name: 'YERBA', retail_price: 100, cost_price: 60 },
  details: { chinese_name: '马黛茶', editor_supplier_name: 'MAYORISTA', net_quantity: '500', net_unit: 'g' },
  stored: null,
  stock: { change: 0, reason: '' },
  categories: { category_snapshot: '', category_snapshot_required: true },
};
/**
 * Differs from the input in form alone: the name ends in a space and 500.000 stands for 500,
 * neither of which may count as a change.
 */
const base: StagedBase = {
  name: 'YERBA ',
  retail_price: 100,
  cost_price: 60,
  chinese_name: '马黛茶',
  editor_supplier_name: 'MAYORISTA',
  net_quantity: '500.000',
  net_unit: 'g',
  stock: 8,
};
const options = { resourceId: '7', printLabel: false, purchase: {} };
/**
 * Drops the keys altogether, because an undefined field is treated as unknown, whereas null or ''
 * counts as a known empty value.
 */
const without = (...fields: (keyof StagedBase)[]): StagedBase =>
  Object.fromEntries(Object.entries(base).filter(([field]) => !fields.some((left) => left === field)));

const nothing = { changes: {}, extensions: {}, inventory: null, unverified: [] };

// In the stock row 8 is unknown, so a change of -9 asks for no confirmation of a negative stock.
// In the last row the stored details supply the net quantity, while their empty Chinese name must
// not replace the one in the base.
test.each<[string, Partial<ProductInput>, StagedBase, object]>([
  ['the same in another form is no change', {}, base, nothing],
  [
    'a field that the copy lacks is no change, but has to be looked at',
    {},
    without('cost_price'),
    { ...nothing, unverified: ['cost_price'] },
  ],
  ['nothing typed where the copy has nothing', { fields: { cost_price: null } }, without('cost_price'), nothing],
  [
    'a supplier that was taken away',
    { details: { editor_supplier_name: '' } },
    base,
    { extensions: { supplier: null } },
  ],
  [
    'a stock that the copy lacks',
    { stock: { change: -9, reason: '破损' } },
    without('stock'),
    { inventory: { delta: '-9', expected_stock: null, reason: '破损', confirm_negative: false } },
  ],
  [
    'the details that the database told since',
    {},
    baseWithDetails(without('net_quantity', 'net_unit'), {
      ...input,
      stored: { chinese_name: '', editor_supplier_name: '', net_quantity: '500', net_unit: 'g' },
    }),
    nothing,
  ],
])('%s', (_, typed, product, intent) => {
  // Rows name just the keys they care about; toMatchObject ignores others such as resourceId.
  expect(intentOf({ ...input, ...typed }, product, options)).toMatchObject(intent);
});

test.each<[string, Partial<ProductInput>, StagedBase, string]>([
  ['a stock that can’t change by that', { stock: { change: null, reason: '' } }, base, '请检查库存增减数量'],
  [
    'a category without the list it was chosen from',
    { fields: { category_code: '03' } },
    { ...base, category_code: '01' },
    '重新选择分类',
  ],
  ['a Chinese name in place of an unknown one', {}, without('chinese_name'), '中文商品名'],
])('the user hears of %s', (_, typed, product, message) => {
  expect(() => intentOf({ ...input, ...typed }, product, options)).toThrow(message);
});
