import type { DatabaseBackupSnapshot } from '../../contract/backup';
import type { DatabaseBackupScope } from './services';

/** For tests: a copy of database 7, and the page that may use it. */

export const backupScope: Readonly<DatabaseBackupScope> = {
  accountId: '1',
  resourceId: '7',
  deviceId: 'none',
  permissionKey: 'none|3',
  authorized: true,
  android: false,
};

export const backupSnapshot: Readonly<DatabaseBackupSnapshot> = {
  accountId: '1',
  resourceId: '7',
  complete: true,
  lastSuccess: '2026-09-07T12:00:00Z',
  itemCount: 3,
  snapshotId: 'a',
};
