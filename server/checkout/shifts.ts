/*
 * Opens, finds, adds up and closes the shifts in till_shifts. A shift is open as long as its
 * closed_at is null, and openShift sees to it that a device and a cashier each have one at most,
 * for which its caller has to hold a transaction. The takings aren't stored with the shift:
 * shiftTotals adds them up from the receipts and payments that point to it. Closing compares the
 * cash part of that sum with what was counted.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import {
  type CashierShift,
  cashierRequired,
  entryRefusals,
  mostCash,
  type PaymentMethod,
  type ShiftClosingReply,
  type ShiftContext,
  type ShiftTotals,
} from '../../contract/checkout';
import type { Cents, Id } from '../../contract/values';
import { conflict, notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import type { Till } from './till';

export interface Shift {
  id: Id;
  account_id: Id;
  device_id: Id;
  device_name: string;
  cashier_id: number;
  register_code: string;
  opening_cash_cents: Cents;
  opened_at: number;
  closed_at: number | null;
  /**
   * Null until the shift is closed. From then on closeShift takes a repeated request for the same
   * one if it names this amount.
   */
  counted_cash_cents: Cents | null;
  /** A JSON list of sales that the till still had to send when it was closed. */
  unsent_receipts: string;
}

/** Of phones and computers that were never given a number of their own. */
const usualRegister = '98';

export const findShift = (db: Database, id: Id): Shift | undefined =>
  db.prepare<[Id], Shift>('SELECT * FROM till_shifts WHERE id = ?').get(id);

/** Whoever opened it: a drawer has one shift at a time. */
export const openShiftOfDevice = ({ db, deviceId }: Till): Shift | undefined =>
  db.prepare<[Id], Shift>('SELECT * FROM till_shifts WHERE device_id = ? AND closed_at IS NULL').get(deviceId);

export const openShifts = (db: Database): Shift[] =>
  db.prepare<[], Shift>('SELECT * FROM till_shifts WHERE closed_at IS NULL ORDER BY opened_at').all();

/**
 * Another account's shift may be open in this drawer. It then counts as none here, though
 * openShift still refuses to open a second.
 */
export function ownOpenShift(till: Till): Shift | undefined {
  const shift = openShiftOfDevice(till);
  return shift?.account_id === till.accountId ? shift : undefined;
}

/** The number that this device had last. */
export const registerOfDevice = (db: Database, deviceId: Id): string =>
  db
    .prepare<[Id], string>('SELECT register_code FROM till_shifts WHERE device_id = ? ORDER BY opened_at DESC LIMIT 1')
    .pluck()
    .get(deviceId) ?? usualRegister;

export const shiftRecord = (till: Till, shift: Shift): CashierShift => ({
  id: shift.id,
  resource_id: till.resourceId,
  user_id: shift.account_id,
  device_id: shift.device_id,
  store_id: till.storeId,
  register_code: shift.register_code,
  opening_cash_cents: shift.opening_cash_cents,
  status: shift.closed_at === null ? 'open' : 'closed',
  opened_at: new Date(shift.opened_at).toISOString(),
});

interface NewShift {
  /** Of one that was opened without a network. */
  id?: Id;
  cashierId: number;
  registerCode: string;
  openingCash: Cents;
}

/** Within a transaction. A cashier has one shift at a time, and so has a device. */
export function openShift(
  till: Till,
  { id = randomUUID(), cashierId, registerCode, openingCash }: NewShift,
  now: number,
): Shift {
  // Looks at the device alone, so a shift that somebody else left open here stands in the way too.
  if (openShiftOfDevice(till)) throw conflict('当前员工或收银台已有活动班次，请先交班。', entryRefusals.shiftOpen.code);
  refuseIfAtWork(till.db, cashierId);
  // Returned as it is, without reading the row back. The insert doesn't name the last three
  // fields, so they have to agree with what the table fills in for them.
  const shift: Shift = {
    id,
    account_id: till.accountId,
    device_id: till.deviceId,
    device_name: till.deviceName,
    cashier_id: cashierId,
    register_code: registerCode,
    opening_cash_cents: openingCash,
    opened_at: now,
    closed_at: null,
    counted_cash_cents: null,
    unsent_receipts: '[]',
  };
  till.db
    .prepare(
      `INSERT INTO till_shifts (id, account_id, device_id, device_name, cashier_id, register_code, opening_cash_cents, opened_at)
       VALUES (@id, @account_id, @device_id, @device_name, @cashier_id, @register_code, @opening_cash_cents, @opened_at)`,
    )
    .run(shift);
  // Their cash lies in this drawer.
  till.db
    .prepare(
      `UPDATE till_receipts SET shift_id = @id
       WHERE of_lost_shift AND device_id = @device_id AND account_id = @account_id
         AND NOT EXISTS (SELECT 1 FROM till_shifts WHERE id = till_receipts.shift_id)`,
    )
    .run(shift);
  // Receipts of a lost shift that this device and account had sent now count in this shift's
  // totals. Those whose own shift exists have stayed where they were.
  return shift;
}

function refuseIfAtWork(db: Database, cashierId: number): void {
  // Searches the open shifts of the whole store, whichever device or account they belong to, so
  // that the message can name the device.
  const shift = openShifts(db).find(({ cashier_id }) => cashier_id === cashierId);
  if (shift)
    throw conflict(
      `这位收银员已在另一台设备开班（${shift.device_name}），请先在那里交班。`,
      entryRefusals.cashierAtWork.code,
    );
}

/** Opened from the shift's own page, by the cashier who signed in here last. */
export function openNextShift(till: Till, fields: Fields, now: number): CashierShift {
  // Takes the newest entry by this account on this device and nothing older: if that cashier is
  // disabled, the shift is refused even if an earlier one could still work.
  const last = till.db
    .prepare<[Id, Id], { cashierId: number; disabled: 0 | 1 }>(
      `SELECT c.id AS cashierId, c.disabled FROM till_entries e JOIN cashiers c ON c.id = e.cashier_id
       WHERE e.device_id = ? AND e.account_id = ? ORDER BY e.started_at DESC LIMIT 1`,
    )
    .get(till.deviceId, till.accountId);
  if (!last || last.disabled) throw conflict('请先登录收银员，再开始收银班次。', cashierRequired);
  const { cashierId } = last;
  const registerCode = fields.text('register_code', {
    max: 20,
    pattern: /^[\dA-Za-z]+$/,
    message: '收银台编号只能填数字和字母。',
  });
  const openingCash = readPesos(fields, 'opening_cash');
  // Immediate, so that no other connection can open a shift between openShift's checks and its
  // insert.
  const open = till.db.transaction(() => openShift(till, { cashierId, registerCode, openingCash }, now));
  return shiftRecord(till, open.immediate());
}

/**
 * The till sends whole pesos with decimals, the tables hold cents. Rounding is needed, as 1.15 *
 * 100 gives 114.99…; the limit is kept in cents and divided for the check.
 */
function readPesos(fields: Fields, name: string): Cents {
  const message = '请输入正确的金额，不能小于零。';
  return Math.round(fields.number(name, { min: 0, max: mostCash / 100, message }) * 100);
}

export function shiftTotals(db: Database, shiftId: Id): ShiftTotals {
  // Gives a row for each method that was used in the shift; a method without payments has none.
  const totals = db
    .prepare<[Id], { method: PaymentMethod; equivalent_cents: Cents; amount_minor: number }>(
      `SELECT p.method, sum(p.equivalent_cents) AS equivalent_cents, sum(p.amount_minor) AS amount_minor
       FROM till_receipts r JOIN till_payments p ON p.receipt_id = r.id WHERE r.shift_id = ? GROUP BY p.method`,
    )
    .all(shiftId);
  // The missing row of an unused method counts as zero.
  const of = (method: PaymentMethod): Cents => totals.find((total) => total.method === method)?.equivalent_cents ?? 0;
  const all = totals.reduce((sum, total) => sum + total.equivalent_cents, 0);
  // Counted apart from the payments: joined with them, a sale paid in two ways would appear twice
  // and one without payments not at all.
  const count = db.prepare<[Id], number>('SELECT count(*) FROM till_receipts WHERE shift_id = ?').pluck();
  // With 500 in pesos, 300 by QR and 200 on credit, all is 1000 and other_received is 300. Dollars
  // also show their own amount, since their worth in pesos doesn't tell how many lie in the
  // drawer.
  return {
    current_cash_sales_cents: of('pesos'),
    cash_sales_cents: of('pesos'),
    other_received_cents: all - of('pesos') - of('fiado'),
    fiado_cents: of('fiado'),
    receipt_count: count.get(shiftId) ?? 0,
    payment_method_totals: Object.fromEntries(
      totals.map(({ method, equivalent_cents, amount_minor }) => [
        method,
        { equivalent_cents, ...(method === 'dollars' ? { amount_minor } : {}) },
      ]),
    ),
  };
}

export function shiftContext(till: Till): ShiftContext {
  const shift = ownOpenShift(till);
  // Undefined without an own open shift, which leaves both codes below empty while the register is
  // still named.
  const number = shift && cashierNumber(till.db, shift.cashier_id);
  return {
    requires_open_shift: !till.isManager,
    resource: { id: till.resourceId },
    store_id: till.storeId,
    user_id: till.accountId,
    staff: {
      register_code: registerOfDevice(till.db, till.deviceId),
      operator_code: number ?? '',
      cashier_code: number ?? '',
    },
    shift: shift ? { ...shiftRecord(till, shift), ...shiftTotals(till.db, shift.id) } : null,
  };
}

const cashierNumber = (db: Database, id: number): string | undefined =>
  db.prepare<[number], string>('SELECT number FROM cashiers WHERE id = ?').pluck().get(id);

/**
 * By whoever works in it; owner and managers may close any, so that nobody's forgotten shift keeps a till shut. An answer
 * that was lost is given again.
 */
export function closeShift(till: Till, id: Id, fields: Fields, now: number): ShiftClosingReply {
  const shift = findShift(till.db, id);
  // Both have to match: the same account on another device doesn't own the shift, and needs a
  // manager's rights to close it.
  const isOwn = shift?.account_id === till.accountId && shift.device_id === till.deviceId;
  if (!shift || !(isOwn || till.isManager)) throw notFound('没有找到这个班次。');
  // Read before the state is looked at, so a repeated request needs the counted cash as well.
  const counted = readPesos(fields, 'counted_cash');
  const notes = fields.optionalText('notes', { max: 500 }) ?? '';
  const unsent = fields.has('unsent_receipts') ? fields.texts('unsent_receipts') : [];
  // The same amount again is taken for a repeat of a lost answer and gets one; another amount
  // would change a finished count.
  if (shift.closed_at !== null && shift.counted_cash_cents !== counted)
    throw conflict('本班已经交过班，不能再改实点现金。', 'SHIFT_CLOSED');
  if (shift.closed_at === null) {
    // The shift and the entries that belong to it end together, at the same instant.
    till.db.transaction(() => {
      till.db
        .prepare(
          'UPDATE till_shifts SET closed_at = ?, counted_cash_cents = ?, notes = ?, unsent_receipts = ? WHERE id = ?',
        )
        .run(now, counted, notes, JSON.stringify(unsent), id);
      // Entries that ended earlier keep their own time.
      till.db.prepare('UPDATE till_entries SET ended_at = ? WHERE shift_id = ? AND ended_at IS NULL').run(now, id);
    })();
  }
  // Reached by the first request and by repeats, with the totals as they stand now. The shift was
  // read before it was closed, which does no harm: just its opening cash is used.
  return { shift: { difference_cents: cashDifference(shift, shiftTotals(till.db, id), counted) } };
}

/**
 * Below zero if cash is missing: 150000 counted, 100000 at the opening and 60000 of cash sales
 * give -10000. Other ways of paying don't enter into it.
 */
export const cashDifference = (shift: Shift, totals: ShiftTotals, counted: Cents): Cents =>
  counted - shift.opening_cash_cents - totals.current_cash_sales_cents;
