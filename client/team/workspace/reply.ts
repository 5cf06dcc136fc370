import type { StaffWorkspaceReply, TeamPeopleList } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { isRecord } from '../../core/json-record';

/** What the server says of a store's team, held against what was asked. */

const storeIdPattern = /^[\w-]{1,160}$/;

/** Whether a remembered store may be asked for by its id. */
export const isStoreId = (id: unknown): id is Id => typeof id === 'string' && storeIdPattern.test(id);

function isPeopleList(data: unknown): data is TeamPeopleList {
  return (
    isRecord(data) &&
    typeof data.enabled === 'boolean' &&
    typeof data.can_create === 'boolean' &&
    Array.isArray(data.items) &&
    Array.isArray(data.legacy_pending)
  );
}

/** A remembered store's own list, in the form in which a database's store is found. */
export function workspaceOfStore(list: unknown, storeId: Id, resourceId: Id): StaffWorkspaceReply {
  if (!isPeopleList(list) || (list.store_id !== undefined && String(list.store_id) !== storeId)) {
    throw new Error('收到的不是本店的资料，请重试。');
  }
  return {
    state: 'ready',
    resource_id: resourceId,
    store_id: storeId,
    can_enable: list.can_enable === true,
    initial_people: { version: 1, resource_id: resourceId, store_id: storeId, data: list },
  };
}

/** The people that came with the answer; null when they can't be relied on and must be read. */
export function firstPeople({
  resource_id,
  store_id,
  initial_people: page,
}: StaffWorkspaceReply): TeamPeopleList | null {
  const fits =
    page?.version === 1 &&
    String(page.resource_id) === String(resource_id) &&
    String(page.store_id) === String(store_id);
  return fits && isPeopleList(page.data) ? page.data : null;
}
