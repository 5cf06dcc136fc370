import type { SalesAmounts } from '../../../contract/sales';
import type { PaymentShare } from '../published';
import { currencyOf, paymentColumns, shortLabel } from './columns';

/** Dollars count in pesos only at a rate that is sure. */
function inPesos(code: string, amount: number, { usd_equivalent_amount, usd_rate_verified }: SalesAmounts) {
  if (code !== 'dollars') return amount;
  return usd_rate_verified === true && Number.isFinite(usd_equivalent_amount) ? usd_equivalent_amount : null;
}

/** What was paid in which way, the most first; what nobody knows in pesos comes last. */
export function paymentBreakdown(amounts: SalesAmounts | null | undefined): PaymentShare[] {
  if (!amounts) return [];
  const used = paymentColumns.flatMap((column): PaymentShare[] => {
    const amount = Number(amounts[column.field]);
    if (!Number.isFinite(amount) || amount === 0) return [];
    const { code } = column;
    const ars = inPesos(code, amount, amounts);
    return [{ code, label: shortLabel(column), amount, ars, currency: currencyOf(code) }];
  });
  const rank = ({ ars }: PaymentShare): number => ars ?? Number.NEGATIVE_INFINITY;
  // Equal ones keep their order, two unknown ones too.
  return used.sort((a, b) => (rank(a) === rank(b) ? 0 : rank(b) - rank(a)));
}
