/*
 * Checks how an income is split into fee, taxes, rest and net, first by cases worked out by hand,
 * then by random ones. The opening tables pin the percentages, amounts and tax names that the
 * model and its rows are written with. Two groups then change single facts of one base payment,
 * without and with a refund, and look at what deductionsModel makes of it. The last group draws
 * payments from a seed and adds up their rows in BigInt, so that no rounding in the check itself
 * can hide a missing hundredth.
 */
import { describe, expect, test } from 'vitest';
import { chargeSources, type MPPaymentDetail } from '../../../contract/payment-notices';
import { Chance, seedOfTest } from '../../core/chance-under-test';
import { exactMoney, percentText } from './amounts';
import { deductionsModel } from './deductions';
import { type MoneyRow, moneySum, rowsBeforeRefund, rowsOfRefund } from './money-rows';
import { taxLabel } from './tax-names';

type Payment = Partial<MPPaymentDetail>;

const source = chargeSources.chargesDetails;
const tax = (amount_minor: number, name = 'Retención IIBB') => ({ name, source, amount_minor });
/**
 * 10,000 - 605 - 9000 leaves 395 that the fee doesn't explain. The cases below set the named taxes
 * against that rest.
 */
const income = (facts: Payment = {}): Payment => ({
  direction: 'income',
  status: 'approved',
  currency: 'ARS',
  amount_minor: 10_000,
  fee_minor: 605,
  net_minor: 9000,
  ...facts,
});

// Shares are rounded to four decimals and lose their trailing zeros. A whole of 0 or a part below
// 0 has no share at all, hence null and not 0%.
test.each([
  [605, 10_000, '6.05%'],
  [1, 3, '33.3333%'],
  [2, 3, '66.6667%'],
  [1, 8, '12.5%'],
  [0, 7, '0%'],
  [5, 0, null],
  [-1, 5, null],
  [Number.MAX_SAFE_INTEGER, Number.MAX_SAFE_INTEGER - 1, '100%'],
])('%s of %s is %s', (part, whole, text) => expect(percentText(part, whole)).toBe(text));

// Amounts are whole hundredths, so 1.5 is none, and a currency counts only in capitals. Whitespace
// is made plain before comparing, since formatted money may hold non-breaking spaces.
test.each([
  [123_450, 'ARS', '$ 1.234,50'],
  [Number.MAX_SAFE_INTEGER, 'ARS', '$ 90.071.992.547.409,91'],
  [5, 'USD', 'US$ 0,05'],
  [1.5, 'ARS', '待确认'],
  [100, 'ars', '币种待确认'],
])('%s %s is written %s', (minor, currency, text) =>
  expect(exactMoney(minor, currency).replace(/\s/g, ' ')).toBe(text),
);

test.each([
  ['Percepción IIBB - SIRCREB', '营业税预扣（IIBB · SIRCREB）'],
  ['RETENCION_SIRTAC', '营业税预扣（IIBB · SIRTAC）'],
  ['Ingresos Brutos Córdoba', '营业税预扣（IIBB）'],
  ['Retención IVA', '增值税预扣（IVA）'],
  ['Retención Ganancias', '所得税预扣（Ganancias）'],
  ['Impuesto a los Débitos y Créditos', '账户收支税预扣'],
  ['Privado', '其他税费预扣'],
])('%s is called %s', (name, label) => expect(taxLabel(name)).toBe(label));

describe('what was kept of an income', () => {
  const inferred = '其他扣款（待确认）';
  // With 300 named, 395 - 300 = 95 is added as a last, inferred line. With 500 named the rest is
  // -105: no line is added, and the model reports a discrepancy instead.
  test.each([
    ['more than the taxes named', [300], { lines: [300, 95], inferred: true, discrepancy: false }],
    ['less than the taxes named', [300, 200], { lines: [300, 200], inferred: false, discrepancy: true }],
    ['exactly the taxes named', [395], { lines: [395], inferred: false, discrepancy: false }],
  ])('%s', (_, taxes, expected) => {
    const model = deductionsModel(income({ tax_lines: taxes.map((amount) => tax(amount)) }));
    expect(model).toMatchObject({ residual: 395, inferred: expected.inferred, discrepancy: expected.discrepancy });
    expect(model?.lines.map(({ amount }) => amount)).toEqual(expected.lines);
    expect(model?.lines.some(({ label }) => label === inferred)).toBe(expected.inferred);
  });

  // The last case has valid amounts, but their sum passes the largest safe integer, so the whole
  // model is given up rather than shown with a wrong total.
  test.each([
    ['money paid out', { direction: 'expense' }],
    ['an unknown amount', { amount_minor: 0.5 }],
    ['taxes that no number can hold', { tax_lines: [tax(Number.MAX_SAFE_INTEGER), tax(1)] }],
  ] satisfies [string, Payment][])('nothing is worked out for %s', (_, facts) =>
    expect(deductionsModel(income(facts))).toBeNull(),
  );

  // fee_known outranks the amount: false hides even 605, and true makes 0 a real fee. Without the
  // flag, 0 counts as not told yet.
  test.each([
    [{ fee_known: false, fee_minor: 605 }, null],
    [{ fee_minor: 0 }, null],
    [{ fee_known: true, fee_minor: 0 }, 0],
  ] satisfies [Payment, number | null][])('a fee with %o is %s', (facts, fee) =>
    expect(deductionsModel(income(facts))?.fee).toBe(fee),
  );

  // A rate is shown only if it is written with a decimal point and is 100 at most; otherwise the
  // tax line stays and just its rate is null.
  test.each([
    ['3.5', '3.5%'],
    ['101', null],
    ['3,5', null],
  ])('the official rate %s is shown as %s', (official_rate_percent, rate) => {
    const model = deductionsModel(income({ tax_lines: [{ ...tax(300), official_rate_percent }] }));
    expect(model?.lines[0]?.officialRate).toBe(rate);
  });

  // These statuses return before fee and taxes are looked at. The net is 0 only where the payment
  // itself says 0.
  test('nothing is taken for a payment that failed, nor for certain that nothing arrived', () => {
    expect(deductionsModel(income({ status: 'rejected', net_minor: 0 }))).toMatchObject({ notCompleted: true, net: 0 });
    expect(deductionsModel(income({ status: 'cancelled', net_minor: null }))).toMatchObject({ net: null, lines: [] });
  });
});

describe('a refund of 40 on 100', () => {
  const charge = (kind: 'fee' | 'tax', original_minor: number, refunded_minor: number | null) => ({
    name: 'IVA',
    kind,
    source,
    original_minor,
    refunded_minor,
  });
  // Two fifths go back, of the charges too: 600 gives 240 and 100 gives 40. Before the refund
  // 10,000 - 600 - 100 = 9300 had come in; the change is -4000 + 240 + 40 = -3720, which leaves
  // 5580.
  const refunded = (facts: Payment = {}): Payment =>
    income({
      refunded_minor: 4000,
      fee_minor: 600,
      net_minor: 9300,
      financial_charges_complete: true,
      financial_charges: [charge('fee', 600, 240), charge('tax', 100, 40)],
      ...facts,
    });
  const unknown = { netBefore: null, change: null, netAfter: null, complete: false };

  // The net may be the one before the refund or the one after it; matching either confirms both.
  // One charge that isn't valid makes the whole list incomplete, so 601 back out of 600 leaves
  // every net unknown.
  test.each([
    ['told before it', {}, { netBefore: 9300, change: -3720, netAfter: 5580, complete: true, partial: true }],
    ['told after it', { net_minor: 5580 }, { netBefore: 9300, netAfter: 5580, complete: true }],
    ['that agrees with neither', { net_minor: 9000 }, { netBefore: null, netAfter: null, complete: false }],
    ['with charges missing', { financial_charges_complete: false }, unknown],
    ['of an unsure amount', { refunded_known: false }, { grossRefund: null, change: null, netAfter: null }],
    ['without the fee, which the charges tell', { fee_minor: null }, { fee: 600, netAfter: 5580 }],
    [
      'with a charge that gave back more than it took',
      { financial_charges: [charge('fee', 600, 601)] },
      { ...unknown, charges: [] },
    ],
  ] satisfies [string, Payment, object][])('and a net %s', (_, facts, expected) =>
    expect(deductionsModel(refunded(facts))?.refund).toMatchObject(expected),
  );
});

describe('10,000 random incomes', () => {
  const seed = seedOfTest();
  const chance = new Chance(seed);

  // One unknown row makes the whole sum unknown; counting it as 0 would let a wrong total pass.
  const sum = (rows: readonly MoneyRow[]): bigint | null =>
    rows.reduce<bigint | null>(
      (total, { minor }) => (total === null || minor === null ? null : total + BigInt(minor)),
      0n,
    );

  // Amounts stay within 10 ** 15, below the largest safe integer. The fee takes an eighth at most
  // and each of up to four taxes a twentieth, so what is kept can't exceed the amount.
  function draw(): Payment {
    const amount_minor = chance.whole(1, 10 ** chance.whole(1, 15));
    const share = (most: number): number => chance.whole(0, Math.floor(amount_minor / most));
    const fee = share(8);
    const taxes = Array.from({ length: chance.whole(0, 4) }, () => share(20));
    const refunded_minor = chance.happens(3) ? chance.whole(1, amount_minor) : 0;
    // Fee and taxes come back in proportion, which no decimal number can hold.
    const back = (amount: number): number => Number((BigInt(amount) * BigInt(refunded_minor)) / BigInt(amount_minor));
    const kept = [fee, ...taxes];
    const before = amount_minor - kept.reduce((total, one) => total + one, 0);
    // Each charge is rounded down by itself before adding, as the charges below are; rounding
    // their sum once could differ by some hundredths.
    const after = before - refunded_minor + kept.reduce((total, one) => total + back(one), 0);
    const unknown = <Value>(value: Value): Value | null => (chance.happens(8) ? null : value);
    return {
      direction: 'income',
      status: 'approved',
      amount_minor,
      refunded_minor,
      fee_minor: unknown(fee),
      fee_known: !chance.happens(10),
      net_minor: unknown(chance.happens(2) ? before : after),
      // The provider names some of the taxes, or one too many.
      tax_lines: taxes.slice(chance.happens(4) ? 1 : 0).map((amount) => tax(chance.happens(15) ? amount + 1 : amount)),
      financial_charges_complete: !chance.happens(8),
      financial_charges: kept.map((amount, place) => ({
        name: 'x',
        kind: place === 0 ? 'fee' : 'tax',
        source,
        original_minor: amount,
        refunded_minor: unknown(back(amount)),
      })),
    };
  }

  test(`what was kept and what arrived make up the amount, or the page says what isn't known (SEED=${seed})`, () => {
    const seen = { exact: 0, open: 0 };
    for (let count = 0; count < 10_000; count += 1) {
      const payment = draw();
      const model = deductionsModel(payment);
      if (!model) throw new Error('An income has a model.');
      // Goes into the failure messages, so that the payment at fault can be read there.
      const story = JSON.stringify(payment);
      for (const { amount, ratio } of model.lines) expectNearest(amount, model.gross, ratio, story);
      if (model.refund) {
        const rows = rowsBeforeRefund(model);
        // The last row is the result, not a part. Taking it out leaves in `rows` just what must
        // add up to it.
        const [netBefore] = rows.splice(-1);
        const changes = rowsOfRefund(model.refund, true);
        // The last two rows are the change and the net after it; what stays are the refund and the
        // credits.
        const [change, netAfter] = changes.splice(-2);
        if (netBefore?.minor != null) expect(sum(rows), story).toBe(BigInt(netBefore.minor));
        if (netAfter?.minor == null) seen.open += 1;
        else {
          seen.exact += 1;
          expect(sum(changes), story).toBe(BigInt(change?.minor ?? 0));
          expect(BigInt(netAfter.minor), story).toBe((sum(rows) ?? 0n) + (sum(changes) ?? 0n));
        }
        // The refund's rows have been checked above, and its notes aren't among those told apart
        // below.
        continue;
      }
      const { rows, total, note } = moneySum(payment, '', null);
      // A subtotal repeats the taxes above it: with taxes of 300 and 200 its -500 would be taken
      // away twice.
      const parts = rows.filter(({ kind }) => kind !== 'subtotal');
      // Only under these two notes do the rows claim to make up the net, the second time with the
      // help of the inferred line.
      if (note === '付款金额减去以上扣款，就是实收金额。' || note.includes('“其他扣款”')) {
        seen.exact += 1;
        expect(total.kind, story).toBe('net');
        expect(sum(parts), story).toBe(BigInt(total.minor ?? -1));
      } else {
        seen.open += 1;
        expect(note, story).toMatch(/还没有给出|对不上/);
      }
    }
    // Both outcomes must come up often, or the loop could pass with nearly every sum left open.
    expect(seen.exact).toBeGreaterThan(3000);
    expect(seen.open).toBeGreaterThan(1000);
  });

  /** The text is the fraction itself, off by half a unit of its last place at most. */
  function expectNearest(part: number, whole: number, ratio: string | null, story: string): void {
    // "6.05%" becomes 60,500 ten-thousandths of a percent: the decimals are padded to four places,
    // so "05" counts as 0500.
    const [units = '', decimals = ''] = (ratio ?? '').replace('%', '').split('.');
    const shown = BigInt(units) * 10_000n + BigInt(decimals.padEnd(4, '0'));
    // Multiplied out, so that nothing is divided. For 1 of 3, 2 * (333,333 * 3 - 1,000,000) = -2,
    // which lies within 3. The upper limit is included and the lower isn't, as halves are rounded
    // up.
    const off = 2n * (shown * BigInt(whole) - BigInt(part) * 1_000_000n);
    expect(off <= BigInt(whole) && off > -BigInt(whole), `${ratio} ${story}`).toBe(true);
  }
});
