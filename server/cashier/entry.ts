/*
 * Signs a cashier in at a till that has a connection. The till first reads a context with the
 * password key, the opening cash and the cashiers already occupied, then posts a password sealed
 * with that key. All that has to be awaited, such as opening the envelope and checking the
 * password, is done first, because a better-sqlite3 transaction can't wait for a promise. One
 * transaction then repeats an earlier answer, goes on with the device's open shift or opens a new
 * one. The rows in `till_entries` tie each sign-in to its shift, and taking over offline openings
 * relies on them too.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { shortestCashierPassword } from '../../contract/cashier';
import {
  type CashierAvailability,
  type CashierEntryContext,
  type CashierEntryResult,
  type CashierIdentity,
  entryRefusals,
  mostCash,
  type RosterQuery,
} from '../../contract/checkout';
import type { Id } from '../../contract/values';
import {
  findShift,
  openShift,
  openShiftOfDevice,
  openShifts,
  ownOpenShift,
  registerOfDevice,
  type Shift,
  shiftRecord,
} from '../checkout/shifts';
import { type Till, wayToPresentShop } from '../checkout/till';
import { isPassword } from '../core/passwords';
import type { StrangerLimits } from '../core/stranger-limits';
import type { SigningKey } from '../database/signing-key';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { type CashierRow, findByNumber, findCashier, openingCash, roster } from './cashiers';
import { sealedGrant } from './offline-grants';
import { openEnvelope, passwordKey } from './password-key';
import { newVerifier } from './verifiers';

/** What a till needs to know before somebody signs in at it. */
export async function entryContext(
  till: Till,
  query: Fields<keyof RosterQuery>,
  { signer, now }: { signer: SigningKey; now: number },
): Promise<CashierEntryContext> {
  const shift = ownOpenShift(till);
  const withList = query.flag('include_items');
  const offlineKey = query.optionalText('offline_key', { max: 1000 });
  // Without a key in the query, or while another account's shift is open on this device, there is
  // no grant, and the reply leaves the field out.
  const grant = offlineKey && sealedGrant(till, signer, offlineKey, now);
  return {
    resource_id: till.resourceId,
    actor_id: till.accountId,
    device_id: till.deviceId,
    password_key: await passwordKey(now),
    items: withList ? roster(till.db) : [],
    items_included: withList,
    list_required: false,
    supports_cashier_number: true,
    database_offline: !till.isConnected,
    cashier_availability: availability(till),
    ...(shift ? { current_shift: shiftRecord(till, shift) } : {}),
    opening_cash: openingCash(till),
    ...(grant ? { offline_grant_envelope: grant } : {}),
  };
}

function availability(till: Till): CashierAvailability {
  const shift = openShiftOfDevice(till);
  // Without an open shift this is false as well, so the lines below ask for `shift` too before
  // they call the drawer somebody else's. A replaced till is named as the reason before a taken
  // drawer.
  const isOwn = shift?.account_id === till.accountId;
  return {
    occupied_ids: openShifts(till.db).map(({ cashier_id }) => cashier_id),
    resume_id: shift && isOwn ? shift.cashier_id : null,
    blocked_reason: till.replaced
      ? till.replaced + wayToPresentShop
      : shift && !isOwn
        ? drawerTaken(till.db, shift)
        : '',
  };
}

/** Two shifts in one drawer could never be counted apart. */
function drawerTaken(db: Database, { cashier_id }: Shift): string {
  // The cashier's row may be gone while her shift is still open; the message then speaks of
  // another cashier in general.
  const name = findCashier(db, cashier_id)?.name ?? '其他收银员';
  return `${name}在这台设备上还没有交班，而且用的是另一个账号。请先用那个账号交班，或请店主代为交班。`;
}

export interface EntryRow {
  id: Id;
  shift_id: Id;
  cashier_id: number;
  device_id: Id;
  operation_id: Id;
}

/** Opens the cashier's shift at this till, or goes on with it. An answer that was lost is given again. */
export async function enterTill(
  till: Till,
  fields: Fields,
  { strangers, address, now }: { strangers: StrangerLimits; address: string; now: number },
): Promise<CashierEntryResult> {
  // Compared before anybody is looked up: the same cashier id could mean somebody else in another
  // database.
  if (fields.text('resource_id') !== till.resourceId)
    throw conflict('门店的商品数据库已更换，请重新打开收银。', 'DATABASE_CHANGED');
  const operationId = fields.text('operation_id', { max: 100 });
  const message = '请输入正确的开班底金。';
  const openingCents = fields.whole('opening_cash_cents', { min: 0, max: mostCash, message });
  const { reference, cashier: named } = namedCashier(till.db, fields);
  // Order and types have to be those the page sealed with. `openEnvelope` adds the key's id and
  // authenticates the JSON of it all, so cashier 3 with 500.00 gives `[…, operationId, 3, 50000,
  // keyId]`. An envelope moved to another cashier, device or amount doesn't open.
  const sealedFor = [till.resourceId, till.accountId, till.deviceId, operationId, reference, openingCents];
  const secrets = await openEnvelope(fields.record('password_envelope'), sealedFor, now);
  const password = secrets.secret('password');

  // Counted for the account: a new device would else have attempts of its own, and these passwords are short.
  const account = `cashier ${till.resourceId} ${named?.id ?? reference}`;
  // Both refusals are thrown inside the callback, so the limiter meets an unknown cashier just as
  // it meets a wrong password. Whoever is found counts by id, whether she was named by id or by
  // number.
  const cashier = await strangers.password({ address, account, knownDevice: till.accountId }, async () => {
    if (!named?.password_hash) throw noSuchCashier(named);
    if (!(await isPassword(password, named.password_hash))) throw invalidInput('密码不正确，请重新输入。', 'password');
    return named;
  });
  // Asked after the password, so that only somebody who knows it learns that the cashier is
  // disabled.
  if (cashier.disabled) throw invalidInput('这位收银员已停用，请联系店主。', 'cashier_id');
  noteLength(till.db, cashier, password);
  if (!cashier.offline_verifier) await keepVerifier(till.db, cashier, password);

  // `immediate` takes the write lock before the first read in `enter`. Otherwise another
  // connection could open a shift between the look for one and the insert.
  return till.db.transaction(() => enter(till, { operationId, cashier, openingCents }, now)).immediate();
}

/** Her owner is asked to renew a short one. */
function noteLength(db: Database, { id, password_hash, has_short_password }: CashierRow, password: string): void {
  if (has_short_password || password.length >= shortestCashierPassword) return;
  // If the password was changed while this one was being checked, the hash no longer matches, no
  // row is updated, and the new password isn't marked for the old one's length.
  db.prepare('UPDATE cashiers SET has_short_password = 1 WHERE id = ? AND password_hash = ?').run(id, password_hash);
}

/** The password may have been set before tills could work without a network, or changed this very moment. */
async function keepVerifier(db: Database, { id, password_hash }: CashierRow, password: string): Promise<void> {
  const verifier = await newVerifier(password);
  db.prepare('UPDATE cashiers SET offline_verifier = ? WHERE id = ? AND password_hash = ?').run(
    verifier,
    id,
    password_hash,
  );
}

/**
 * An id wins if both are sent. The prefix keeps the two ways apart: id 7 gives `7` and number 7
 * gives `number:7`, both in what the envelope is sealed for and in the count of attempts for an
 * unknown cashier.
 */
function namedCashier(db: Database, fields: Fields): { reference: string | number; cashier: CashierRow | undefined } {
  if (fields.has('cashier_id')) {
    const id = fields.whole('cashier_id', { min: 1 });
    return { reference: id, cashier: findCashier(db, id) };
  }
  const format = { pattern: /^\d{1,16}$/, message: '收银员编号是1到16位数字。' };
  const number = fields.text('cashier_number', format);
  return { reference: `number:${number}`, cashier: findByNumber(db, number) };
}

const noSuchCashier = (cashier: CashierRow | undefined) =>
  cashier
    ? invalidInput('这位收银员还没有密码，请店主先在收银员管理中设置。', 'password')
    : invalidInput('没有这位收银员，请核对编号。', 'cashier_number');

interface Entry {
  operationId: Id;
  cashier: CashierRow;
  openingCents: number;
}

/**
 * Needs the caller's transaction and a cashier whose password has been checked.
 */
function enter(till: Till, { operationId, cashier, openingCents }: Entry, now: number): CashierEntryResult {
  const { db, accountId, deviceId } = till;
  // Looked up before the device's shift is examined: a repeated request gets its answer even if
  // that shift has been closed since.
  const known = db
    .prepare<[Id, Id], EntryRow>('SELECT * FROM till_entries WHERE account_id = ? AND operation_id = ?')
    .get(accountId, operationId);
  if (known) return repeated(till, known, { cashier, openingCents });

  const present = openShiftOfDevice(till);
  if (present && present.account_id !== accountId)
    throw conflict(drawerTaken(db, present), entryRefusals.shiftConflict.code);
  if (present && present.cashier_id !== cashier.id)
    throw conflict('换人前，请先结束这台设备的当前班次。', entryRefusals.shiftConflict.code);
  // Going on with a shift must not change what its count starts from: one opened with 50,000 cents
  // refuses a sign-in that says 40,000.
  if (present && present.opening_cash_cents !== openingCents)
    throw conflict(
      '本班的收银底金已经登记，交班前不能更改。请重新读取收银员后再试。',
      entryRefusals.shiftConflict.code,
    );
  const registerCode = registerOfDevice(db, deviceId);
  const shift = present ?? openShift(till, { cashierId: cashier.id, registerCode, openingCash: openingCents }, now);

  // Ends what is still open on this device before the insert, so that a new sign-in, even to the
  // same shift, leaves one open entry there.
  db.prepare('UPDATE till_entries SET ended_at = ? WHERE device_id = ? AND ended_at IS NULL').run(now, deviceId);
  const id = randomUUID();
  db.prepare(
    `INSERT INTO till_entries (id, account_id, device_id, operation_id, shift_id, cashier_id, started_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
  ).run(id, accountId, deviceId, operationId, shift.id, cashier.id, now);
  return resultOf(till, id, shift, cashier);
}

function repeated(till: Till, known: EntryRow, { cashier, openingCents }: Omit<Entry, 'operationId'>) {
  const shift = findShift(till.db, known.shift_id);
  // If the shift is gone, its amount is undefined and equals no number, so this is false and
  // `resultOf` always gets a real shift.
  const isSame =
    shift?.opening_cash_cents === openingCents && known.cashier_id === cashier.id && known.device_id === till.deviceId;
  if (!isSame) throw conflict('同一次收银登录内容发生变化，请关闭后重新打开收银。', entryRefusals.changed.code);
  return resultOf(till, known.id, shift, cashier);
}

/**
 * Picks three fields by name: callers pass whole cashier rows, and the password hash and verifier
 * in them must not reach the reply. The amount is the shift's own, not the one in the request.
 */
export const resultOf = (
  till: Till,
  entryId: Id,
  shift: Shift,
  { id, number, name }: CashierIdentity,
): CashierEntryResult => ({
  entry_id: entryId,
  shift: shiftRecord(till, shift),
  cashier: { id, number, name },
  opening_cash_cents: shift.opening_cash_cents,
});
