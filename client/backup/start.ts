import { provide } from '../core/services';
import {
  databaseBackupChoice,
  databaseBackupReadOnly,
  databaseBackupReconnectPending,
  markDatabaseBackupRecovered,
  notifyDatabaseBackupDenial,
  promptDatabaseBackup,
  usingChosenDatabaseBackup,
} from './backup-mode';
import { presentDialog } from './choice-dialog';
import { validBackup } from './choice-rules';
import { createDatabaseBackupChoice } from './choice-runtime';
import { applyChosenWindowsBackupQuery, showChosenWindowsBackupProduct } from './chosen-windows-backup';
import { retryCurrentDatabaseBackup, verifyDatabaseBackupConnection } from './database-retry';
import { renderChosenDatabaseBackupStatus } from './in-use-marks';
import { showOfflineProductSearchMessage } from './offline-search-message';
import { startProductView } from './product-view';
import { currentDatabaseBackupScope, databaseBackupApiContext, databaseBackupApiContextCurrent } from './scope';
import { clearChosenDatabaseBackupData, synchronizeDatabaseBackupScope } from './scope-change';

/** Working on with a copy of the shop's products while its database can't be reached. */
export function startDatabaseBackup(): void {
  window.VarnoDatabaseBackupChoice = { create: createDatabaseBackupChoice, presentDialog, validBackup };
  provide({
    currentDatabaseBackupScope,
    databaseBackupApiContext,
    databaseBackupApiContextCurrent,
    databaseBackupChoice,
    usingChosenDatabaseBackup,
    databaseBackupReadOnly,
    databaseBackupReconnectPending,
    promptDatabaseBackup,
    notifyDatabaseBackupDenial,
    markDatabaseBackupRecovered,
    clearChosenDatabaseBackupData,
    synchronizeDatabaseBackupScope,
    verifyDatabaseBackupConnection,
    retryCurrentDatabaseBackup,
    applyChosenWindowsBackupQuery,
    showChosenWindowsBackupProduct,
    renderChosenDatabaseBackupStatus,
    showOfflineProductSearchMessage,
  });
  startProductView();
}
