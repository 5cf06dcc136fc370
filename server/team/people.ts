/*
 * Reads people and tills from the database and saves the part of them that may change. Person rows
 * keep fields, permissions and policy as JSON text; the lookups pass each row through personOf,
 * which parses them, and savePerson turns fields and permissions back into text. A lookup without
 * a match gives undefined, which requirePerson turns into an error.
 */
import type { Database } from 'better-sqlite3';
import {
  type CashierPolicy,
  type FeaturePermission,
  featurePermissions,
  type JobKey,
  type PersonStatus,
  type ProfileField,
} from '../../contract/people';
import type { Id } from '../../contract/values';
import { notFound } from '../requests/errors';

/** A person or a device that signs in at the till, as the server keeps it. */
export interface Person {
  id: Id;
  resource_id: Id;
  object_type: 'person' | 'cashier_device';
  display_name: string;
  device_name: string;
  job_key: JobKey;
  status: PersonStatus;
  staff_number: string;
  login_account: string | null;
  /**
   * Null unless the till comes from the shop's older program; changeTerminal refuses a reader for
   * a till without it.
   */
  source_device_id: string | null;
  fields: Partial<Record<ProfileField, string>>;
  permissions: FeaturePermission[];
  policy: CashierPolicy | null;
  revision: number;
  created_at: number;
  password_hash: string | null;
  activated_at: number | null;
  last_lan_seen_at: number | null;
}

export type PersonRow = Omit<Person, 'fields' | 'permissions' | 'policy'> & {
  fields: string;
  permissions: string;
  policy: string | null;
};

/**
 * For a manager the stored permissions aren't read at all. The full list is copied, so a change to
 * one person's array leaves the shared featurePermissions alone.
 */
export const personOf = (row: PersonRow): Person => ({
  ...row,
  fields: JSON.parse(row.fields),
  // A store's manager may do all that there is in it, also what comes later.
  permissions: row.job_key === 'manager' ? [...featurePermissions] : JSON.parse(row.permissions),
  policy: row.policy === null ? null : JSON.parse(row.policy),
});

export function findPerson(db: Database, id: Id): Person | undefined {
  const row = db.prepare<[Id], PersonRow>('SELECT * FROM people WHERE id = ?').get(id);
  return row && personOf(row);
}

export function requirePerson(db: Database, id: Id): Person {
  const person = findPerson(db, id);
  if (!person) throw notFound('没有找到此人员，请刷新后核对。');
  return person;
}

export function findPersonByAccount(db: Database, loginAccount: string): Person | undefined {
  const row = db.prepare<[string], PersonRow>('SELECT * FROM people WHERE login_account = ?').get(loginAccount);
  return row && personOf(row);
}

export function peopleOf(db: Database, resourceId: Id): Person[] {
  return db
    .prepare<[Id], PersonRow>('SELECT * FROM people WHERE resource_id = ? ORDER BY created_at, id')
    .all(resourceId)
    .map(personOf);
}

export const isTeamEnabled = (db: Database, resourceId: Id): boolean =>
  db.prepare('SELECT 1 FROM teams WHERE resource_id = ?').get(resourceId) !== undefined;

/** What may change of a person. */
export function savePerson(db: Database, person: Person): Person {
  // Only the columns named here are written: a changed login_account, policy or password_hash in
  // the object is not saved. The revision is stored as given, neither compared nor raised, and the
  // answer is the object passed in, not a fresh read.
  db.prepare(
    `UPDATE people SET display_name = @display_name, device_name = @device_name, job_key = @job_key, status = @status,
       staff_number = @staff_number, fields = @fields, permissions = @permissions, revision = @revision WHERE id = @id`,
  ).run({ ...person, fields: JSON.stringify(person.fields), permissions: JSON.stringify(person.permissions) });
  return person;
}
