/*
 * Connects an editing session to the product editor on the page: backupFirstOptions hands over
 * callbacks that read the form, ask the page's window objects, and pass the rest on to the shared
 * services. When the session has a product to put in, apply runs putIn, inside a timing
 * measurement where there is one. While the deferred save protects the inputs nothing new may be
 * put in, so putIn asks about that before and after it writes.
 */
import { hasPhoneShell } from '../../core/host/mode';
import { barcodeOf, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { presentPlace } from '../../core/sessions/product-place';
import { hide, show } from './panel';
import type { ApplyLatestOptions, BackupFirstOptions, EditorInput, EditorInputs, LatestProduct } from './services';

/** What a session works with when it is the product editor's. */

const writtenIn = (input: EditorInput): string => (typeof input === 'string' ? input : input.value);

/** A price is written otherwise while the cursor is in it. */
function sameInput(name: string, one: EditorInput, other: EditorInput): boolean {
  // Looks for a money input of this name; for a field without one the answer is false, even if
  // both texts are equal.
  if (!editorForm()?.querySelector(`[data-pos-money][name="${CSS.escape(name)}"]`)) return false;
  return services.parsePosMoneyValue(writtenIn(one)) === services.parsePosMoneyValue(writtenIn(other));
}

const isBeingKept = (): boolean => window.VarnoAndroidDeferredSave?.protectsInputs() === true;

function refuseWhileKept(): void {
  if (isBeingKept()) throw new Error('这件商品正在保存到手机，资料暂不更新');
}

async function putIn(
  latest: LatestProduct,
  kept: EditorInputs,
  { isCurrent, ...how }: ApplyLatestOptions,
): Promise<EditorInputs | null> {
  refuseWhileKept();
  const isOpenStill = (): boolean => isCurrent() && !isBeingKept();
  if (how.replace) leaveCopy();
  const captured = await services.applyBackupFirstLatest(latest, kept, { ...how, isCurrent: isOpenStill });
  // Asked again because the keeping may have begun during the await; a check that is running then
  // ends as failed.
  refuseWhileKept();
  if (how.replace && isOpenStill()) await window.VarnoUsdPurchase?.whenReadyToEdit();
  return isOpenStill() ? captured : null;
}

/** Whoever has worked something out from the copy begins anew. */
function leaveCopy(): void {
  const form = editorForm();
  delete form?.dataset.backupFirstUsdPreview;
  form?.dispatchEvent(new CustomEvent('posproductreplaced', { bubbles: true }));
}

const apply: BackupFirstOptions['apply'] = (latest, kept, options) => {
  const step = (): Promise<EditorInputs | null> => putIn(latest, kept, options);
  return window.VarnoProductReadTiming?.capture()?.measure('应用核对资料', step) ?? step();
};

export const backupFirstOptions = (): BackupFirstOptions => ({
  autoReplaceChanges: hasPhoneShell(),
  saveVerifiedVersion: hasPhoneShell(),
  // What was typed before the store's network went away is still good on the next way.
  scope: presentPlace,
  current: (barcode) => isEditorOpen() && editorForm()?.dataset.mode === 'edit' && barcodeOf(editorForm()) === barcode,
  // Without the bridge this compares undefined with true, so no session opens.
  allowed: () => window.LumatraAppBridge?.backupFirstAuthorizationValid() === true,
  openBackup: (barcode) => services.openBackupFirstProductPreview(barcode),
  capture: () => services.captureBackupFirstInputs(),
  sameInput,
  read: (signal, barcode) => services.readBackupFirstLatest(signal, barcode),
  apply,
  show,
  canStage: () => !window.VarnoAndroidDeferredSave?.obstacle(),
  hide,
});
