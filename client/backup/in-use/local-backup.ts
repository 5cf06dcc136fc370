/*
 * Reads the backup of a store's database on the device where it lies. For a desktop, the snapshot
 * and its products come over HTTP from the computer's own service; for a phone, the snapshot is
 * put together from the verified backup status. A reader first takes the snapshot, then hands it
 * to the Windows reader, which fetches the rows page by page under that snapshot's id.
 */
import { backupPaths, type DatabaseBackupPage, type DatabaseBackupSnapshot } from '../../../contract/backup';
import type { InquiryRow } from '../../../contract/inquiry';
import type { CurrencyTest } from '../../core/current';
import { ApiError, readRefusal } from '../../core/requests/error';
import { fetchDespiteSilence, longestSilence, untilSilence } from '../../core/requests/silence';
import { services } from '../../core/services';
import type { DatabaseBackupScope } from '../services';
import { readWholeBackup } from './whole-backup';

const pageSize = 1000;

/** Asks this computer's own service, which answers while the store's database doesn't. */
export async function localProductBackupApi<T>(path: string): Promise<T> {
  const headers = window.LumatraPlatform?.requestHeaders();
  const question: RequestInit = { credentials: 'same-origin', cache: 'no-store', headers };
  const reply = await fetchDespiteSilence(path, question, longestSilence({}), true);
  let body: unknown;
  try {
    body = await untilSilence(reply.json());
  } catch {
    // A success status with an unreadable body is reported as 0, since an error carrying 200 would
    // look like an answer.
    throw new ApiError(reply.ok ? 0 : reply.status, { message: '本机备份服务的回复无法读取，请重新启动柏砚。' });
  }
  if (!reply.ok) throw new ApiError(reply.status, readRefusal(body, '本机备份暂时无法读取，请稍后重试。'));
  // The contract says what each path answers; whoever reads a backup checks it before use.
  return body as T;
}

/** The phone's own store answers at once; the desktop's is asked. */
export async function readCurrentDatabaseBackup(scope: DatabaseBackupScope): Promise<DatabaseBackupSnapshot> {
  const { accountId, resourceId } = scope;
  if (!scope.android) return localProductBackupApi(backupPaths.snapshots + encodeURIComponent(resourceId));
  const status = services.verifiedAndroidBackupStatus({ id: resourceId });
  return {
    accountId,
    resourceId,
    complete: true,
    lastSuccess: status.last_success,
    itemCount: Number(status.item_count),
    snapshotId: [resourceId, status.snapshot_id, status.cursor].join('|'),
  };
}

export function readWholeWindowsBackup(
  { resourceId }: DatabaseBackupScope,
  backup: DatabaseBackupSnapshot,
  isCurrent: CurrencyTest,
): Promise<InquiryRow[] | null> {
  // Repeats the snapshot id with each offset, so that every page is asked of the same snapshot.
  const readPage = (offset: number): Promise<Partial<DatabaseBackupPage>> => {
    const query = new URLSearchParams({
      resource_id: resourceId,
      snapshot_id: backup.snapshotId,
      offset: String(offset),
      limit: String(pageSize),
    });
    return localProductBackupApi(`${backupPaths.products}?${query}`);
  };
  return readWholeBackup(backup, readPage, isCurrent);
}
