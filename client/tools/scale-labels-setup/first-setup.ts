/*
 * Saves the rule that a sample label has shown as the shop's first setup, and goes straight on to
 * scanning. The rule comes from the preview that sample.ts leaves in the shared setup state. After
 * the request the dialog is closed, the state cleared and the page activated again, and only then
 * does scanEntry decide whether this user may scan.
 */
import { type ScaleFirstSetup, scaleLabelPaths } from '../../../contract/scale-labels';
import { holdCurrent } from '../../core/current';
import { ApiError, errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { scanEntry } from '../scale-labels-page/entry';
import { showScaleFailure, showScaleMessage } from '../scale-labels-page/message';
import { scaleApiRequest } from '../scale-labels-page/request';
import { scalePage, scaleScope } from '../scale-labels-page/state';
import { showInformation } from './dialog';
import {
  canSetUp,
  confirmKey,
  isSampleConfirmed,
  resetSetup,
  setup,
  setupDialog,
  showSetupStatus,
  typedCode,
} from './sample';

const controls = [
  '#scaleSetupBarcode',
  '#scaleSetupPhoto',
  '#scaleTrySample',
  '#scaleQuickConfirmed',
  '#scaleCloseSetup',
  '#scaleGoToSettings',
].join();

function setSaving(isSaving: boolean): void {
  setup.isSaving = isSaving;
  for (const control of document.querySelectorAll<HTMLInputElement | HTMLButtonElement>(controls)) {
    control.disabled = isSaving;
  }
  // Judged anew instead of simply enabled: if a failure has cleared the preview meanwhile, the key
  // stays disabled after saving ends.
  const key = confirmKey();
  if (key) key.disabled = isSaving || !isSampleConfirmed();
}

export async function confirmFirstSetup(): Promise<void> {
  const { preview, isSaving } = setup;
  if (isSaving || !canSetUp() || !preview || !isSampleConfirmed()) return;
  // The preview counts only for the shop and the code it was made for. Whoever changes a digit
  // after the preview has to read the label again.
  if (preview.store !== scalePage.config?.store_id || preview.barcode !== typedCode()) return;
  // Taken before the first wait, so that a user who has changed shop or account meanwhile neither
  // sees this failure nor starts a scan there.
  const isSameScope = holdCurrent(scaleScope);
  setSaving(true);
  showSetupStatus('正在保存标签格式…');
  try {
    const { grants } = scalePage.config;
    await saveFirstSetup({ rule: preview.rule, confirmed: true, grants, sync_mode: 'preview', first_setup_only: true });
  } catch (error) {
    if (isSameScope()) showFailure(error);
    return;
  } finally {
    // Runs after the failure is shown and also on the early return, so the controls never stay
    // locked.
    setSaving(false);
  }
  setupDialog()?.close();
  resetSetup();
  await services.activateScalePage();
  if (isSameScope()) await beginScanning();
}

const saveFirstSetup = (change: ScaleFirstSetup): Promise<unknown> =>
  scaleApiRequest(scaleLabelPaths.setup, 'POST', change);

function beginScanning(): Promise<void> | void {
  const { mode } = scanEntry(scalePage.config);
  if (mode === 'scan') return services.startBatchScan();
  if (mode === 'blocked') showScaleMessage('标签格式已保存。您还没有扫描权限，请店主在“设置”里开通。', true);
}

function showFailure(error: unknown): void {
  const isSetUp = error instanceof ApiError && error.code === 'ALREADY_CONFIGURED';
  // Somebody else was quicker: there is nothing left to do in the dialog
  if (isSetUp) {
    showInformation(error.message);
    void services.activateScalePage();
  } else if (setupDialog()?.open) showSetupStatus(errorMessage(error), true);
  // A browser may close a dialog that refuses to
  else showScaleFailure(error);
}
