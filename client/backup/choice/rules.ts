import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import type { DatabaseBackupScope } from '../services';

/** When a backup may be offered, and which one may be taken. */

/** Names the scope for the chooser; empty where no backup is allowed at all. */
export function backupChoiceKey(scope: DatabaseBackupScope | null | undefined): string {
  if (!scope?.accountId || !scope.resourceId) return '';
  const texts = [scope.accountId, scope.resourceId, scope.deviceId, scope.permissionKey];
  return JSON.stringify([...texts.map((text) => String(text ?? '')), scope.authorized === true]);
}

interface FailureRecord {
  name?: unknown;
  code?: unknown;
  status?: unknown;
  /** As some browser and host failures name it. */
  statusCode?: unknown;
}

function recordOf(failure: unknown): FailureRecord {
  return typeof failure === 'object' && failure !== null ? failure : {};
}

/** 0 when the request got no reply. */
function statusOf({ status, statusCode }: FailureRecord): number {
  return Number(status) || Number(statusCode) || 0;
}

export function isAuthorizationFailure(failure: unknown): boolean {
  const record = recordOf(failure);
  const status = statusOf(record);
  if (status === 401 || status === 403) return true;
  return /unauthor|forbidden|revoked|permission|lease_expired/i.test(String(record.code ?? ''));
}

/** The database didn't answer, as far as one can tell. */
export function isOfferableFailure(failure: unknown): boolean {
  const record = recordOf(failure);
  if (isAuthorizationFailure(failure) || record.name === 'AbortError') return false;
  const status = statusOf(record);
  return status === 0 || status === 408 || status >= 500;
}

/** Whether the backup is whole and belongs to the scope. */
export function validBackup(
  backup: Partial<DatabaseBackupSnapshot> | null | undefined,
  scope: DatabaseBackupScope,
): backup is DatabaseBackupSnapshot {
  if (backup?.complete !== true || scope.authorized !== true) return false;
  if (String(backup.accountId) !== String(scope.accountId)) return false;
  if (String(backup.resourceId) !== String(scope.resourceId)) return false;
  const count = backup.itemCount;
  return Number.isInteger(count) && Number(count) >= 0 && !Number.isNaN(Date.parse(backup.lastSuccess ?? ''));
}

/** Whether the backup stayed as it was between two readings. */
export function sameBackupSnapshot(first: DatabaseBackupSnapshot, second: DatabaseBackupSnapshot): boolean {
  const identity = ({ snapshotId, lastSuccess }: DatabaseBackupSnapshot): string => String(snapshotId || lastSuccess);
  return (
    identity(first) === identity(second) &&
    first.lastSuccess === second.lastSuccess &&
    first.itemCount === second.itemCount
  );
}
