import type { PayrollPurchase } from '../../../contract/payroll-settlement';
import { clampNumber, payrollNumber } from './numbers';

/** What is kept from the wage for goods that were taken home. */
export function purchaseDeduction({ amount, discount }: PayrollPurchase, discountsEnabled = true): number {
  // In whole centavos and hundredths of a percent, halves are exact: several purchases don't lose a centavo each.
  const centavos = Math.round(payrollNumber(amount) * 100);
  const share = 10000 - (discountsEnabled ? Math.round(clampNumber(discount, 0, 100) * 100) : 0);
  return Math.round((centavos * share) / 10000) / 100;
}
