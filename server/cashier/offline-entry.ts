import { type CashierEntryResult, entryRefusals, mostCash } from '../../contract/checkout';
import type { OfflineCashierGrant, OfflineEntryProof } from '../../contract/offline-cashiers';
import type { Id } from '../../contract/values';
import { findShift, openShift, openShiftOfDevice, type Shift } from '../checkout/shifts';
import type { Till } from '../checkout/till';
import type { SigningKey } from '../database/signing-key';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { findCashier } from './cashiers';
import { type EntryRow, resultOf } from './entry';
import { isProven } from './verifiers';

/**
 * Takes over what happened at a till without a network, hours later and as often as it is sent. Whether the cashier's
 * password has changed since or she has left makes no difference: the money lies in the drawer, and the shift has to be
 * counted.
 */
export function takeOfflineEntry(
  till: Till,
  fields: Fields,
  { signer, now }: { signer: SigningKey; now: number },
): CashierEntryResult {
  if (fields.text('resource_id') !== till.resourceId)
    throw conflict('门店的商品数据库已更换，请重新打开收银。', 'DATABASE_CHANGED');
  const grant = readGrant(till, fields.record('grant'), signer);
  const proof = readProof(fields.record('proof'));
  const cashier = grant.cashiers.find(({ id }) => id === proof.cashier_id);
  const second = Date.parse(proof.created_at) / 1000;
  const isInTime = second >= grant.issued_at && second < grant.expires_at;
  if (!cashier || !isInTime || !isProven(proof, cashier.verifier, grant.signature))
    throw invalidInput('本机开班记录没有通过验证，原记录已保留。请联系店主核对。', 'proof');

  const openedAt = Math.min(Date.parse(proof.created_at), now);
  return till.db
    .transaction((): CashierEntryResult => {
      const shift = knownEntry(till, proof) ?? enterAsProven(till, { grant, proof, openedAt });
      // One who was deleted meanwhile is still the one who stood there.
      const { id, number, name } = findCashier(till.db, cashier.id) ?? cashier;
      return resultOf(till, proof.entry_id, shift, { id, number, name });
    })
    .immediate();
}

function readGrant(till: Till, { values }: Fields, signer: SigningKey): OfflineCashierGrant {
  if (!signer.isGenuine(values)) throw invalidInput('收银员验证资料不是本店签发的，原记录已保留。', 'grant');
  const grant = values as unknown as OfflineCashierGrant;
  const isOfTill =
    grant.resource_id === till.resourceId && grant.user_id === till.accountId && grant.device_id === till.deviceId;
  if (!isOfTill) throw invalidInput('这次开班属于其他账号、门店或设备，原记录已保留。', 'grant');
  return grant;
}

function readProof(fields: Fields): OfflineEntryProof {
  const id = { max: 100, pattern: /^[\w-]+$/ };
  const proof = {
    entry_id: fields.text('entry_id', id),
    shift_id: fields.text('shift_id', id),
    cashier_id: fields.whole('cashier_id', { min: 1 }),
    opening_cash_cents: fields.whole('opening_cash_cents', { min: 0, max: mostCash }),
    operation_id: fields.text('operation_id', id),
    created_at: fields.text('created_at', { max: 40 }),
    client_proof: fields.text('client_proof', { max: 100 }),
  };
  if (Number.isNaN(Date.parse(proof.created_at))) throw invalidInput('开班时间不正确。', 'created_at');
  return proof;
}

const changed = () => conflict('同一次收银登录内容发生变化，原记录已保留。', entryRefusals.changed.code);

/** The shift of an entry that has been taken over before, when the answer was lost. */
function knownEntry({ db, deviceId }: Till, proof: OfflineEntryProof): Shift | undefined {
  const known = db.prepare<[Id], EntryRow>('SELECT * FROM till_entries WHERE id = ?').get(proof.entry_id);
  if (!known) return undefined;
  const isSame =
    known.device_id === deviceId && known.shift_id === proof.shift_id && known.operation_id === proof.operation_id;
  const shift = isSame ? findShift(db, known.shift_id) : undefined;
  if (!shift) throw changed();
  return shift;
}

interface ProvenEntry {
  grant: OfflineCashierGrant;
  proof: OfflineEntryProof;
  openedAt: number;
}

function enterAsProven(till: Till, { grant, proof, openedAt }: ProvenEntry): Shift {
  const { db, accountId, deviceId } = till;
  const shift = continuedShift(till, proof) ?? openProvenShift(till, { grant, proof, openedAt });
  forgetUnheardEntry(till, proof, shift);
  db.prepare('UPDATE till_entries SET ended_at = ? WHERE device_id = ? AND ended_at IS NULL').run(openedAt, deviceId);
  db.prepare(
    `INSERT INTO till_entries (id, account_id, device_id, operation_id, shift_id, cashier_id, started_at, ended_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    proof.entry_id,
    accountId,
    deviceId,
    proof.operation_id,
    shift.id,
    proof.cashier_id,
    openedAt,
    shift.closed_at === null ? null : Math.max(openedAt, shift.closed_at),
  );
  return shift;
}

/** Somebody may have counted its drawer meanwhile. */
function continuedShift({ db, accountId, deviceId }: Till, proof: OfflineEntryProof): Shift | undefined {
  const shift = findShift(db, proof.shift_id);
  if (!shift) return undefined;
  const isSame =
    shift.account_id === accountId &&
    shift.device_id === deviceId &&
    shift.cashier_id === proof.cashier_id &&
    shift.opening_cash_cents === proof.opening_cash_cents;
  if (!isSame) throw changed();
  return shift;
}

function openProvenShift(till: Till, { grant, proof, openedAt }: ProvenEntry): Shift {
  forgetUnheardShift(till);
  const { shift_id: id, cashier_id: cashierId, opening_cash_cents: openingCash } = proof;
  return openShift(till, { id, cashierId, openingCash, registerCode: grant.register_code }, openedAt);
}

/** The till lost our answer and signed in to the same shift by itself. Its sales name that entry, and none names this one. */
function forgetUnheardEntry(
  { db, accountId, deviceId }: Till,
  { operation_id }: OfflineEntryProof,
  shift: Shift,
): void {
  const known = db
    .prepare<[Id, Id], EntryRow>('SELECT * FROM till_entries WHERE account_id = ? AND operation_id = ?')
    .get(accountId, operation_id);
  if (!known) return;
  if (known.device_id !== deviceId || known.shift_id !== shift.id) throw changed();
  db.prepare('DELETE FROM till_entries WHERE id = ?').run(known.id);
}

/**
 * The line broke after a sign-in had arrived here and before the till heard of it: it signed in once more, by itself.
 * Nobody has ever worked in the first shift, and while it is open the second couldn't be.
 */
function forgetUnheardShift(till: Till): void {
  const shift = openShiftOfDevice(till);
  if (shift?.account_id !== till.accountId) return;
  if (till.db.prepare('SELECT 1 FROM till_receipts WHERE shift_id = ?').get(shift.id)) return;
  till.db.prepare('DELETE FROM till_entries WHERE shift_id = ?').run(shift.id);
  till.db.prepare('DELETE FROM till_shifts WHERE id = ?').run(shift.id);
}
