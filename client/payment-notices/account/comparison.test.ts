/*
 * Checks the matching of payments with sales documents through its public function. Each case
 * lists only what differs from a standard payment and a standard document, and expects one pair
 * per compared payment: the receipt number found, or null, and the count of possible documents.
 */
import { expect, test } from 'vitest';
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import type { SalesDocument } from '../../../contract/sales';
import { matchDocuments } from './comparison';

/**
 * Stands for 1500.00 ARS at 15:00 UTC, which is 12:00 at -03:00, so it fits the standard document
 * below in amount and time until a case changes one of them.
 */
const payment = (changes: Partial<MPPaymentRecord>) =>
  ({
    id: '1',
    status: 'approved',
    direction: 'income',
    amount_minor: 150_000,
    currency: 'ARS',
    timestamp: '2026-03-09T15:00:00Z',
    external_reference: '',
    ...changes,
  }) as MPPaymentRecord;

const document = (changes: Partial<SalesDocument>) =>
  ({ receipt_no: 'A-1', id: '9', sale_amount: 1500, sold_at: '2026-03-09 12:00:00', ...changes }) as SalesDocument;

/** Of each payment: the receipt that it names, and how many could belong to it. */
const proposals = (payments: Partial<MPPaymentRecord>[], documents: Partial<SalesDocument>[]) =>
  matchDocuments(payments.map(payment), documents.map(document)).map(({ candidate, possible }) => [
    candidate?.receipt_no ?? null,
    possible,
  ]);

// Some rows sit right on a limit. 14:54:59 is 301 seconds from the sale, one more than the 300
// allowed. 1.15 * 100 gives slightly less than 115 and matches only once rounded. A sale at
// 15:00:00 without a zone means 18:00 UTC, three hours off.
test.each([
  [
    'the same amount at the same time is a possibility only, and stays one',
    [{}, { timestamp: '2026-03-09T15:05:00Z' }],
    [{}],
    [
      [null, 1],
      [null, 1],
    ],
  ],
  [
    'five minutes are close, a second more isn’t',
    [{ timestamp: '2026-03-09T14:55:00Z' }, { timestamp: '2026-03-09T14:54:59Z' }],
    [{}],
    [
      [null, 1],
      [null, 0],
    ],
  ],
  [
    'a named receipt belongs to the first that names it, whatever its amount',
    [{ external_reference: 'A-1', amount_minor: 5 }, { external_reference: 'A-1' }, {}],
    [{}],
    [
      ['A-1', 1],
      [null, 0],
      [null, 0],
    ],
  ],
  ['two receipts of one number are no answer', [{ external_reference: 'A-1' }], [{}, {}], [[null, 2]]],
  [
    'other money matches by its reference alone',
    [{ currency: 'USD' }, { currency: 'USD', external_reference: 'A-1' }],
    [{}],
    [
      [null, 0],
      ['A-1', 1],
    ],
  ],
  [
    'a receipt may tell its zone itself',
    [{}],
    [{ sold_at: '2026-03-09T15:00:00Z' }, { sold_at: '2026-03-09T15:00:00' }],
    [[null, 1]],
  ],
  [
    'cents that a computer can’t write exactly are the same cents',
    [{ amount_minor: 115 }],
    [{ sale_amount: 1.15 }],
    [[null, 1]],
  ],
  ['what was refused or paid out isn’t compared', [{ status: 'rejected' }, { direction: 'expense' }], [{}], []],
] as const)('%s', (_what, payments, documents, expected) => {
  // `as const` makes the rows readonly, so they are copied into the plain arrays that `proposals`
  // takes.
  expect(proposals([...payments], [...documents])).toEqual(expected);
});
