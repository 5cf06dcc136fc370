/*
 * Connects the page to the backup chooser and answers whether a backup is in use. The chooser is
 * created once from the window's module and kept in `state`; it gets the scope, the reader, the
 * dialog and the switch to phone or Windows data from here. A failure goes to it through the
 * prompt, a recovery through `markDatabaseBackupRecovered`. Read-only mode can outlast the choice
 * itself, until the rows of the backup are gone.
 */
import type { DatabaseBackupSnapshot } from '../../../contract/backup';
import { connectionErrorText } from '../../core/connection-errors';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type {
  DatabaseBackupApiContext,
  DatabaseBackupChoiceModule,
  DatabaseBackupChoiceRuntime,
  DatabaseBackupScope,
} from '../services';
import { readCurrentDatabaseBackup } from './local-backup';
import { currentDatabaseBackupScope, databaseBackupApiContextCurrent, databaseBackupReadOnlyKey } from './scope';
import { loadChosenWindowsBackup } from './windows-backup';

const unreadable = '本机备份没有打开，请检查连接后重试。';

async function usePhoneBackup({ resourceId }: DatabaseBackupScope, isCurrent: CurrencyTest): Promise<void> {
  state.androidBackupResourceInUse = resourceId;
  // A handheld terminal asks the backup for each scan and holds no list.
  const isRead = isSunmiHandheldMode() || (await services.loadAndroidOfflineCatalog({ force: true }));
  if (!isRead) throw new Error(unreadable);
  // Account or database may have changed during the load; the page must then not be drawn for the
  // old scope.
  if (!isCurrent()) return;
  services.renderOfflineProductDraftCard();
  services.renderOwnDatabaseStatus(state.dashboard);
}

async function switchBackup(
  scope: DatabaseBackupScope,
  backup: DatabaseBackupSnapshot,
  isCurrent: CurrencyTest,
): Promise<void> {
  if (!isCurrent()) return;
  if (scope.android) await usePhoneBackup(scope, isCurrent);
  else if (!(await loadChosenWindowsBackup(scope, backup, isCurrent))) throw new Error(unreadable);
}

/** The till sells without the database: a question about it would stand between cashier and customer. */
const mayAsk = (): boolean => $('#outageCheckoutDialog[open]') === null;

function createPageChoice({ create, presentDialog }: DatabaseBackupChoiceModule): DatabaseBackupChoiceRuntime {
  return create({
    getScope: currentDatabaseBackupScope,
    readBackup: readCurrentDatabaseBackup,
    mayAsk,
    present: (options) => {
      // Closes the connection dialog first, so that the question doesn't open on top of it.
      $('#databaseConnectionDialog [data-db-close]')?.click();
      return presentDialog(options);
    },
    switchBackup,
    retry: () => services.retryCurrentDatabaseBackup(),
  });
}

/** The page's one chooser; null on a page without the module. */
export function databaseBackupChoice(): DatabaseBackupChoiceRuntime | null {
  const module = window.VarnoDatabaseBackupChoice;
  // While the module is absent nothing is stored, so a later call can still create the chooser.
  if (!state.databaseBackupChoiceRuntime && module) state.databaseBackupChoiceRuntime = createPageChoice(module);
  return state.databaseBackupChoiceRuntime ?? null;
}

export function usingChosenDatabaseBackup(): boolean {
  return databaseBackupChoice()?.isUsingBackup() === true;
}

export function databaseBackupReadOnly(): boolean {
  if (usingChosenDatabaseBackup()) return true;
  // A retry may end the choice before the list on screen has been replaced.
  return Boolean(state.chosenWindowsBackup) && state.databaseBackupReadOnlyMarker === databaseBackupReadOnlyKey();
}

/**
 * The key holds account, database and store: a retry begun in store 3 no longer counts as pending
 * once store 4 is shown.
 */
export function databaseBackupReconnectPending(): boolean {
  return Boolean(state.databaseBackupRetry) && state.databaseBackupRetry?.scopeKey === databaseBackupReadOnlyKey();
}

/**
 * Ends the choice and drops marker and rows together. With the rows and a matching marker left
 * behind, the page would stay read-only.
 */
export function markDatabaseBackupRecovered(): void {
  databaseBackupChoice()?.handleHealthy();
  state.databaseBackupReadOnlyMarker = null;
  state.chosenWindowsBackup = null;
  state.databaseBackupMessage = '';
  services.renderOfflineProductDraftCard();
}

/**
 * Resolves to false where there is no chooser, so a caller needs no check of its own.
 */
export async function promptDatabaseBackup(failure: unknown): Promise<boolean> {
  return (await databaseBackupChoice()?.handleFailure(failure)) ?? false;
}

export function notifyDatabaseBackupDenial(failure: unknown, context: DatabaseBackupApiContext): void {
  // A late refusal for an earlier account, database, store or connection must not empty what is
  // shown now.
  if (!databaseBackupApiContextCurrent(context)) return;
  void services.promptDatabaseBackup(failure);
  services.clearChosenDatabaseBackupData();
  // The list says why it is empty, and is read again with the next connection.
  const reason = failure instanceof Error ? connectionErrorText(failure) : '';
  // Has to follow the clearing, which puts up the blank search prompt and would overwrite the
  // reason.
  if (reason) services.showInquiryMessage('failed', reason);
}
