import type { OfflineAuthorizationLease } from '../../contract/core';

/** Whose shop the page works for, and under what rights. A text is empty until it was known for the first time. */
export interface ScopedIdentity {
  account_key: string;
  store_id: string;
  resource_id: string;
  device_id: string;
  permission_version: string;
  lease_id: string;
  lease_valid: boolean;
  permissions: string[];
  offline_lease: OfflineAuthorizationLease | null;
}

/** Which phone copy of the catalogue may be read for the present account and database. */
export interface CatalogBackupContext {
  /** Empty when no copy belongs to them. */
  key: string;
  resource: string;
  canReadBackup: boolean;
  offline: boolean;
}

/** What a database read depended on when it began. */
export interface DatabaseBackupApiContext {
  scope: { accountId: string; resourceId: string };
  generation: number;
  storeId: string;
}
