import type { AccessScopes, DatabaseAccessData, DatabaseResource, InquiryStore } from '../../../contract/database';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { databaseStorePrefix } from '../../core/sessions/request-paths';
import { state } from '../../core/state';
import { isSameId } from '../../core/values/same-id';
import { isPresentConnection } from '../page-facts';
import type { ProjectedDatabaseResource } from '../services';
import { isActiveResource } from './mode';
import { projectForPresentWay } from './resource';

export function listedStore(storeId = chosenStoreId()): InquiryStore | undefined {
  return state.dashboard?.stores?.find((store) => isSameId(store.id, storeId));
}

export function accessScopes(resource: DatabaseResource): Partial<AccessScopes> {
  return resource.effective_access_scopes ?? resource.granted_access_scopes ?? {};
}

function mayBeRead(resource: DatabaseResource): boolean {
  const { lan_read: lan, remote_read: remote } = accessScopes(resource);
  return Boolean(resource.is_owner || lan || remote);
}

/** A store names its database; older ones only name its owner. */
function serves(resource: DatabaseResource, store: InquiryStore): boolean {
  if (store.database_resource_id) return isSameId(resource.id, store.database_resource_id);
  return Boolean(store.owner_user_id) && isSameId(resource.owner_user_id, store.owner_user_id);
}

export function inquiryResourceForStore(store: InquiryStore | null | undefined): DatabaseResource | null {
  if (!store) return null;
  const resources = state.databaseAccess?.resources ?? [];
  return resources.find((resource) => isActiveResource(resource) && serves(resource, store)) ?? null;
}

export function inquiryStoreDatabaseResource(storeId?: string): ProjectedDatabaseResource | null {
  const resource = inquiryResourceForStore(listedStore(storeId));
  return resource && projectForPresentWay(resource);
}

export function isOwnInquiryStore(storeId?: string): boolean {
  const store = listedStore(storeId);
  const userId = state.dashboard?.current_user?.id;
  return Boolean(store && userId) && isSameId(store?.owner_user_id, userId);
}

export function isAuthorizedInquiryStore(storeId = chosenStoreId()): boolean {
  if (services.localLegacyConnection(storeId)) return true;
  return Boolean(listedStore(storeId)?.database_access_granted) || inquiryStoreDatabaseResource(storeId) !== null;
}

/** A list entry for a database that no store of the list stands for. */
function storeOfDatabase(resource: DatabaseResource): InquiryStore {
  return {
    id: databaseStorePrefix + resource.id,
    name: resource.shop_name || resource.name || resource.database_name || '商品数据库',
    owner_user_id: resource.owner_user_id,
    owner_username: resource.owner_username,
    database_resource_id: String(resource.id),
    database_access_granted: true,
    database_lan_url: resource.lan_url || resource.lan_urls?.[0] || '',
    database_is_owner: Boolean(resource.is_owner),
    lan_url: '',
    row_count: Number(resource.product_count) || 0,
    source_type: 'merged',
    can_upload: false,
    onboarding_resource_view: true,
  };
}

/** Adds the databases that other owners opened to this device. Done again on its own result, it changes nothing. */
export function mergeAuthorizedInquiryStores(
  stores: InquiryStore[],
  access: DatabaseAccessData | null,
): InquiryStore[] {
  const merged = (stores ?? []).filter((store) => !store.onboarding_resource_view);
  for (const resource of access?.resources ?? []) {
    const isListed = merged.some((store) => isSameId(store.database_resource_id, resource.id));
    if (isActiveResource(resource) && mayBeRead(resource) && !isListed) merged.push(storeOfDatabase(resource));
  }
  return merged;
}

/**
 * A database that was just won stands in the list by itself until the server names its store. What was chosen, read and
 * looked for by then belongs to the same shop: it keeps the id that the page has given it.
 */
export function withKnownIds(stores: InquiryStore[], known: readonly InquiryStore[] = []): InquiryStore[] {
  const ids = new Set(known.map(({ id }) => String(id)));
  return stores.map((store) => {
    const id = databaseStorePrefix + store.database_resource_id;
    return ids.has(id) ? { ...store, id } : store;
  });
}

function withResource(store: InquiryStore): InquiryStore[] {
  const resource = inquiryResourceForStore(store);
  if (!resource || !mayBeRead(resource)) return [];
  return [
    {
      ...store,
      database_access_granted: true,
      database_resource_id: String(resource.id),
      database_lan_url: resource.lan_url || store.lan_url || '',
      database_access_status: resource.access_status,
      database_access_scopes: accessScopes(resource),
    },
  ];
}

/** The stores that the inquiry may read. */
export function availableInquiryStores(stores: InquiryStore[]): InquiryStore[] {
  const legacy = services.localLegacyConnection();
  if (legacy) return (stores ?? []).filter((store) => isSameId(store.id, legacy.store_id));
  if (!state.databaseAccess) return state.dashboard?.fallback_stores ?? [];
  return (stores ?? []).flatMap(withResource);
}

const sourceGroups = ['局域网已连接', '常用门店', '我的门店', '其他门店'] as const;

/** Under which heading of the store selector the store stands, and how far up. */
export function inquiryStoreSource(store: InquiryStore, userId: unknown): { group: string; order: number } {
  const connected = state.databaseAccess?.resources?.find((resource) => serves(resource, store));
  const isOnLan = state.databaseConnection?.mode === 'lan' && connected && isPresentConnection(connected.id);
  let order = 3;
  if (isOnLan) order = 0;
  else if (store.is_featured) order = 1;
  else if (isSameId(store.owner_user_id, userId)) order = 2;
  return { group: sourceGroups[order] ?? '', order };
}
