import { provide } from '../../core/services';
import { maybeStartAndroidProductBackup } from './automatic';
import { createManualBackupFeedback } from './feedback';
import { runProductBackup } from './page-loop';
import { readBackupWithRetry } from './retry';
import { runAndroidProductBackup } from './run';

/** Copying the shop's products to the phone, so that it finds them without the database. */
export function start(): void {
  window.VarnoProductBackup = { readBackupWithRetry, runProductBackup, createManualBackupFeedback };
  provide({ runAndroidProductBackup, maybeStartAndroidProductBackup });
  // The database was connected before this was there.
  maybeStartAndroidProductBackup();
}
