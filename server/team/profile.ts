/*
 * Answers what a manager may see and do with one person: the full profile, an export of chosen
 * fields, and whether the device can be replaced now. The rights functions of the managers are
 * asked for each answer, and the profile carries their results as flags beside the data. Data that
 * the manager may not read is left out here, so the flags aren't its only protection.
 */
import type { Database } from 'better-sqlite3';
import {
  type PersonProfileRecord,
  type ProfileExport,
  type ProfileField,
  profileFieldLabels,
  profileFields,
  type ReplacementCheck,
} from '../../contract/people';
import { openShifts } from '../checkout/shifts';
import { fingerprint } from '../core/passwords';
import { instant } from '../database/resources';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import type { Shop } from '../shop';
import { assignableJobs } from './changes';
import { stateBeforeActivation } from './codes';
import { jobLabels, permissionCatalog } from './jobs';
import { mayChange, mayExport, mayLetIn, mayReadFields, type TeamManager } from './managers';
import { isTeamEnabled, type Person } from './people';
import { deviceNumber, findDevice } from './records';

/**
 * A till has no readable profile fields: readsFields is false for it, so fields is empty and each
 * access entry is false. can_activate and can_reset share canLetIn and are never both true. An
 * active person who was never activated can be activated, an activated one can be reset, and a
 * disabled one neither.
 */
export function profileRecord(db: Database, manager: TeamManager, person: Person, now: number): PersonProfileRecord {
  const { rank, resource } = manager;
  const isPerson = person.object_type === 'person';
  const enabled = isTeamEnabled(db, resource.id);
  const isActive = person.status === 'active';
  const isActivated = person.activated_at !== null;
  const canChange = mayChange(manager, person);
  const canLetIn = isActive && mayLetIn(manager, person);
  const readsFields = isPerson && mayReadFields(manager);
  // Builds an object with an entry for each known profile field, calling the function once per
  // field, so that export can differ from field to field.
  const perField = <Value>(value: (field: ProfileField) => Value): Partial<Record<ProfileField, Value>> =>
    Object.fromEntries(profileFields.map((field) => [field, value(field)]));
  return {
    enabled,
    can_enable: !enabled && rank === 'owner',
    store_id: resource.store_id,
    object_type: person.object_type,
    role: person.job_key,
    job_key: person.job_key,
    display_name: person.display_name,
    device_name: person.device_name,
    staff_number: person.staff_number,
    login_account: person.login_account ?? '',
    status: person.status,
    activation: activationOf(db, person, now),
    activation_supported: person.login_account !== null,
    can_activate: canLetIn && !isActivated,
    can_reset: canLetIn && isActivated,
    can_edit: canChange,
    can_manage: canChange,
    can_save: canChange,
    access: perField(() => ({ read: readsFields, write: readsFields && canChange })),
    field_labels: profileFieldLabels,
    fields: readsFields ? person.fields : {},
    field_policy: perField((field) => ({
      write: readsFields && canChange,
      export: isPerson && mayExport(manager, field),
    })),
    permissions: person.permissions,
    feature_permission_catalog: permissionCatalog(person.object_type),
    can_edit_team_permission: rank === 'owner',
    can_assign_number: canChange && person.staff_number === '',
    job_options: jobLabels(assignableJobs(manager)),
    revision: person.revision,
  };
}

/**
 * Activation comes from the person and the binding from the device row, so the two can differ: an
 * activated person without a device has the state activated and bound false.
 */
function activationOf(db: Database, person: Person, now: number): PersonProfileRecord['activation'] {
  const device = findDevice(db, person.id);
  return {
    state: person.activated_at === null ? stateBeforeActivation(db, person.id, now) : 'activated',
    activated_at: person.activated_at === null ? null : instant(person.activated_at),
    device_name: device?.device_name ?? '',
    device_id: device ? deviceNumber(device.device_key) : '',
    bound: device !== undefined,
  };
}

/** Empty fields are left out of what somebody asked for. */
export function exportProfile(manager: TeamManager, person: Person, sent: Fields): ProfileExport {
  // One name that is unknown or not allowed refuses the whole export; it isn't silently dropped.
  const names = sent.texts('fields', profileFields.length).map((name) => {
    const field = profileFields.find((known) => known === name);
    if (!field || person.object_type !== 'person' || !mayExport(manager, field))
      throw invalidInput('这项资料不能由您导出。', 'fields');
    return field;
  });
  const { display_name, staff_number, fields } = person;
  // An empty list from flatMap removes the name. If contact and staff data such as
  // identity_document are asked for and only contact is stored, the result holds contact alone.
  const exported = names.flatMap((name) => (fields[name] === undefined ? [] : [[name, fields[name]] as const]));
  return { display_name, staff_number, fields: Object.fromEntries(exported) };
}

/** Why the person can't move to another device now. A code takes her there, under the same number. */
export function replacementCheck({ db, stores }: Shop, person: Person): ReplacementCheck {
  const device = findDevice(db, person.id);
  const deviceId = device && fingerprint(device.device_key);
  // Shifts are kept in the store's own database, not in db. One counts when it was opened under
  // this person's account or on this person's device, by whatever account. Shifts know a device by
  // its fingerprint, so the key has to be converted before the comparison.
  const isSelling = openShifts(stores.of(person.resource_id)).some(
    ({ account_id, device_id }) => account_id === person.id || device_id === deviceId,
  );
  return { reasons: isSelling ? ['active_shift'] : [] };
}
