import type { Database } from 'better-sqlite3';
import type { TaxOutput, TaxTrend } from '../../../contract/sales';
import type { Month } from '../../../contract/values';
import { type TaxedSales, taxedSales } from '../../store/sales/sums';
import { storeDay } from '../../store/store-time';
import { lastDayOf, monthAfter, monthsBetween } from '../range';

/** Of a month that still runs, up to today. */
export function taxedDays(month: Month, now: number): Pick<TaxOutput, 'month' | 'start_date' | 'end_date'> {
  const today = storeDay(now);
  return { month, start_date: `${month}-01`, end_date: today.startsWith(month) ? today : lastDayOf(month) };
}

/** What the shop sold in a month, and the IVA in it. */
export function taxOutput(db: Database, { month, now }: { month: Month; now: number }): TaxOutput {
  const days = taxedDays(month, now);
  const sales = taxedSales(db, days.start_date, days.end_date);
  const total = sales.reduce((sum, { amount_cents }) => sum + amount_cents, 0) / 100;
  return { ...days, outbound: { total_amount: total, tax_amount: taxIn(sales), invoice_total: total } };
}

/** The IVA of this month and the eleven before it. */
export function taxTrend(db: Database, now: number): TaxTrend {
  const today = storeDay(now);
  const first = `${monthAfter(today.slice(0, 7), -11)}-01`;
  const sales = taxedSales(db, first, today);
  const taxOf = (month: Month): number => taxIn(sales.filter(({ day }) => day.startsWith(month)));
  return { points: monthsBetween(first, today).map((month) => ({ month, tax_amount: taxOf(month) })) };
}

/** Prices contain their tax: 21 of every 121 pesos. Rounded once, or the cents of a month's days would add up. */
function taxIn(sales: readonly TaxedSales[]): number {
  const cents = sales.reduce(
    (sum, { amount_cents, tax_rate_bp }) => sum + (amount_cents * tax_rate_bp) / (10_000 + tax_rate_bp),
    0,
  );
  return Math.round(cents) / 100;
}
