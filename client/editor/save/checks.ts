import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { messageOf, refuseSave, type Saving } from './session';

/** What must hold before a save is put together. Whatever refuses it says why. */

/** The phone has ways of its own to save; true when one of them has taken over. */
async function phoneTakesOver({ form, action, continueScanning }: Saving, button: Element | null): Promise<boolean> {
  const deferred = window.VarnoAndroidDeferredSave;
  if (deferred?.shouldStage()) {
    await deferred.save(button);
    return true;
  }
  if (!(await services.confirmBackupFirstProduct())) return true;
  if (form.dataset.offlineCreate === 'true') {
    await services.saveOfflineNewProduct(continueScanning, action);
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
  if (!services.requireOnlinePriceChange()) return false;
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
