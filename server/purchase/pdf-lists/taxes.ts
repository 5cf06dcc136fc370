import type { TaxMode } from '../../../contract/price-lists';

/** What one pays for a price of the list. A ten-thousandth of a peso is exact enough, and no binary noise. */
export function withTaxes(price: number, { tax_mode, tax_rate }: { tax_mode: TaxMode; tax_rate: number }): number {
  return tax_mode === 'excluded' ? Math.round(price * (1 + tax_rate) * 10_000) / 10_000 : price;
}
