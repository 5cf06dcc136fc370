/*
 * Builds the view of a store's team for whoever manages it: the people, the registers, the entries
 * still to be taken over, and flags for what this manager may do. The people are read and sorted
 * once, and several parts of the reply are drawn from that one list. The workspace reply wraps the
 * same list when the team is enabled, and otherwise says only whether the caller could enable it.
 */
import type { Database } from 'better-sqlite3';
import {
  type LegacyPendingEntry,
  profileFieldLabels,
  profileFields,
  type StaffWorkspaceReply,
  type TeamPeopleList,
} from '../../contract/people';
import type { Id } from '../../contract/values';
import type { Shop } from '../shop';
import { searchable } from '../store/search/words';
import { creatableJobs, jobDetails, jobLabels, permissionCatalog } from './jobs';
import { jobsOf, mayReadFields, type TeamManager } from './managers';
import { isTeamEnabled, type Person, peopleOf } from './people';
import { personRecord } from './records';
import { registersOf } from './registers';

/**
 * An empty job_key or status sets no condition.
 */
interface PeopleFilter {
  search: string;
  job_key: string;
  status: string;
}

const everybody: PeopleFilter = { search: '', job_key: '', status: '' };

/**
 * The filter applies to items alone. The cashier devices and the state of the older devices come
 * from the whole list, so a search doesn't change them.
 */
export function peopleList(shop: Shop, manager: TeamManager, filter = everybody): TeamPeopleList {
  const { db } = shop;
  const { resource, rank } = manager;
  const enabled = isTeamEnabled(db, resource.id);
  // Before the team is enabled no people are read, so items and cashier_devices are empty, while
  // the registers are still listed.
  const people = enabled ? peopleOf(db, resource.id).sort(byPlace) : [];
  const registers = registersOf(db, resource.id);
  // Looks at everyone, deleted ones included. Without any device from the older program the sync
  // counts as 'verified', and the store's computer needn't be reached.
  const hasOriginals = people.some(({ source_device_id }) => source_device_id !== null);
  return {
    store_id: resource.store_id,
    enabled,
    upgrade_required: false,
    can_create: enabled,
    can_enable: !enabled && rank === 'owner',
    can_manage_devices: true,
    can_grant_team: rank === 'owner',
    can_manage_payment_terminals: rank !== 'helper',
    // The older program runs on the store's computer.
    original_devices_sync: !hasOriginals || shop.host.reaches(resource) ? 'verified' : 'unavailable',
    items: people.filter((person) => matches(person, filter)).map((person) => personRecord(db, person, manager)),
    legacy_pending: enabled ? legacyPending(db, resource.id) : [],
    job_options: jobLabels(creatableJobs),
    job_details: jobDetails(jobsOf(manager)),
    field_labels: profileFieldLabels,
    access: Object.fromEntries(profileFields.map((field) => [field, { write: mayReadFields(manager) }])),
    feature_permission_catalog: permissionCatalog(),
    cashier_registers: registers.map(({ id, display_name, number }) => ({ id, display_name, number })),
    cashier_devices: people
      .filter(({ object_type, status }) => object_type === 'cashier_device' && status === 'active')
      .map(({ id, device_name }) => ({
        id,
        display_name: device_name,
        register_id: registers.find(({ device_id }) => device_id === id)?.id ?? null,
      })),
  };
}

/** People, then tills, then who has left; each by number, which keeps those of one job together. */
function byPlace(one: Person, other: Person): number {
  // Active and disabled people get 0, tills in those states 1, and any other status 2, whether
  // person or till.
  const place = ({ object_type, status }: Person): number =>
    status === 'active' || status === 'disabled' ? Number(object_type === 'cashier_device') : 2;
  // The numbers are compared only when the places are equal, since a difference other than 0 ends
  // the expression. They are compared as text, so '10000' would come before '2001'.
  return place(one) - place(other) || one.staff_number.localeCompare(other.staff_number);
}

/**
 * All three conditions must hold. The text may occur anywhere in the device name, the display name
 * or the staff number, while job and status have to be equal.
 */
function matches(person: Person, { search, job_key, status }: PeopleFilter): boolean {
  // The search and the names go through the same searchable(), so that both sides are compared in
  // one form.
  const text = searchable(search.trim());
  return (
    [person.device_name, person.display_name, person.staff_number].some((name) => searchable(name).includes(text)) &&
    (!job_key || person.job_key === job_key) &&
    (!status || person.status === status)
  );
}

/**
 * The id settles the order of entries with the same number, which keeps the list steady from one
 * call to the next.
 */
const legacyPending = (db: Database, resourceId: Id): LegacyPendingEntry[] =>
  db
    .prepare<[Id], LegacyPendingEntry>(
      `SELECT id, operator_id, display_name, legacy_name, number, job_key, status FROM legacy_people
       WHERE resource_id = ? ORDER BY number, id`,
    )
    .all(resourceId);

/** Whether the store has a team yet, with its people when it has. */
export function workspace(shop: Shop, manager: TeamManager): StaffWorkspaceReply {
  const { id: resource_id, store_id } = manager.resource;
  const can_enable = manager.rank === 'owner';
  // Answered before any people are read. A manager who isn't the owner gets the same state, with
  // can_enable false.
  if (!isTeamEnabled(shop.db, resource_id)) return { state: 'not_enabled', resource_id, store_id, can_enable };
  const data = peopleList(shop, manager);
  return {
    state: 'ready',
    resource_id,
    store_id,
    can_enable,
    initial_people: { version: 1, resource_id, store_id, data },
  };
}
