import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import { conflict, invalidInput } from '../requests/errors';
import { canonicalJson } from '../requests/idempotency';
import type { Fields } from '../requests/input';
import { endSessionsOf } from '../staff/sessions';
import { revokeCodes } from './codes';
import { type CreatableJob, freeStaffNumber } from './jobs';
import { jobsOf, requireChange, type TeamManager } from './managers';
import { type Person, peopleOf, requirePerson, savePerson } from './people';
import { readName, readPermissions, readProfileFields } from './person-input';

/** A device of the till can't become a person. */
export const assignableJobs = (manager: TeamManager): CreatableJob[] =>
  jobsOf(manager).filter((job) => job !== 'cashier');

/** What somebody else has changed since the form was opened is never written over. */
export function saveProfile(db: Database, manager: TeamManager, id: Id, fields: Fields, now: number): Person {
  return changePerson(db, manager, id, (person) => {
    const hasFields = person.object_type === 'person' && fields.has('fields');
    const sent = hasFields ? readProfileFields(fields.record('fields'), manager, now) : {};
    const saved: Person = {
      ...person,
      ...readJob(db, manager, person, fields),
      display_name: readName(fields, 'display_name', '请填写持有人姓名'),
      device_name: fields.has('device_name') ? readName(fields, 'device_name', '请填写设备名称') : person.device_name,
      fields: Object.fromEntries(Object.entries({ ...person.fields, ...sent }).filter(([, text]) => text !== '')),
    };
    // Also when the first answer was lost.
    if (canonicalJson(saved) === canonicalJson(person)) return person;
    if (fields.whole('expected_revision') !== person.revision)
      throw conflict(`“${person.display_name}”的资料刚刚在其他设备修改过，请重新加载后再改。`);
    // Of this form alone: its rights and status are saved beside it, while it stays open.
    return { ...saved, revision: person.revision + 1 };
  });
}

/** A job brings its number to whoever has none yet. */
function readJob(
  db: Database,
  manager: TeamManager,
  person: Person,
  fields: Fields,
): Partial<Pick<Person, 'job_key' | 'staff_number'>> {
  const job = fields.optionalText('job_key');
  if (job === undefined || (person.staff_number && job === person.job_key)) return {};
  if (person.staff_number) throw invalidInput('此人员已有店内编号，岗位不能再改。', 'job_key');
  const job_key = fields.oneOf('job_key', assignableJobs(manager), '请选择岗位');
  return { job_key, staff_number: freeStaffNumber(peopleOf(db, person.resource_id), job_key) };
}

export function savePermissions(db: Database, manager: TeamManager, id: Id, fields: Fields): Person {
  return changePerson(db, manager, id, (person) => {
    const { object_type, permissions: held } = person;
    return { ...person, permissions: readPermissions(fields, 'permissions', manager, { object_type, held }) };
  });
}

export function saveStatus(db: Database, manager: TeamManager, id: Id, fields: Fields): Person {
  const status = fields.oneOf('status', ['active', 'disabled'] as const);
  return changePerson(db, manager, id, (person) =>
    status === 'disabled' ? shutOut(db, person) : { ...person, status },
  );
}

/** She has no session any more, and no code that would let her in again. */
function shutOut(db: Database, person: Person): Person {
  endSessionsOf(db, person.id);
  revokeCodes(db, person.id);
  return { ...person, status: 'disabled' };
}

/** Within a transaction, for a shop that changes hands: its new owner lets in whom he wants. */
export function shutEverybodyOut(db: Database, resourceId: Id): void {
  for (const person of peopleOf(db, resourceId)) {
    if (person.status === 'active' && person.source_device_id === null) savePerson(db, shutOut(db, person));
  }
}

function changePerson(db: Database, manager: TeamManager, id: Id, change: (person: Person) => Person): Person {
  const save = db.transaction((): Person => {
    const person = requirePerson(db, id);
    requireChange(manager, person);
    return savePerson(db, change(person));
  });
  return save.immediate();
}
