import {
  type LegacyPendingEntry,
  peoplePaths,
  type TeamPeopleList,
  type TeamPersonRecord,
} from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { foldedName } from '../../core/values/folded-name';

/** What a reply means for the list on screen. */

export interface PeopleFilters {
  search: string;
  job: string;
  status: string;
}

export const listPath = (storeId: Id, { search, job, status }: PeopleFilters): string =>
  `${peoplePaths.profiles}?${new URLSearchParams({ store_id: storeId, search, job_key: job, status })}`;

export const identityOf = ({ publicid, id }: Pick<TeamPersonRecord, 'publicid' | 'id'>): Id =>
  String(publicid || id || '');

/** Whether a list that the caller brought along says all that is needed to show it. */
export function isWholeList(list: TeamPeopleList | null | undefined): list is TeamPeopleList {
  return (
    Array.isArray(list?.items) &&
    Array.isArray(list.legacy_pending) &&
    typeof list.enabled === 'boolean' &&
    typeof list.can_create === 'boolean'
  );
}

interface Findable {
  names: readonly string[];
  job: string;
  status: string;
}

function matches({ names, job, status }: Findable, filters: PeopleFilters): boolean {
  const search = foldedName(filters.search);
  return (
    (!search || names.some((name) => foldedName(name).includes(search))) &&
    (!filters.job || filters.job === job) &&
    (!filters.status || filters.status === status)
  );
}

/** Each person once, whatever the server sends twice. */
export function peopleToShow({ items }: TeamPeopleList, filters: PeopleFilters): TeamPersonRecord[] {
  const known = new Set<Id>(['']);
  return items.filter((person) => {
    const identity = identityOf(person);
    if (known.has(identity)) return false;
    known.add(identity);
    const { device_name, display_name, staff_number, job_key: job, status } = person;
    return matches({ names: [device_name, display_name, staff_number].map(String), job, status }, filters);
  });
}

export const isFiltered = ({ search, job, status }: PeopleFilters): boolean => Boolean(search || job || status);

/** Those of the shop's older program whom nobody has taken over yet. */
export function legacyToShow({ items, legacy_pending }: TeamPeopleList, filters: PeopleFilters): LegacyPendingEntry[] {
  const known = new Set(items.map(identityOf));
  // The server has left out whom the filters leave out: who isn't listed now may be there all the same.
  const isTakenOver = (operator: Id | null): boolean =>
    Boolean(operator) && (isFiltered(filters) || known.has(String(operator)));
  return legacy_pending
    .filter(({ operator_id }) => !isTakenOver(operator_id))
    .map((entry) => ({ ...entry, display_name: entry.display_name || entry.legacy_name || '待核对姓名' }))
    .filter(({ display_name, number, job_key: job, status }) =>
      matches({ names: [display_name, number].map(String), job, status }, filters),
    );
}

const rightsOf = (list: TeamPeopleList): string =>
  JSON.stringify([
    list.enabled,
    list.upgrade_required,
    list.can_create,
    list.access,
    list.field_labels,
    list.can_grant_team,
    list.can_manage_payment_terminals,
    list.original_devices_sync,
  ]);

/** Whether the one who sits before the page may do other things now than when he opened these cards. */
export function rightsChanged(before: TeamPeopleList, after: TeamPeopleList, openCards: readonly Id[]): boolean {
  const mayEdit = (list: TeamPeopleList, card: Id) =>
    list.items.find((person) => identityOf(person) === card)?.can_edit;
  // Whoever was added meanwhile has a card already, and no rights that could have changed.
  const known = openCards.filter((card) => mayEdit(before, card) !== undefined);
  return rightsOf(before) !== rightsOf(after) || known.some((card) => mayEdit(before, card) !== mayEdit(after, card));
}

/** The same people in the same order: whoever looks at the list sees no difference. */
export function samePeople(before: TeamPeopleList, after: TeamPeopleList): boolean {
  const order = ({ items, legacy_pending }: TeamPeopleList) =>
    JSON.stringify([items.map(identityOf), legacy_pending.map(({ id }) => id)]);
  return order(before) === order(after);
}
