/*
 * Looks after the cashiers of a shop and the cash that a shift begins with. Lookups, the roster
 * and the list's version are all worked out in memory from the rows of allCashiers. A change first
 * compares the caller's expected version with the present one, then checks the fields, then
 * writes. Passwords must go through keepPassword beforehand: hashing is asynchronous, while the
 * functions that write are synchronous.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import { isSameNumber } from '../../client/checkout/cashier-number';
import type { CashierChange, CashierList, CashierRecord } from '../../contract/cashier';
import { type CashFloat, type CashierIdentity, entryRefusals, mostCash } from '../../contract/checkout';
import { openShifts } from '../checkout/shifts';
import { readTillSetting, type Till, writeTillSetting } from '../checkout/till';
import { hashPassword } from '../core/passwords';
import { conflict, invalidInput, notFound } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import type { Fields } from '../requests/input';
import { newVerifier } from './verifiers';

export interface CashierRow extends CashierIdentity {
  note: string;
  /**
   * SQLite has no boolean type, so flags are 0 or 1 here and become booleans on the way out.
   */
  disabled: 0 | 1;
  /**
   * Null means that no password has been set; cashierList reports that as has_password = false.
   */
  password_hash: string | null;
  offline_verifier: string | null;
  has_short_password: 0 | 1;
}

/**
 * The order by id matters to versionOf: the same rows in another order would give another hash.
 */
export const allCashiers = (db: Database): CashierRow[] =>
  db
    .prepare<[], CashierRow>(
      `SELECT id, number, name, note, disabled, password_hash, offline_verifier, has_short_password
       FROM cashiers ORDER BY id`,
    )
    .all();

/** Those who may sign in at a till. */
export const roster = (db: Database): CashierIdentity[] =>
  allCashiers(db)
    .filter(({ disabled }) => !disabled)
    .map(({ id, number, name }) => ({ id, number, name }));

/**
 * Compared in code and not by SQL equality, because numbers can be the same though their text
 * differs: entry.test.ts signs in with two zeros put in front.
 */
export const findByNumber = (db: Database, number: string): CashierRow | undefined =>
  allCashiers(db).find((cashier) => isSameNumber(cashier.number, number));

export const findCashier = (db: Database, id: number): CashierRow | undefined =>
  allCashiers(db).find((cashier) => cashier.id === id);

/** What the server keeps of a password, and what a till gets. */
export interface KeptPassword {
  hash: string;
  verifier: string | null;
}

export const keepPassword = async (password: string): Promise<KeptPassword> => {
  const [hash, verifier] = await Promise.all([hashPassword(password), newVerifier(password)]);
  return { hash, verifier };
};

/** All but their passwords. */
const recordOf = ({ id, number, name, note, disabled }: CashierRow) => ({
  id,
  number,
  name,
  note,
  disabled: disabled === 1,
});

/**
 * Covers just what recordOf returns. A new password, a changed has_short_password or an opened
 * shift leaves the version as it was, so none of them makes another device's list count as old.
 */
const versionOf = (cashiers: readonly CashierRow[]): string =>
  createHash('sha256')
    .update(canonicalJson(cashiers.map(recordOf)))
    .digest('hex');

export function cashierList({ db, resourceId }: Till): CashierList {
  const cashiers = allCashiers(db);
  // Indexed once by cashier, so that the rows below needn't search the open shifts again and
  // again.
  const shifts = new Map(openShifts(db).map((shift) => [shift.cashier_id, shift]));
  return {
    resource_id: resourceId,
    supported: true,
    version: versionOf(cashiers),
    total: cashiers.length,
    items: cashiers.map((cashier): CashierRecord => {
      const shift = shifts.get(cashier.id);
      return {
        ...recordOf(cashier),
        has_password: cashier.password_hash !== null,
        has_short_password: cashier.has_short_password === 1,
        at_work: shift
          ? {
              shift_id: shift.id,
              device_name: shift.device_name,
              register_code: shift.register_code,
              opened_at: new Date(shift.opened_at).toISOString(),
            }
          : null,
      };
    }),
    capabilities: { create: true, edit: true, payment_policy: true, opening_cash: true },
  };
}

interface CashierContent {
  number: string;
  name: string;
  note: string;
  disabled: 0 | 1;
}

/**
 * Without an id, as on creation, a cashier who already has the number is a conflict. With an id,
 * that cashier may keep her own number.
 */
function readCashier({ db }: Till, fields: Fields<keyof CashierChange>, id?: number): CashierContent {
  const number = fields.text('number', { pattern: /^\d{1,16}$/, message: '收银员编号只能填1到16位数字。' });
  const same = findByNumber(db, number);
  if (same && same.id !== id) throw invalidInput(`编号 ${number} 已由${same.name}使用。`, 'number');
  return {
    number,
    name: fields.text('name', { max: 128, message: '请填写收银员姓名，最多128字。' }),
    note: fields.optionalText('note', { max: 500 }) ?? '',
    disabled: fields.flag('disabled') ? 1 : 0,
  };
}

/**
 * Must run before the write and in the same synchronous call: with no await in between, no other
 * request of this process can change the list after the check.
 */
function refuseOldList({ db }: Till, fields: Fields<'expected_version'>): void {
  if (fields.text('expected_version') !== versionOf(allCashiers(db)))
    throw conflict('收银员名单刚刚在其他设备修改过，请重新读取后再改。');
}

export function createCashier(till: Till, fields: Fields<keyof CashierChange>, password: KeptPassword): void {
  refuseOldList(till, fields);
  till.db
    .prepare(
      `INSERT INTO cashiers (number, name, note, disabled, password_hash, offline_verifier)
       VALUES (@number, @name, @note, @disabled, @hash, @verifier)`,
    )
    .run({ ...readCashier(till, fields), ...password });
}

/** Without a new password the old one stays. */
export function changeCashier(
  till: Till,
  id: number,
  fields: Fields<keyof CashierChange>,
  password: KeptPassword | null,
): void {
  // The order decides which refusal is seen: an old list comes before an unknown id, and that
  // before wrong fields or an open shift.
  refuseOldList(till, fields);
  if (!findCashier(till.db, id)) throw notFound('没有找到这位收银员。');
  const content = readCashier(till, fields, id);
  // Nobody could sign in any more to hand over.
  if (content.disabled && openShifts(till.db).some((shift) => shift.cashier_id === id))
    throw conflict('这位收银员还没有交班，请先交班，再停用。', entryRefusals.cashierAtWork.code);
  till.db
    .prepare('UPDATE cashiers SET number = @number, name = @name, note = @note, disabled = @disabled WHERE id = @id')
    .run({ ...content, id });
  // has_short_password is cleared without a look at the length, since only the hash arrives here.
  // The caller has to have refused short passwords already.
  if (password) {
    till.db
      .prepare(
        'UPDATE cashiers SET password_hash = @hash, offline_verifier = @verifier, has_short_password = 0 WHERE id = @id',
      )
      .run({ ...password, id });
  }
}

const floatSetting = 'opening_cash_cents';

/** What the shop puts into a drawer when a shift begins. */
export function openingCash({ db, resourceId }: Till): CashFloat {
  // A missing setting and a stored null both count as not configured. A stored 0 is configured,
  // though total_cents is 0 in either case.
  const cents = readTillSetting<number | null>(db, floatSetting) ?? null;
  return { resource_id: resourceId, configured: cents !== null, total_cents: cents ?? 0 };
}

export function changeOpeningCash(till: Till, fields: Fields): CashFloat {
  const message = '请输入正确的开班底金。';
  // Leaving the field out clears the setting; sending 0 sets it to an empty drawer.
  const cents = fields.has('total_cents') ? fields.whole('total_cents', { min: 0, max: mostCash, message }) : null;
  writeTillSetting(till.db, floatSetting, cents);
  return openingCash(till);
}
