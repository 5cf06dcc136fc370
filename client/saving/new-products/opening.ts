/*
 * Opens the editor for a product that is created without the database, either empty or filled from
 * a draft in the journal. `openOfflineNewProduct` checks scope, metadata, barcode and draft status
 * before it touches the editor, then fills the form, restores the photo and sets the status line.
 * `tryOpenOfflineNewProduct` decides for a code whether its draft goes to that editor or to the
 * list. Both hold the scope they started with and compare it after their reads, because the
 * account or database can change meanwhile.
 */
import type { PosProductMetadata } from '../../../contract/editor';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { areaReady } from '../../core/later-areas';
import { editorDialog, editorField, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { NewProductInput } from '../../editor/services';
import { canonicalBarcode } from '../new-product-fields/product-rules';
import { localNewProductJournal, scopeKey } from '../new-product-journal/page-journal';
import { localNewProductSyncConnection } from '../new-product-sync/connection';
import { localNewBarcodeExists } from './known-barcode';
import type { NewProductFields, OfflineNewProductDraft } from './services';

/** A new product in the editor while no database can be asked: an empty one, or one that was kept here before. */

const messages = {
  unavailable: '这台设备现在不能新建商品：没有授权，或者还没有读过分类和单位，请联网后再试',
  scopeChanged: '账号或商品数据库已切换，请重新查询条码',
  exists: '备份里已经有这个条码，请直接查询这件商品',
  done: '这件商品已经建到电脑里了，更新备份后就能查到',
  sent: '这件商品已经发给电脑，请在“本机新商品”里核对',
  noPhotos: '照片功能没有加载成功，请联网后再打开；照片仍保留',
  note: '没有连接商品数据库：保存后先留在这台设备上，连上后再同步',
  noteConnected: '这件商品还在这台设备上：保存后就可以同步',
  chooseCategory: '分类列表变过了，请重新选择分类再保存',
};

export async function openOfflineNewProduct(code: string, given?: OfflineNewProductDraft): Promise<boolean> {
  const metadata = services.offlineNewProductMetadata();
  // Both are needed: the scope says whose journal is used, the metadata fills the form's lists.
  if (!scopeKey() || !metadata) {
    services.notice(messages.unavailable, true);
    return false;
  }
  const isSameScope = holdCurrent(scopeKey);
  try {
    const barcode = canonicalBarcode(code);
    // This also throws when the backup can't tell, so an unknown barcode is never taken for a new
    // one. It runs for a given draft too.
    if (await localNewBarcodeExists(barcode)) throw new Error(messages.exists);
    const draft = given ?? (await localNewProductJournal().find(barcode));
    if (!isSameScope()) throw new Error(messages.scopeChanged);
    // Only a pending draft may be edited. One in any other state has been sent or is done, and a
    // changed copy here would no longer match it.
    if (draft && draft.status !== 'pending') throw new Error(draft.status === 'synced' ? messages.done : messages.sent);
    const isShown = showInEditor(barcode, metadata, draft);
    // Three things must still hold: the same product is shown, the scope is unchanged and the form
    // is still marked for offline creation. Late answers for suppliers and photo are tested
    // against this.
    const isActive = (): boolean => isShown() && isSameScope() && editorForm()?.dataset.offlineCreate === 'true';
    window.VarnoSupplierDirectory?.loadLocalCreate?.({ intent: draft?.details?.supplierIntent ?? null, isActive });
    // False here means the user has moved on, so the status line of whatever is shown now is left
    // alone.
    if (!(await restorePhoto(draft, isActive))) return false;
    setEditorStatus(noteOn(draft));
    return true;
  } catch (error) {
    showFailure(error);
    return false;
  }
}

function noteOn(draft: OfflineNewProductDraft | null): string {
  // Reads the field, not the draft, so it has to run after the form is filled and sees a category
  // that `withPresentCategory` has emptied.
  if (draft && !editorField('category_code')?.value) return messages.chooseCategory;
  return localNewProductSyncConnection().ready ? messages.noteConnected : messages.note;
}

function showInEditor(
  barcode: string,
  metadata: PosProductMetadata,
  draft: OfflineNewProductDraft | null,
): CurrencyTest {
  services.clearForNewProduct(barcode);
  // Good for this product; whoever asks for the lists afterwards reads them anew.
  const posProductMetadataKey = services.posProductMetadataCacheKey();
  Object.assign(state, { posProductMetadata: metadata, posProductMetadataKey, posProductMetadataSavedAt: 0 });
  // `isActive` in `openOfflineNewProduct` relies on this mark.
  markForm(draft);
  const isShown = services.showNewProduct(barcode);
  services.fillNewProduct(metadata, draft && inputOf(draft, metadata));
  editorForm()?.dispatchEvent(new CustomEvent('posproductloaded', { bubbles: true }));
  if (!draft) services.focusInitialNewPosEditorName();
  return isShown;
}

/** What the editor does with the product follows from these. */
function markForm(draft: OfflineNewProductDraft | null): void {
  // An empty `localNewBarcode` means a product not kept yet; otherwise it names the draft being
  // edited.
  const marks = { offlineCreate: 'true', offlineCreateScope: scopeKey(), localNewBarcode: draft?.barcode ?? '' };
  Object.assign(editorForm()?.dataset ?? {}, marks);
  Object.assign(editorDialog()?.dataset ?? {}, { offlineCreate: 'true' });
}

/** In a newer list the same code may stand for another category: then it is chosen anew. */
function withPresentCategory(product: NewProductFields, { category_snapshot }: PosProductMetadata): NewProductFields {
  const { expected_category_snapshot: chosenFrom } = product;
  // Chosen from snapshot A with the list now at B, both codes are emptied and `noteOn` asks for a
  // new choice. If either snapshot is missing, there is nothing to compare and the codes stay.
  const isPresent = !chosenFrom || !category_snapshot || chosenFrom === category_snapshot;
  return isPresent ? product : { ...product, category_code: '', subcategory_code: '' };
}

function inputOf({ product, details }: OfflineNewProductDraft, metadata: PosProductMetadata): NewProductInput {
  const { supplier_name = '', net_quantity, net_unit, chinese_name = '' } = details ?? {};
  // `??` replaces null and undefined alone, so a quantity of 0 stays 0 instead of turning blank.
  return {
    product: withPresentCategory(product, metadata),
    details: { supplier_name, net_quantity: net_quantity ?? '', net_unit: net_unit ?? '', chinese_name },
  };
}

async function restorePhoto(draft: OfflineNewProductDraft | null, isActive: CurrencyTest): Promise<boolean> {
  if (!draft?.image) return true;
  // A failed load is swallowed here because the missing function below gives the user a clearer
  // message, which says that the photo is kept.
  await areaReady('product-photos').catch(() => {});
  const { restoreNewProductImage } = window.VarnoProductEditorDetails ?? {};
  if (!restoreNewProductImage) throw new Error(messages.noPhotos);
  await restoreNewProductImage(draft.image, isActive);
  // Restoring takes time, so the product may have been left by now.
  return isActive();
}

/** True when the code belongs to a product that was created here, and that is shown now. */
export async function tryOpenOfflineNewProduct(code: string): Promise<boolean> {
  if (!scopeKey()) return false;
  let barcode: string;
  try {
    barcode = canonicalBarcode(code);
  } catch {
    // Then it was never created here.
    return false;
  }
  const isSameScope = holdCurrent(scopeKey);
  const draft = await localNewProductJournal().find(barcode);
  // Throws instead of returning false, which would tell the caller that no such product was
  // created here.
  if (!isSameScope()) throw new Error(messages.scopeChanged);
  // What is done lies in the database, and in its copy.
  if (!draft || draft.status === 'synced') return false;
  // With the database at hand it only has to be sent.
  const isEdited = draft.status === 'pending' && !localNewProductSyncConnection().ready;
  // A pending draft without a connection is edited; pending with a connection, or already sent,
  // leads to the list. Passing the draft saves a second journal read, and the result may still be
  // false if the editor can't open it.
  if (isEdited) return openOfflineNewProduct(barcode, draft);
  await services.openLocalNewProducts();
  return true;
}
