import { expect, test } from 'vitest';
import { readBatchDecimal } from '../../../catalog/batch-changes-fields/decimals';
import { strictPaymentCents } from '../../../checkout/payments/typed-amount';
import { parseMoney } from '../../../checkout/session/typed-money';
import { parseMoneyText } from '../../../editor/numbers/money-text';
import { groupedAmount } from '../../../payroll/rules/typed-numbers';
import { input } from '../../../purchase/dollars/arithmetic';
import { receiptAmount } from '../../../sales/document-filters/amount';
import { parseBoxCalculatorNumber } from '../../../tools/box-numbers/typed';
import { normalizeInput, parseCustomCalculatorNumber } from '../../../tools/custom-numbers/texts';
import { groupTypedAmount, parseDolarAmount } from '../../../tools/rates/amounts';
import { parseNumber, plainDecimal } from '../../../ui/numbers/argentine-numbers';

/** An amount means the same wherever it is typed. */
const meanings = {
  '0.750': 0.75,
  '1.460': 1460,
  '1,460': 1.46,
  '1.460,50': 1460.5,
  '850.000': 850_000,
  '12,5': 12.5,
  '12，5': 12.5,
  '12。5': 12.5,
  '１.４６０': 1460,
  '$ 1.234.567,89': 1_234_567.89,
  '-3': -3,
};
type Typed = keyof typeof meanings;

const orNull = (read: () => number | null): number | null => {
  try {
    const number = read();
    return Number.isNaN(number) ? null : number;
  } catch {
    return null;
  }
};
const fractionOf = (fraction: { n: bigint; d: bigint } | null): number | null =>
  fraction && Number(fraction.n) / Number(fraction.d);

/** A field that writes commas between its thousands reads them so, too. */
const ownCommas = { '1,460': 1460 };
/** Only key by key does it hear of a comma before decimals. */
const commasGroup = { ...ownCommas, '12,5': 125, '12，5': 125 };
/** A calculator may be fed with anything: a single mark always divides. */
const markDivides = { '1.460': 1.46, '１.４６０': 1.46, '850.000': 850 };

const readers: [
  name: string,
  read: (typed: string) => number | null,
  exceptions: Partial<Record<Typed, number | null>>,
][] = [
  ['on the phone, in offers and at the cashiers’ float', parseNumber, {}],
  ['at the till', parseMoney, {}],
  // Two decimals at most are prices there, so that more digits behind a comma are thousands.
  ['in the editor on the computer', parseMoneyText, { '1,460': 1460 }],
  ['in prices by the hundred', (typed) => Number(readBatchDecimal(typed)), {}],
  // Nobody pays less than nothing, nor parts of a cent.
  [
    'in a payment',
    (typed) => strictPaymentCents(plainDecimal(typed)) / 100,
    { '0.750': null, '1,460': null, '-3': null },
  ],
  // A dollar price is never negative.
  ['in dollars', (typed) => fractionOf(input(typed)), { '-3': null }],
  [
    'as a wage',
    (typed) => Number(groupedAmount(groupTypedAmount(typed).text).replaceAll(',', '')),
    { ...commasGroup, '-3': 3 },
  ],
  // What is looked for is a sum on a receipt, to the cent.
  ['when receipts are looked for', (typed) => Number(receiptAmount(typed)), { '0.750': null, '1,460': null }],
  ['in the box calculator', parseBoxCalculatorNumber, markDivides],
  ['in the own calculator', (typed) => fractionOf(parseCustomCalculatorNumber(normalizeInput(typed))), markDivides],
  [
    'at the exchange rates',
    (typed) => parseDolarAmount(groupTypedAmount(typed).text),
    { ...markDivides, ...commasGroup, '-3': 3 },
  ],
];

test.each(readers)('typed %s, an amount means what it means everywhere', (_, read, exceptions) => {
  const heard = Object.fromEntries(Object.keys(meanings).map((typed) => [typed, orNull(() => read(typed))]));
  expect(heard).toEqual({ ...meanings, ...exceptions });
});
