import type { DatabaseAccessData, DatabaseResource } from '../../../contract/database';
import { project } from '../../core/rights/device-permissions';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { safeLanBaseUrl } from '../../core/sessions/lan-address';
import { siteOrigin } from '../../core/site-origin';
import { state } from '../../core/state';
import { readJson, readText, removeStored, writeJson, writeText } from '../../core/storage';
import { accountId, isPresentConnection } from '../page-facts';
import type { DatabaseConnectionState, ProjectedDatabaseResource } from '../services';
import { databaseUnderLease } from './lease-database';
import { isActiveResource, isSessionReusable, selectPreferredResource } from './mode';

type Access = Partial<DatabaseAccessData> | null;

/** All pages of this device work with the same database: each follows when another one chooses. */
export const selectedKey = 'lumatraSelectedDatabaseResource';

/** What each account has chosen on this device, the latest choice last: `[account, database]`. */
const accountsKey = 'varno-chosen-databases';

function accountChoices(): Map<string, string> {
  const kept = readJson(accountsKey);
  const pairs = Array.isArray(kept) ? kept.filter(Array.isArray) : [];
  return new Map(pairs.map(([account, id]) => [String(account), String(id)]));
}

/** Whoever gets the device back from somebody else goes on in the shop that he had chosen himself. */
export function savedResourceId(): string {
  const present = readText(selectedKey);
  const choices = accountChoices();
  const [account, chosen] = [...choices].at(-1) ?? [];
  const isSomebodyElses = account !== accountId() && chosen === present;
  return (isSomebodyElses && choices.get(accountId())) || present;
}

export function saveResourceId(id: unknown): void {
  writeText(selectedKey, String(id));
  if (!accountId()) return;
  const choices = accountChoices();
  choices.delete(accountId());
  writeJson(accountsKey, [...choices.set(accountId(), String(id))]);
}

/** Keeps what the present list of databases made of the last choice, for the next visit. */
export function rememberChosenResource(resource: DatabaseResource | null): void {
  if (resource) saveResourceId(resource.id);
  else removeStored(selectedKey);
}

export function activeDatabaseResources(access: Access = state.databaseAccess): DatabaseResource[] {
  return (access?.resources ?? []).filter(isActiveResource);
}

function isSameDatabase(known: DatabaseResource, resource: DatabaseResource): boolean {
  if (String(known.id) === String(resource.id)) return true;
  return Boolean(known.database_fingerprint) && known.database_fingerprint === resource.database_fingerprint;
}

/** Fills in the network addresses that the account page already knows of the same database. */
export function databaseResourceWithKnownLan<T extends DatabaseResource | null>(resource: T): T {
  const known =
    state.account?.authorized_lan_database ?? currentUser()?.authorized_lan_database ?? state.authorizedLanDatabase;
  if (!resource || !known || !isSameDatabase(known, resource)) return resource;
  return {
    ...known,
    ...resource,
    lan_url: resource.lan_url || known.lan_url || '',
    lan_urls: resource.lan_urls?.length ? resource.lan_urls : (known.lan_urls ?? []),
  };
}

/** The database as the present connection and session let it be used. */
export function projectForPresentWay(resource: DatabaseResource): ProjectedDatabaseResource {
  const mode = isPresentConnection(resource.id) ? (state.databaseConnection?.mode ?? 'unavailable') : 'unavailable';
  return project(resource, mode, state.databaseAccessSession);
}

export function selectedDatabaseResource(access: Access = state.databaseAccess): ProjectedDatabaseResource | null {
  if (!access?.resources) return databaseUnderLease();
  const chosen = selectPreferredResource({
    resources: access.resources,
    savedResourceId: savedResourceId(),
    localResourceId: access.local_resource_id,
    localStoreAccess: Boolean(access.local_store_access),
  });
  return chosen && projectForPresentWay(databaseResourceWithKnownLan(chosen));
}

/** This page comes from the owner's own database host, which knows its user without an access session. */
export function isServedByOwnHost(
  connection: DatabaseConnectionState,
  resource: DatabaseResource,
  access: Access = state.databaseAccess,
): boolean {
  return (
    connection.mode === 'lan' &&
    Boolean(access?.is_store_computer && access.local_store_access && resource.is_owner) &&
    String(access?.local_resource_id) === String(resource.id) &&
    safeLanBaseUrl(connection.base_url) === siteOrigin()
  );
}

export function databaseConnectionReadyForReuse(): boolean {
  const connection = state.databaseConnection;
  // The mark is absent before the first check: nothing can be relied on then.
  if (!connection || state.databaseDetectionPending !== false || state.databaseConnectionFailed) return false;
  // The store computer's older software has neither a database of the list nor a session.
  if (connection.mode === 'local') return services.localLegacyConnection()?.connection_online === true;
  const resource = selectedDatabaseResource();
  if (!resource || connection.mode === 'unavailable' || !isPresentConnection(resource.id)) return false;
  return (
    isServedByOwnHost(connection, resource) ||
    isSessionReusable(state.databaseAccessSession, resource.id, connection.mode)
  );
}
