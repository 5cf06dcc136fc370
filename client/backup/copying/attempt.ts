import type { Id } from '../../../contract/values';
import type { ProductBackupStatus } from '../../core/host/bridges';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readProductBackupStatus } from '../phone-copy/status';
import type { BackupAttempt, BackupAttemptRecord } from './services';

/** A run's record while it is being written. */
export interface OpenAttempt extends Omit<BackupAttempt, 'finish'> {
  /** Keeps it among the earlier ones; the first call decides. */
  close(status: Partial<ProductBackupStatus>, failure?: unknown): void;
}

/** A copy that can't be read tells nothing of its past. */
function presentStatus(resource: { id: Id }): Partial<ProductBackupStatus> {
  try {
    return readProductBackupStatus(resource);
  } catch {
    return {};
  }
}

function isKept(scope: string, record: BackupAttemptRecord): boolean {
  try {
    return window.VarnoBackupHistory?.createStore(localStorage).append(scope, record) === true;
  } catch {
    return false;
  }
}

/** Null until the history is there. */
export function openAttempt(
  scope: string,
  resource: { id: Id },
  trigger: BackupAttemptRecord['trigger'],
): OpenAttempt | null {
  const attempt = window.VarnoBackupHistory?.createAttempt({ trigger, initial: presentStatus(resource) });
  if (!attempt) return null;
  let isClosed = false;
  return {
    ...attempt,
    close(status, failure) {
      if (isClosed) return;
      isClosed = true;
      state.androidBackupHistoryFailedScope = isKept(scope, attempt.finish(status, failure)) ? '' : scope;
      services.renderAndroidBackupHistory();
    },
  };
}
