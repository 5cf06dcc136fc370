/*
 * Checks inOrder on receipts with missing values, a tie and names that differ in case and accent,
 * and on the order by ways of paying.
 */
import { describe, expect, test, vi } from 'vitest';
import { inOrder } from './order';

describe('receipts in order', () => {
  const documents = [
    { receipt_no: '1', operator: '7', operator_name: 'Ana 10', sale_amount: 900, sold_at: '2026-03-02 10:00:00' },
    { receipt_no: '2', operator: '8', operator_name: '', sale_amount: null, sold_at: '' },
    { receipt_no: '3', operator: '9', operator_name: 'ana 9', sale_amount: 1000, sold_at: '2026-03-01 23:59:59' },
    { receipt_no: '4', operator: '9', operator_name: 'Ána 9', sale_amount: 900, sold_at: '2026-03-02 09:00:00' },
  ];

  // By amount downwards, 1 and 4 tie at 900 and stay in that order, which turning round a sorted
  // list would break. By operator, 2 has no name and goes by its "8", then come the two 9s as
  // equals, then "Ana 10", since 9 is less than 10 as a number.
  test.each([
    ['sale_amount', 'asc', '1432'],
    ['sale_amount', 'desc', '3142'],
    ['sold_at', 'desc', '1432'],
    ['sold_at', 'asc', '3412'],
    ['operator', 'asc', '2341'],
  ] as const)('by %s %s: the empty ones last, equals as they came', (key, direction, expected) => {
    const sorted = inOrder('documents', documents, { key, direction });
    expect(sorted.map(({ receipt_no }) => receipt_no).join('')).toBe(expected);
  });

  test('by payment: those that were paid in the same ways stand together', () => {
    const share = (label: string, amount = 1) => ({ code: label, label, amount, ars: amount, currency: 'ARS' });
    const paid: Record<string, ReturnType<typeof share>[]> = {
      1: [share('转账'), share('Pesos')],
      2: [share('Pesos'), share('转账', 0)],
      3: [share('Pesos'), share('转账')],
    };
    const breakdown = ({ receipt_no = '' }: { receipt_no?: string }) => paid[receipt_no] ?? [];
    vi.stubGlobal('window', { VarnoSalesPayments: { breakdown } });
    const sorted = inOrder('documents', documents.slice(0, 3), { key: 'payments', direction: 'asc' });
    // 1 and 3 both read "Pesos、转账" once their labels are sorted; the share of 0 leaves 2 with
    // "Pesos", which stands first.
    expect(sorted.map(({ receipt_no }) => receipt_no)).toEqual(['2', '1', '3']);
    vi.unstubAllGlobals();
  });
});
