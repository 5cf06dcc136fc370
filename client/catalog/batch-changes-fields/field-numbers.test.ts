/*
 * Checks which numbers each field takes, and that a refusal names the field by its label.
 */
import { expect, test } from 'vitest';
import { type BatchNumberField, readBatchNumber } from './field-numbers';

// The percentage of -100 lies right on its limit: -100,01 is refused below.
test.each<[BatchNumberField, string, number]>([
  ['carton_quantity', '12,5', 12.5],
  ['carton_quantity', '1.2345', 1.2345],
  ['carton_quantity', '1,2345', 1.2345],
  ['package_weight_kg', '0,125', 0.125],
  ['specification', '1000000', 1_000_000],
  ['total_fee_percent', '-100', -100],
  ['pallet_carton_count', '1.200', 1200],
  ['carton_length_cm', '0', 0],
])('%s takes %s for %d', (field, typed, number) => {
  expect(readBatchNumber(field, typed)).toBe(number);
});

// Some fail by their form: five decimals where four pass, or half a carton on a pallet. Others
// fail by size, such as a specification of 0.
test.each<[BatchNumberField, string, string]>([
  ['carton_quantity', '1.23456', '箱规'],
  ['carton_quantity', '-1', '箱规'],
  ['specification', '0', '规格'],
  ['pallet_carton_count', '2,5', '每个托盘箱数'],
  ['package_weight_kg', '1000000', '单包重量'],
  ['total_fee_percent', '-100,01', '总费用'],
  ['profit_percent', '-1', '利润'],
  ['profit_percent', '1001', '利润'],
  ['carton_height_cm', 'alto', '箱高'],
])('%s refuses %s and says where', (field, typed, label) => {
  expect(() => readBatchNumber(field, typed)).toThrow(`请核对${label}`);
});
