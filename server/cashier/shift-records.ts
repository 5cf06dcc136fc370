/*
 * Answers two questions about one store day: which till shifts touched it, and what each cashier
 * sold. Shifts are bounded by instants made from the day, sales by the day values themselves; both
 * take the start of the day in and leave the start of the next out.
 */
import type { Database } from 'better-sqlite3';
import type { CashierSales, ShiftRecord, ShiftRecords } from '../../contract/cashier';
import type { Day } from '../../contract/values';
import { cashDifference, type Shift, shiftTotals } from '../checkout/shifts';
import { addDays, instantOf } from '../store/store-time';

interface NotedShift extends Shift {
  notes: string;
}

/** Of one day, the newest first. One that was never closed belongs to every day since. */
export function shiftsOfDay(db: Database, day: Day): ShiftRecords {
  // A shift counts when it overlaps the day, so one open from 22:00 on Monday to 02:00 on Tuesday
  // is listed under both. Past 100 shifts, the earliest opened are dropped.
  const shifts = db
    .prepare<number[], NotedShift>(
      `SELECT * FROM till_shifts WHERE opened_at < ? AND (closed_at IS NULL OR closed_at >= ?)
       ORDER BY opened_at DESC LIMIT 100`,
    )
    .all(instantOf(addDays(day, 1)), instantOf(day));
  return { items: shifts.map((shift) => recordOf(db, shift)) };
}

function recordOf(db: Database, shift: NotedShift): ShiftRecord {
  const totals = shiftTotals(db, shift.id);
  // Null until the cash is counted, and the difference then stays null too, so it isn't read as an
  // exact 0.
  const { closed_at, counted_cash_cents: counted } = shift;
  return {
    shift_id: shift.id,
    cashier_id: shift.cashier_id,
    device_name: shift.device_name,
    register_code: shift.register_code,
    opened_at: new Date(shift.opened_at).toISOString(),
    closed_at: closed_at === null ? null : new Date(closed_at).toISOString(),
    receipt_count: totals.receipt_count,
    sales_cents: totals.cash_sales_cents + totals.other_received_cents + totals.fiado_cents,
    difference_cents: counted === null ? null : cashDifference(shift, totals, counted),
    notes: shift.notes,
  };
}

export const salesOfDay = (db: Database, day: Day): CashierSales => ({
  items: db
    .prepare<[Day, Day], CashierSales['items'][number]>(
      `SELECT cashier_id, count(*) AS receipt_count, sum(amount_cents) AS sales_cents FROM sales
       WHERE sold_at >= ? AND sold_at < ? GROUP BY cashier_id`,
    )
    .all(day, addDays(day, 1)),
});
