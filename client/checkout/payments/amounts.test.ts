/*
 * Pins down how typed amounts become cents and how a set of payments is judged against a total.
 * Totals and expected sums are whole cents, while the payments go in as the text a cashier types,
 * so each case runs the parsing as well as the sums. Fixed cases cover change, credit and the
 * refusals; a seeded random run checks the dollar conversion against separate exact arithmetic.
 */
import { expect, test } from 'vitest';
import { type PaymentMethod, paymentMethods } from '../../../contract/checkout';
import { Chance } from '../../core/chance-under-test';
import { Fraction } from '../../core/prices/exact-under-test';
import { methodPaymentAmounts, paymentAmounts } from './amounts';
import { strictPaymentCents } from './typed-amount';

/**
 * Enables every method but coupon, which lets a case try one that is switched off. What `extra`
 * holds is put on each of the entries, not just on the one that needs it.
 */
const pay = (total: number, payments: Partial<Record<PaymentMethod, string>>, extra: object = {}) =>
  methodPaymentAmounts(
    total,
    Object.entries(payments).map(([method, value]) => ({ method, value, ...extra })),
    paymentMethods.filter((method) => method !== 'coupon'),
  );

// With both separators present the last one marks the decimals. A single dot before three digits
// is refused, since it could be grouping or decimals. The two long amounts sit on either side of
// the largest safe integer.
test.each([
  ['1.234,56', 123_456],
  ['1,234.56', 123_456],
  ['1,5', 150],
  ['.5', 50],
  [' 12.50 ', 1250],
  ['', 0],
  ['90071992547409,91', Number.MAX_SAFE_INTEGER],
  ['90071992547409,92', Number.NaN],
  ['1.234', Number.NaN],
  ['-5', Number.NaN],
  ['$ 5', Number.NaN],
  ['5.', Number.NaN],
])('who types "%s" pays %d cents', (typed, cents) => {
  expect(strictPaymentCents(typed)).toBe(cents);
});

test('change comes out of the cash, and credit is nothing received', () => {
  // 12,00 is paid for 10,00, and the 2,00 of change fits into the 5,00 of cash.
  expect(pay(1000, { pesos: '5,00', qr: '7,00' })).toMatchObject({
    valid: true,
    paid: 1200,
    cash: 500,
    transfer: 700,
    difference: 200,
    received: 1000,
  });
  expect(pay(1000, { pesos: '4,00' })).toMatchObject({ valid: true, difference: -600, received: 400 });
  // 4,00 and 7,00 make 11,00, so 1,00 goes back; without the 7,00 owed, 3,00 stays in the till.
  const credit = pay(1000, { pesos: '4,00', fiado: '7,00' }, { customer_ref: ' 王阿姨 ' });
  expect(credit).toMatchObject({
    fiado: 700,
    difference: 100,
    received: 300,
    payments: [{}, { customer_ref: '王阿姨' }],
  });
});

test.each<[string, Partial<Record<PaymentMethod, string>>, object?]>([
  ['找零只能从比索现金里找', { qr: '12,00' }],
  ['金额不正确', { qr: '1.234' }],
  ['没有启用', { coupon: '1' }],
  ['填写美元汇率', { dollars: '1' }],
  ['汇率最多四位小数', { dollars: '1' }, { exchange_rate: '0.00005' }],
  ['汇率必须大于 0', { dollars: '1' }, { exchange_rate: '0' }],
  ['美元换算金额过大', { dollars: '90071992547409' }, { exchange_rate: '1000' }],
  ['付款合计过大', { pesos: '90071992547409', qr: '90071992547409' }],
  ['赊账必须填写顾客信息', { fiado: '1' }, { customer_ref: '   ' }],
  ['赊账必须填写顾客信息', { fiado: '1' }, { customer_ref: 'x'.repeat(129) }],
])('the cashier reads "%s" for %j', (message, payments, extra) => {
  expect(pay(1000, payments, extra)).toEqual({ valid: false, error: expect.stringContaining(message) });
});

// A zero amount is dropped before the other checks, but a repeated method is refused even when
// both are blank.
test('what is left at nothing needs no rate, no customer and no permission', () => {
  expect(pay(0, { dollars: '0', fiado: '', coupon: '0,00' })).toMatchObject({ valid: true, payments: [], paid: 0 });
  const twice = [0, 1].map(() => ({ method: 'qr', value: '' }));
  expect(methodPaymentAmounts(0, twice, paymentMethods).valid).toBe(false);
});

test('dollars are worth their rate to the cent', () => {
  const seed = 20_260_507;
  const chance = new Chance(seed);
  for (let round = 0; round < 500; round += 1) {
    const cents = chance.whole(1, 500_000);
    // Added zeros make six decimals, which must pass and come back as typed, because only
    // significant decimals count.
    const rate = `${chance.whole(0, 3000)}.${String(chance.whole(1, 9999)).padStart(4, '0')}${chance.oneOf(['', '00'])}`;
    const value = `${Math.trunc(cents / 100)},${String(cents % 100).padStart(2, '0')}`;
    const exchange_rate = chance.oneOf([rate, rate.replace('.', ',')]);
    const paid = methodPaymentAmounts(
      Number.MAX_SAFE_INTEGER,
      [{ method: 'dollars', value, exchange_rate }],
      paymentMethods,
    );
    expect(paid, `seed ${seed}: ${value} at ${rate}`).toMatchObject({
      payments: [{ amount_minor: cents, exchange_rate: rate }],
      paid: Number(Fraction.of(cents).times(rate).roundHalfUp()),
    });
  }
});

// 8 in cash and 5 online for 10,00 leaves 3,00 of change from the cash; 12 online exceeds the
// total and is refused.
test('tills that know two ways to pay give no change for what was paid online', () => {
  expect(paymentAmounts(1000, '8', '5')).toMatchObject({ valid: true, paid: 1300, difference: 300 });
  expect(paymentAmounts(1000, '', '12')).toMatchObject({ valid: false, paid: 1200, error: expect.any(String) });
  expect(paymentAmounts(1000, 'x', '')).toEqual({ valid: false, cash: Number.NaN, transfer: 0 });
});
