/*
 * Takes a new product from the open editor form and writes it to the local journal without asking
 * the database to create it. `saveOfflineNewProduct` checks the scope, then the fields, lets
 * `keep` gather and store everything, and only then leaves the editor. A refusal inside `keep` is
 * thrown and shown to the user, while a plain false ends the save without a further message. Since
 * several steps wait, one currency test taken before the first wait guards both the write and the
 * closing of the editor.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { barcodeOf, editorField, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { normalizeDetails } from '../new-product-fields/details';
import { canonicalBarcode } from '../new-product-fields/product-rules';
import { localNewProductJournal, scopeKey } from '../new-product-journal/page-journal';
import { localNewProductSyncConnection } from '../new-product-sync/connection';
import type { EditorAction } from '../services';
import { localNewBarcodeExists } from './known-barcode';
import type { NewProductFields, NewProductOptions } from './services';

/** Keeps the new product in the editor on this device, until the database can be asked. */

type Label = Pick<EditorAction, 'target'>;

const messages = {
  otherScope: '账号、授权或商品数据库已变化，请关闭后重新新建；输入还在这里',
  busy: '商品图片还在处理，请稍等再保存',
  otherBarcode: '已保存的新商品不能换条码；要换条码，请放弃这件再重新新建',
  exists: '备份里已经有这个条码，没有保存',
  editorChanged: '编辑页已经换了商品，没有保存',
};
/**
 * A target without an entry, such as `none`, gets the kept text with no sentence about printing.
 */
const printers: Partial<Record<Label['target'], string>> = { bluetooth: '蓝牙', computer: '电脑' };

function keptText({ target }: Label): string {
  const printer = printers[target];
  const kept = `已保存到${isAndroidFullCatalogMode() ? '手机' : '本机'}，待同步；商品还没有建到电脑。`;
  return printer ? `${kept}同步后由${printer}打印价签。` : kept;
}

const mustLookAtPrice = (): boolean =>
  services.blockSaveForRetailEndingConfirmation(
    services.getPosMoneyNumber(editorField('retail_price')),
    services.posEditorCostForCalculation(),
  );

export async function saveOfflineNewProduct(continueScanning = false, label: Label | null = null): Promise<boolean> {
  const form = editorForm();
  const key = scopeKey();
  if (!form || !key || form.dataset.offlineCreateScope !== key) {
    setEditorStatus(messages.otherScope);
    return false;
  }
  // The order matters: the price question comes up only once the form and the short name have
  // passed.
  if (!services.validatePosEditorForm(form) || !services.validateNewProductShortName() || mustLookAtPrice()) {
    return false;
  }
  const isSame = holdCurrent(
    scopeKey,
    () => state.posEditorOpenGeneration,
    () => form.dataset.offlineCreate,
  );
  // Set before the first wait and cleared in `finally`, so a refusal or an error can't leave it
  // standing.
  state.posEditorSavePending = true;
  try {
    if (!(await keep(form, isSame, label))) return false;
  } catch (error) {
    const text = `没有保存：${connectionErrorText(error)}`;
    setEditorStatus(text);
    services.notice(text, true);
    return false;
  } finally {
    state.posEditorSavePending = false;
    window.VarnoAndroidProductActions?.sync();
  }
  // The product is stored by now. If another one was opened meanwhile, that editor stays open, yet
  // the list is redrawn and the answer is still true.
  if (isSame()) leaveEditor(continueScanning, label ?? { target: 'none' });
  services.renderLocalNewProducts();
  return true;
}

/** False when the user doesn't want it so after all. */
async function keep(form: HTMLFormElement, isSame: CurrencyTest, label: Label | null): Promise<boolean> {
  if (window.VarnoProductPhoto?.busy()) throw new Error(messages.busy);
  const barcode = canonicalBarcode(barcodeOf(form));
  const { localNewBarcode } = form.dataset;
  // A product kept under 779 can be saved again as 779, but 780 is refused before the journal is
  // touched.
  if (localNewBarcode && localNewBarcode !== barcode) throw new Error(messages.otherBarcode);
  if (await localNewBarcodeExists(barcode)) throw new Error(messages.exists);
  const input = await services.readNewProductInput();
  if (!input) return false;
  const supplierIntent = window.VarnoSupplierDirectory?.captureLocalCreate?.() ?? null;
  // Without a label the key is left out altogether, which keeps an earlier label, whereas a null
  // image takes the earlier image away.
  const options: NewProductOptions = {
    details: normalizeDetails({ ...input.details, supplierIntent }),
    image: (await window.VarnoProductEditorDetails?.newProductImageRecord?.()) ?? null,
    ...(label ? { editorAction: { target: label.target } } : {}),
  };
  // Checked after the last wait that gathers input, so nothing read from one product is stored for
  // another.
  if (!isSame()) throw new Error(messages.editorChanged);
  // It lies nowhere else: on a full device the browser would clear it away, unless it is asked not to.
  void navigator.storage?.persist().catch(() => {});
  // What a new product can't do without, the journal asks for.
  await localNewProductJournal().save({ ...input.product, barcode, is_disabled: false } as NewProductFields, options);
  return true;
}

function leaveEditor(continueScanning: boolean, label: Label): void {
  // What the editor held of a failed save is kept too.
  window.VarnoProductBackgroundSave?.settle();
  services.closePosProductEditor();
  $('#globalSearchStatus:has([data-new-product])')?.classList.add('hidden');
  // With a connection ready, the list opens in place of the notice, and the scanner is not
  // reopened.
  if (localNewProductSyncConnection().ready) {
    // The database had refused it: now it can be sent again.
    void services.openLocalNewProducts();
    return;
  }
  services.notice(keptText(label));
  if (continueScanning) services.reopenScannerAfterDeferredSave();
}
