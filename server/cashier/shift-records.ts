import type { Database } from 'better-sqlite3';
import type { ShiftRecord, ShiftRecords } from '../../contract/cashier';
import type { Day } from '../../contract/values';
import { cashDifference, type Shift, shiftTotals } from '../checkout/shifts';
import { addDays, instantOf } from '../store/store-time';

interface NamedShift extends Shift {
  notes: string;
  cashier_name: string | null;
}

/** Of one day, the newest first. One that was never closed belongs to every day since. */
export function shiftsOfDay(db: Database, day: Day): ShiftRecords {
  const shifts = db
    .prepare<number[], NamedShift>(
      `SELECT s.*, c.name AS cashier_name FROM till_shifts s LEFT JOIN cashiers c ON c.id = s.cashier_id
       WHERE s.opened_at < ? AND (s.closed_at IS NULL OR s.closed_at >= ?) ORDER BY s.opened_at DESC LIMIT 100`,
    )
    .all(instantOf(addDays(day, 1)), instantOf(day));
  return { items: shifts.map((shift) => recordOf(db, shift)) };
}

function recordOf(db: Database, shift: NamedShift): ShiftRecord {
  const totals = shiftTotals(db, shift.id);
  const { closed_at, counted_cash_cents: counted } = shift;
  return {
    shift_id: shift.id,
    cashier_name: shift.cashier_name ?? '',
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
