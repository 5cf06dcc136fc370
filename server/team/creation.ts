/*
 * Opens a store's team and adds people to it, at most once for each request_id. A creation looks
 * for an earlier person of that request, checks the room, reads the fields and inserts the row,
 * all within one transaction; a separate check tells a client whose answer was lost whether the
 * person exists. The insert itself is exported, so that a caller who already knows an account or
 * an older device can use it without a request. It draws the staff number and, by default, the
 * login account.
 */
import { createHash, randomInt, randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { CreationCheck, TeamPersonRecord } from '../../contract/people';
import type { Id } from '../../contract/values';
import { conflict } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import type { Fields } from '../requests/input';
import { requireRoom } from '../requests/room';
import { type CreatableJob, freeStaffNumber } from './jobs';
import { jobsOf, requireEnabled, type TeamManager } from './managers';
import { findPersonByAccount, type Person, type PersonRow, peopleOf, personOf, requirePerson } from './people';
import { readName, readPermissions, readPolicy, readProfileFields } from './person-input';
import { personRecord } from './records';
import { addRegister, registersOf, standAtRegister } from './registers';

/** With those who have left, whose numbers stay theirs. */
const mostPeople = 1000;

/** The shop has one till at least; without a register no device could be made for it. */
export function enableTeam(db: Database, resourceId: Id, now: number): void {
  // When the team's row is already there nothing changes, so enabling twice keeps the first
  // enabled_at and adds no register.
  const { changes } = db
    .prepare('INSERT OR IGNORE INTO teams (resource_id, enabled_at) VALUES (?, ?)')
    .run(resourceId, now);
  if (changes > 0 && registersOf(db, resourceId).length === 0) addRegister(db, resourceId, 'Caja 1', null, now);
}

export type NewPerson = Pick<
  Person,
  'object_type' | 'display_name' | 'device_name' | 'fields' | 'permissions' | 'policy'
> & { job_key: CreatableJob };

/** Once for each `request_id`: sent again, the person who was made is the answer. */
export function createPerson(db: Database, manager: TeamManager, fields: Fields, now: number): TeamPersonRecord {
  requireEnabled(db, manager);
  const { id: resourceId } = manager.resource;
  const request_id = readRequestId(fields);
  // The request_id is left out, so the hash stands for the content alone. It is stored with the
  // person and tells a plain repeat from a request_id used again for something else.
  const request_hash = createHash('sha256')
    .update(canonicalJson(fields.without(['request_id']).values))
    .digest('hex');
  const create = db.transaction((): Person => {
    const made = personOfRequest(db, resourceId, request_id);
    if (made && made.request_hash !== request_hash)
      throw conflict('同一新增编号的内容已变化，请先核对上次新增的结果。', 'REQUEST_CHANGED');
    // This comes before the room and the fields are checked, so a repeat is still answered when
    // the store is full. The answer is the person as the row stands now, with later changes.
    if (made) return personOf(made);
    const rows = 'people WHERE resource_id = ?';
    // The count has no condition on status, so deleted people take up room as well.
    requireRoom(db, { rows, values: [resourceId], most: mostPeople, field: 'display_name' });
    return addPerson(db, resourceId, readPerson(db, manager, fields, now), now, { request_id, request_hash });
  });
  // An immediate transaction takes SQLite's write lock before the lookup. With a deferred one, two
  // connections could both find no earlier person and then both try to insert.
  return personRecord(db, create.immediate(), manager);
}

export function checkCreation(db: Database, manager: TeamManager, fields: Fields): CreationCheck {
  const made = personOfRequest(db, manager.resource.id, readRequestId(fields));
  return { found: made !== undefined, profile: made ? personRecord(db, personOf(made), manager) : null };
}

const readRequestId = (fields: Fields): string => fields.text('request_id', { max: 100 });

/**
 * Looked up within one store, so the same request_id in two stores means two people.
 */
const personOfRequest = (db: Database, resourceId: Id, requestId: string) =>
  db
    .prepare<[Id, string], PersonRow & { request_hash: string }>(
      'SELECT * FROM people WHERE resource_id = ? AND request_id = ?',
    )
    .get(resourceId, requestId);

/**
 * The job decides the shape: a cashier becomes a device with a policy and no profile fields, every
 * other job a person with profile fields and no policy. Jobs are limited to those this manager may
 * add, so only an owner gets 'manager' through.
 */
function readPerson(db: Database, manager: TeamManager, fields: Fields, now: number): NewPerson {
  const job_key = fields.oneOf('job_key', jobsOf(manager), '请选择可以新增的岗位');
  const isDevice = job_key === 'cashier';
  const object_type = isDevice ? 'cashier_device' : 'person';
  return {
    object_type,
    job_key,
    device_name: readName(fields, 'device_name', '请填写设备名称'),
    display_name: readName(fields, 'display_name', isDevice ? '请填写设备名称' : '请填写持有人姓名'),
    permissions: readPermissions(fields, 'feature_permissions', manager, { object_type, held: [] }),
    fields: isDevice ? {} : readProfileFields(fields.record('fields'), manager, now),
    policy: isDevice ? readPolicy(fields, registersOf(db, manager.resource.id)) : null,
  };
}

interface KnownOfPerson {
  /** By which a creation that is sent again is known. */
  request_id: string;
  request_hash: string;
  /**
   * Null is a value of its own here: it makes a person without an account, while leaving the key
   * out has one drawn.
   */
  login_account: string | null;
  /** In the shop's older program. */
  source_device_id: string;
}

/**
 * The order of the spreads matters. Defaults come first, what is known replaces them, and the id,
 * staff number and JSON texts come last, so that they win over the plain objects in person. Status
 * and activation are not written here; a caller who needs them sets them afterwards.
 */
export function addPerson(
  db: Database,
  resourceId: Id,
  person: NewPerson,
  now: number,
  known: Partial<KnownOfPerson> = {},
): Person {
  const id = randomUUID();
  db.prepare(
    `INSERT INTO people (id, resource_id, object_type, display_name, device_name, job_key, staff_number, login_account,
       source_device_id, fields, permissions, policy, request_id, request_hash, created_at)
     VALUES (@id, @resourceId, @object_type, @display_name, @device_name, @job_key, @staff_number, @login_account,
       @source_device_id, @fields, @permissions, @policy, @request_id, @request_hash, @now)`,
  ).run({
    source_device_id: null,
    request_id: null,
    request_hash: null,
    login_account: freeLoginAccount(db),
    ...known,
    ...person,
    id,
    resourceId,
    staff_number: freeStaffNumber(peopleOf(db, resourceId), person.job_key),
    fields: JSON.stringify(person.fields),
    permissions: JSON.stringify(person.permissions),
    policy: person.policy && JSON.stringify(person.policy),
    now,
  });
  // After the insert, since the register is given the id of a person who must exist by then.
  if (person.policy) standAtRegister(db, id, person.policy.register_ids);
  return requirePerson(db, id);
}

/** By chance, so that nobody knows one from another. */
function freeLoginAccount(db: Database): string {
  // The lower bound is included and the upper is not, so an account has ten digits and never
  // begins with 0. It is looked up without a store, and a number already in use is drawn again.
  for (;;) {
    const account = String(randomInt(1_000_000_000, 10_000_000_000));
    if (!findPersonByAccount(db, account)) return account;
  }
}
