import {
  type CashierDeletions,
  type CashierSales,
  cashierPaths,
  type ShiftRecord,
  type ShiftRecords,
} from '../../../contract/cashier';
import type { Cents } from '../../../contract/values';
import { money } from '../../ui/numbers/amounts';
import { cashDifference } from '../../ui/numbers/cash-difference';
import { read } from '../requests';

/** What the cashiers did on one day: sold, counted at the end of a shift, took out of orders. */
export interface Day {
  sales: CashierSales['items'];
  shifts: ShiftRecords['items'];
  deletions: CashierDeletions['items'];
}

/** In the shop, whatever the device's clock says. */
export async function readDay(date: string): Promise<Day> {
  const ofDay = `?day=${encodeURIComponent(date)}`;
  const [sales, shifts, deletions] = await Promise.all([
    read<CashierSales>(cashierPaths.sales + ofDay),
    read<ShiftRecords>(cashierPaths.shiftRecords + ofDay),
    read<CashierDeletions>(cashierPaths.deletions + ofDay),
  ]);
  return { sales: sales.items, shifts: shifts.items, deletions: deletions.items };
}

export function dayOf({ sales, shifts, deletions }: Day, cashier: number) {
  const sold = sales.find(({ cashier_id }) => cashier_id === cashier);
  return {
    gist: sold ? `${sold.receipt_count} 笔，共 ${money(sold.sales_cents / 100)}` : '没有收款',
    shifts: shifts.filter(({ cashier_id }) => cashier_id === cashier),
    deletions: deletions.filter(({ cashier_id }) => cashier_id === cashier),
  };
}

/** Of all shifts that were counted: what is missing in one isn't made good by another. */
export function differencesOf(shifts: readonly ShiftRecord[]): Cents[] {
  const counted = shifts.flatMap(({ difference_cents }) => difference_cents ?? []);
  const wrong = counted.filter((cents) => cents !== 0);
  return wrong.length > 0 ? wrong : counted.slice(0, 1);
}

export const deletionsText = ({ length }: readonly unknown[]): string => (length > 0 ? `删除 ${length} 次` : '');

/** The whole day of one cashier in a line. */
export function dayLine(day: Day, cashier: number): string {
  const { gist, shifts, deletions } = dayOf(day, cashier);
  return [gist, ...differencesOf(shifts).map(cashDifference), deletionsText(deletions)].filter(Boolean).join('，');
}
