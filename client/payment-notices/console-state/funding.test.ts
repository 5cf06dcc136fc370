/*
 * Checks which source of money `fundingCode` reads from the various shapes of a payment's facts,
 * including none at all.
 */
import { expect, test } from 'vitest';
import { type FundingFacts, fundingCode } from './funding';

// 'constructor' exists on every plain object by inheritance, so it shows that only the table's own
// keys count. An empty `payment_method` must fall through to `payment_method_id`.
test.each<[string, FundingFacts | null]>([
  ['credit_card', { funding_source: 'credit_card', method: 'debit_card' }],
  ['account_money', { funding_source: '', method: 'account_money' }],
  ['debit_card', { payment_type_id: 'debit_card' }],
  ['bank_account', { method: 'bank_transfer' }],
  ['bank_account', { method: 'unknown', provider_payment_type: 'bank_transfer' }],
  ['other_wallet', { funding_source: 'bank_transfer', payment_method: 'interop_transfer' }],
  ['other_wallet', { method: 'bank_account', payment_method: { id: 'interop_transfer' } }],
  ['other_wallet', { method: 'bank_account', payment_method: '', payment_method_id: 'interop_transfer' }],
  ['unknown', { method: 'pix' }],
  ['unknown', { method: 'constructor' }],
  ['unknown', {}],
  ['unknown', null],
])('the money came from %s: %o', (code, facts) => {
  expect(fundingCode(facts)).toBe(code);
});
