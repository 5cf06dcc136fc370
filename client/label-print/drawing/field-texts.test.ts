/*
 * Checks the way from a product's record to the text printed on a label. `fieldTexts` reckons the
 * texts from the product, the units and what is being saved; `objectText` then gives one of them
 * the look that a label's object asks for. The tables vary one base product or one price at a
 * time, so a row names just what differs.
 */
import { expect, test } from 'vitest';
import type { TextObject } from '../../../contract/label-layout';
import { fieldTexts, type LabelProduct, type LabelUnit } from './field-texts';
import { objectText } from './object-text';

/**
 * Numbers come both as texts and as numbers, and both must be read alike.
 */
const product: LabelProduct = {
  barcode: '7793017017545',
  name: '马黛茶',
  retail_price: '1234.565',
  cost_price: 125,
  specification: 500,
  unit: 'g',
  unit_code: 'g',
  updated_at: '2025-03-07T10:15:00-03:00',
};
const textsOf = (change: LabelProduct, overrides = {}) => fieldTexts({ product: { ...product, ...change } }, overrides);
const perKilo: LabelUnit = { conversion_factor: '1000', unit_name: 'kg' };

// Halves round away from zero, also below it: -0.005 becomes -0,01. The unit price is 1500 × 1000
// / 500 = 3000. The price code takes 125 / 10 = 12.5, rounded to 13, and 242 / 1.21 / 10 = 20.
// Undefined means that the field is absent, even if the product brought an old text.
test.each<[LabelProduct, string, string | undefined]>([
  [{}, 'final_price', '$ 1.234,57'],
  [{ retail_price: '-0.005' }, 'final_price', '$ -0,01'],
  [{ retail_price: 1234567.8 }, 'final_price', '$ 1.234.567,80'],
  [{ promotion_price: 999 }, 'promotion_price', '$ 999,00'],
  [{ promotion_price: null }, 'promotion_price', ''],
  [{}, 'net_content', '500 g'],
  [{ specification: '1.5', unit: 'L' }, 'net_content', '1,5 L'],
  [{}, 'fr3_date_iso', '2025-03-07'],
  [{}, 'fr3_date_short', '03-07'],
  [{}, 'fr3_date_full', '03-07-2025'],
  [{ retail_price: 121, unit_data: { tax_rate: '21' } }, 'fr3_price_without_tax', '$ 100,00'],
  [{ fr3_price_without_tax: 'old' }, 'fr3_price_without_tax', undefined],
  [{ retail_price: 1500, unit_data: perKilo }, 'fr3_unit_price', '$ 3.000,00 kg'],
  [{ specification: 0, unit_data: perKilo }, 'fr3_unit_price', '—'],
  [{ retail_price: 242, tax_rate: 21 }, 'fr3_price_code', '13-20'],
  [{ carton_price: '7200' }, 'carton_price', '$ 7.200,00'],
])('%o gives the field %s the text %s', (change, field, text) => {
  expect(textsOf(change)[field]).toBe(text);
});

// A tax rate of -100 would make the divisor 0, so it is refused like the unreadable numbers.
test.each<[LabelProduct, string]>([
  [{ retail_price: '1,5' }, '数字格式不正确'],
  [{ retail_price: '1e3' }, '数字格式不正确'],
  [{ specification: '500g' }, '数字格式不正确'],
  [{ retail_price: '1'.repeat(81) }, '数字格式不正确'],
  [{ unit_data: { tax_rate: '-100' } }, '打印税率无效'],
])('%o prints no label rather than a wrong price', (change, message) => {
  expect(() => textsOf(change)).toThrow(message);
});

// Going from "g" to "kg" without data for "kg" is refused. With it, the saved price counts: 900 ×
// 1 / 2 = 450.
test('what is being saved wins, but a new unit needs its own conversion', () => {
  const known = { ...product, _design_fields: { unit_code: 'g' } };
  const saved = { retail_price: 900, unit_code: 'kg' };
  expect(() => fieldTexts({ product: known }, saved)).toThrow('单位已更改');
  const units = { kg: { conversion_factor: '1', unit_name: 'kg' } };
  expect(fieldTexts({ product: { ...known, specification: 2 }, units }, saved)).toMatchObject({
    final_price: '$ 900,00',
    fr3_unit_price: '$ 450,00 kg',
  });
});

// With a region, 1500 for 500 g is shown per 100 g as 300. The overriding 2 kg replace those 500
// g, which gives 750 per kg.
test('a shop’s own rule compares what is in the pack by now', () => {
  const context = { product: { ...product, retail_price: 1500 }, region: 'CABA' as const };
  expect(fieldTexts(context).fr3_unit_price).toBe('$ 300,00 x 100 g');
  expect(fieldTexts(context, { net_quantity: '2', net_unit: 'kg' }).fr3_unit_price).toBe('$ 750,00 kg');
});

const price = '$ 1.234,57';
// The formats read the number back out of a finished text and keep what follows it, such as "kg".
// A date like "03-07" isn't taken for a number and passes unchanged.
test.each<[Partial<TextObject>, string, string]>([
  [{}, price, price],
  [{ number_format: 'money_us' }, price, '$ 1,234.57'],
  [{ number_format: 'plain' }, price, '1234.57'],
  [{ number_format: 'plain' }, '$ 1.200,00', '1200'],
  [{ number_format: 'money_us' }, '$ 3.000,00 kg', '$ 3,000.00 kg'],
  [{ number_format: 'money_us' }, '500 gramos', '$ 500.00 gramos'],
  [{ number_format: 'money_us' }, '03-07', '03-07'],
  [{ currency_symbol: false }, price, '1.234,57'],
  [{ number_format: 'plain', currency_symbol: false }, price, '1234.57'],
  [{ number_format: 'plain', prefix: 'ARS ', suffix: ' c/u' }, price, 'ARS 1234.57 c/u'],
])('%o shows “%s” as “%s”', (look, text, shown) => {
  expect(objectText({ type: 'field', id: 'x', field: 'price', ...look }, { price: text })).toBe(shown);
});

test('a price that can’t be reckoned yet says what is missing', () => {
  // Returns a function, since `toThrow` has to make the call itself to catch the error.
  const show = (field: string) => () => objectText({ type: 'field', id: 'x', field }, textsOf({}));
  expect(show('fr3_unit_price')).toThrow('本机打印的税率或单位换算资料尚未就绪');
  expect(show('shelf')).toThrow('商品缺少价签字段：shelf');
});
