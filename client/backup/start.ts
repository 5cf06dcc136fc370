import { provide } from '../core/services';
import { presentDialog } from './choice/dialog';
import { retryCurrentDatabaseBackup, verifyDatabaseBackupConnection } from './choice/retry';
import { validBackup } from './choice/rules';
import { createDatabaseBackupChoice } from './choice/runtime';
import { startFreshMatches } from './fresh-matches/start';
import { renderChosenDatabaseBackupStatus } from './in-use/marks';
import {
  databaseBackupChoice,
  databaseBackupReadOnly,
  databaseBackupReconnectPending,
  markDatabaseBackupRecovered,
  notifyDatabaseBackupDenial,
  promptDatabaseBackup,
  usingChosenDatabaseBackup,
} from './in-use/mode';
import { showOfflineProductSearchMessage } from './in-use/offline-search-message';
import { currentDatabaseBackupScope, databaseBackupApiContext, databaseBackupApiContextCurrent } from './in-use/scope';
import { clearChosenDatabaseBackupData, synchronizeDatabaseBackupScope } from './in-use/scope-change';
import { applyChosenWindowsBackupQuery, showChosenWindowsBackupProduct } from './in-use/windows-backup';
import { startPhoneCatalogue } from './phone-catalogue/start';
import { startPhoneCopy } from './phone-copy/start';
import { startProductView } from './product-view/product-view';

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
  startPhoneCopy();
  startPhoneCatalogue();
  startFreshMatches();
  startProductView();
}
