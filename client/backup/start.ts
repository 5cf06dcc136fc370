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
import { showCatalogueFailure, showOfflineProductSearchMessage } from './in-use/offline-search-message';
import { currentDatabaseBackupScope, databaseBackupApiContext, databaseBackupApiContextCurrent } from './in-use/scope';
import { clearChosenDatabaseBackupData, synchronizeDatabaseBackupScope } from './in-use/scope-change';
import { applyChosenWindowsBackupQuery, showChosenWindowsBackupProduct } from './in-use/windows-backup';
import { startPhoneCatalogue } from './phone-catalogue/start';
import { startPhoneCopy } from './phone-copy/start';
import { startProductView } from './product-view/product-view';

/**
 * Working on with a copy of the shop's products while its database can't be reached.
 *
 * - `choice/` The database doesn't answer. Shall we work on with its last backup?
 * - `in-use/` Working with that backup, and saying all the time how old its prices are
 * - `product-view/` One product of a backup, to be looked at only
 * - `phone-copy/` The copy of the shop's products that lies on the phone, and what its user may see of it
 * - `copying/` How the phone's copy gets there and stays up to date
 * - `copy-card/` How old is the phone's copy, and did the last copying work?
 * - `phone-catalogue/` All products in the phone's memory, so that a search answers at once
 * - `fresh-matches/` What the phone finds at once, and what the database adds to it a moment later
 * - `copy-first/` A product opens from the phone's copy at once; has somebody changed it meanwhile?
 * - `compatible-copy/` The copy that the server makes where the shop's database belongs to an older program
 */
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
    showCatalogueFailure,
  });
  startPhoneCopy();
  startPhoneCatalogue();
  startFreshMatches();
  startProductView();
}
