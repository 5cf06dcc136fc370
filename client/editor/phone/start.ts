/*
 * Registers the working functions for products opened from the phone's copy, under the names that
 * pending.ts announced or gave provisional answers. Nothing is opened or read until one of them is
 * called.
 */
import { provide } from '../../core/services';
import { applyBackupFirstLatest } from './apply-latest';
import { confirmFailedOnlineProductDraft, preserveFailedOnlineProductDraft } from './failed-save';
import { captureBackupFirstInputs } from './inputs';
import { openCopy } from './open-copy';
import { canUseBackupFirstProduct, openBackupFirstProductPreview } from './preview';
import { readBackupFirstLatest } from './read-latest';
import { saveOfflinePosProductDraft } from './save-draft';

/** Products are opened from the phone's copy: without the database, or until it has answered. */
export function start(): void {
  provide({
    // Being async, it turns an error thrown by openCopy into a rejected promise; null becomes
    // false.
    tryOpenOfflinePosProductDraft: async (barcode, options) => openCopy(barcode, options) !== null,
    saveOfflinePosProductDraft,
    preserveFailedOnlineProductDraft,
    confirmFailedOnlineProductDraft,
    canUseBackupFirstProduct,
    openBackupFirstProductPreview,
    captureBackupFirstInputs,
    readBackupFirstLatest,
    applyBackupFirstLatest,
  });
}
