import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { messageOf, refuseSave, type Saving } from './session';

/** What must hold before a save is put together. Whatever refuses it says why. */

async function keepForLater(button: Element | null): Promise<boolean> {
  const deferred = window.VarnoAndroidDeferredSave;
  if (!deferred?.shouldStage()) return false;
  await deferred.save(button);
  return true;
}

/** The phone has ways of its own to save; true when one of them has taken over. */
async function phoneTakesOver(
  { form, action, continueScanning, printLabel }: Saving,
  button: Element | null,
): Promise<boolean> {
  if (await keepForLater(button)) return true;
  if (!(await services.confirmBackupFirstProduct())) return true;
  // The check that it waited for may have found no database.
  if (await keepForLater(button)) return true;
  if (form.dataset.offlineCreate === 'true') {
    // The desktop asks for the label with a tick, in place of a key of its own.
    const label = action ?? { target: printLabel ? 'computer' : 'none' };
    await services.saveOfflineNewProduct(continueScanning, label);
    return true;
  }
  if (form.dataset.offlineDraft !== 'true') return false;
  if ((await services.saveOfflinePosProductDraft()) && continueScanning) services.reopenScannerAfterDeferredSave();
  return true;
}

export async function mayBeSaved(saving: Saving, button: Element | null): Promise<boolean> {
  const { form, isCreate, action, isCurrent } = saving;
  if (action?.blocked) {
    services.notice('蓝牙打印机还没准备好，请稍等，或选择不打印', true);
    return false;
  }
  if (await phoneTakesOver(saving, button)) return false;
  // What already waits on the phone goes on waiting there.
  if (!form.dataset.correctedSave && !services.requireOnlinePriceChange()) return false;
  if (!isCreate && form.dataset.productLoaded !== 'true') {
    refuseSave('商品资料还没有读完，请稍等再保存');
    return false;
  }
  // The short name follows from the name: while that is missing, the form asks for it.
  const isNamed = editorField<HTMLTextAreaElement>('name')?.value.trim() !== '';
  if (isCreate && isNamed && !services.validateNewProductShortName()) return false;
  try {
    await window.VarnoUsdPurchase?.beforeSave();
  } catch (error) {
    refuseSave(messageOf(error));
    return false;
  }
  return isCurrent() && services.validatePosEditorForm(form);
}
