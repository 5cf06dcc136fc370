/*
 * Checks the text of single cells, from a product row and a column key to what the user reads. The
 * cases cover each kind of formatting, and the dash that stands for values that are missing or
 * can't be read.
 */
import { expect, test } from 'vitest';
import type { LabelProductRow } from '../../../contract/label-print';
import { formatLabelCell } from './cells';

/**
 * Only the fields that a case names differ from this smallest row.
 */
const row = (changes: object): LabelProductRow => ({ barcode: '1', gid: 1, label_pending: false, ...changes });
const cents = { showPreviewDecimals: true };

test.each([
  ['label_pending', { label_pending: true }, '待打印'],
  ['label_pending', {}, '已打印'],
  ['retail_price', { retail_price: 1234.5 }, '$ 1.234,50'],
  ['retail_price', { retail_price: 0 }, '$ 0,00'],
  ['cost_price', { cost_price: null }, '—'],
  ['profit_percent', { profit_percent: 12.345 }, '12,35%'],
  ['stock', { stock: 'doce' }, '—'],
  ['specification', { specification: '1.500' }, '1,5'],
  // The shop's clock, not that of the server
  ['source_updated_at', { source_updated_at: '2026-03-12T02:30:00Z' }, '2026-03-11  23:30'],
  ['promotion_info', { promotion_start_quantity: 3, promotion_price: 1000 }, '满 3 件，优惠价 $ 1.000,00'],
  ['promotion_info', { promotion_start_quantity: 0, promotion_price: 1000 }, '—'],
  ['name', { name: '' }, '—'],
] as const)('%s of %j reads %s', (key, changes, expected) => {
  // Amounts may hold non-breaking spaces, which look the same in the expected text but would not
  // be equal.
  expect(formatLabelCell(row(changes), key, cents).replaceAll('\u00a0', ' ')).toBe(expected);
});

test('without cents a price is a whole number', () => {
  const text = formatLabelCell(row({ retail_price: 1234.4 }), 'retail_price', { showPreviewDecimals: false });
  expect(text.replaceAll('\u00a0', ' ')).toBe('$ 1.234');
});
