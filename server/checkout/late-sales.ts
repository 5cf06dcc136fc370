import type { Id } from '../../contract/values';
import { conflict } from '../requests/errors';
import type { SentReceipt } from './receipt-input';
import { findShift, ownOpenShift, type Shift } from './shifts';
import type { Till } from './till';

interface ShiftOfSale {
  shift_id: Id | null;
  /** Nobody here knows its own: it's counted in the one that is open at this till, or else in the next. */
  of_lost_shift: 0 | 1;
}

/** The shift in whose drawer the cash lay when it was counted. Sales may come long afterwards. */
export function shiftOfSale(till: Till, sale: SentReceipt): ShiftOfSale {
  const shift = sale.shift_id === null ? undefined : findShift(till.db, sale.shift_id);
  if (shift) return { shift_id: isOfShift(till, sale, shift) ? shift.id : null, of_lost_shift: 0 };
  if (!isOfLostShift(till, sale)) return { shift_id: null, of_lost_shift: 0 };
  return { shift_id: ownOpenShift(till)?.id ?? sale.shift_id, of_lost_shift: 1 };
}

function isOfShift({ accountId, deviceId }: Till, sale: SentReceipt, shift: Shift): boolean {
  // Else anybody could change what a colleague must have in the drawer.
  if (shift.account_id !== accountId || shift.device_id !== deviceId)
    throw conflict('这张收银单据属于另一台收银台的班次，没有上传。', 'OTHER_SHIFT');
  if (shift.closed_at === null || Date.parse(sale.created_at) <= shift.closed_at) return true;
  // By the till's clock it was sold later. Either that is fast, or somebody else had closed the shift and the till hadn't heard.
  const unsent: Id[] = JSON.parse(shift.unsent_receipts);
  return unsent.includes(sale.client_receipt_id);
}

/**
 * A copy of the shop's data was put back that is older than the shift. Then the till hears that no shift is open, and sells on
 * without one, though somebody has signed in there.
 */
function isOfLostShift({ db }: Till, { shift_id, cashier_entry_id }: SentReceipt): boolean {
  if (shift_id !== null) return true;
  return cashier_entry_id !== null && !db.prepare('SELECT 1 FROM till_entries WHERE id = ?').get(cashier_entry_id);
}
