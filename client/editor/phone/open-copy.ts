import type { OfflineProductDraft } from '../../core/host/bridges';
import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { editorDialog, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { fieldsWithheldIn, isWithoutCosts, withheldProductFields } from '../../core/rights/guarded-fields';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { OfflineProductDraftContext } from '../../saving/services';
import { restoreOfflinePosCategoryBinding } from '../choices/category-binding';
import { fillPosProductSelects } from '../choices/fill-selects';
import { endEditorWork, productRead } from '../opening/close';
import { fillPosProductForm, showPosProductFacts } from '../opening/fill-form';
import { hidePosProductLoading, setPosEditorDataReady } from '../opening/modes';
import { clearEditor, showEditor } from '../opening/turn-to-product';
import { rememberShownInput } from '../opening/typed-input';
import type { CopiedProduct } from '../services';
import { fillCopiedDetails } from './copied-details';
import { keptDraft } from './draft-store';
import { lockWithheldFields } from './withheld-fields';

/** Opens a product from the phone's copy, with what the phone has kept of changes to it. */

export interface OpenCopy {
  product: CopiedProduct;
  /** A change of it that isn't sent yet, and that the editor shows. */
  draft: OfflineProductDraft | null;
  /** A change that the phone's queue sends by itself. */
  waiting: Partial<CopiedProduct> | null;
}

interface CopyOptions {
  /** The database answers too, and is asked next. */
  preview?: boolean;
}

const isWhole = (record: object): record is CopiedProduct => Reflect.get(record, 'offline_details_complete') === true;

/** What the inquiry lists of a product isn't enough to change it. */
function readCopy(barcode: string, preview: boolean): CopiedProduct | null {
  const copied = services.readOfflineProductBackup(barcode, { preview });
  if (!copied || !isWhole(copied)) return null;
  return { ...copied, editor_supplier_name: copied.supplier?.name ?? '' };
}

/** Null when it can't be changed here now; fails with the phone's own words when the phone can't read it. */
export function openCopy(barcode: string, { preview = false }: CopyOptions = {}): OpenCopy | null {
  const isUsed = preview ? services.canUseBackupFirstProduct() : isAndroidOfflineProductLookup();
  const context = isUsed ? services.offlineProductDraftContext({ preview }) : null;
  const product = context && readCopy(barcode, preview);
  if (!context || !product) return null;
  // The database tells this user more than his copy, which he made when he mightn't know the costs.
  if (preview && isWithoutCosts(product) && !withheldProductFields(context.lease.permissions).has('cost_price'))
    return null;
  // Of a change that is on its way the database will tell by itself.
  const waiting = preview ? null : services.waitingEdit(barcode);
  const kept = keptDraft(context, barcode);
  // The queue keeps a second copy of what it couldn't send; what has arrived the phone knows by itself.
  const isSettled = kept?.status === 'synced' || (waiting !== null && kept?.request_id === waiting.id);
  const draft = isSettled ? null : kept;
  // What was refused is looked after in the list of kept changes.
  if (draft && draft.status !== 'pending') return null;
  const copy = { product, draft, waiting: waiting?.changes ?? null };
  return showCopy(copy, context, preview) ? copy : null;
}

function showCopy(copy: OpenCopy, context: OfflineProductDraftContext, preview: boolean): boolean {
  const { product, draft, waiting } = copy;
  const [dialog, form] = [editorDialog(), editorForm()];
  if (!dialog || !form) return false;
  services.captureInquiryEditorReturn();
  endEditorWork();
  productRead.controller?.abort();
  state.posProductOpenPromise = null;
  clearEditor(product.barcode, dialog, form);
  // A change that is kept goes on being changed where it is kept, also while the database answers.
  const isKeptHere = !preview || draft !== null;
  if (isKeptHere) {
    for (const element of [form, dialog]) element.dataset.offlineDraft = 'true';
    // Its figures are in the database.
    services.resetPosSales();
  } else if (window.VarnoUsdPurchase?.wantsDirectEditor()) form.dataset.backupFirstUsdPreview = 'true';
  if (draft) form.dataset.keptDraft = 'true';
  state.offlineProductBase = product;
  fillEditor(form, copy, context);
  if (isKeptHere) {
    setPosEditorDataReady(true);
    services.updateSecondRetailPermission();
    services.updatePosRetailPriceWarning();
    // While an earlier change waits to be sent, the keys say so.
    if (!waiting) setEditorStatus(statusOf(form, draft !== null));
  }
  hidePosProductLoading();
  rememberShownInput();
  showEditor(dialog);
  return true;
}

function fillEditor(
  form: HTMLFormElement,
  { product, draft, waiting }: OpenCopy,
  context: OfflineProductDraftContext,
): void {
  const changes = draft?.changes ?? {};
  const shown: CopiedProduct = { ...product, ...waiting, ...changes };
  const { category_code = '', unit_code = '', subcategory_code = '' } = shown;
  fillPosProductForm(form, shown);
  fillPosProductSelects(context.metadata, String(category_code), String(unit_code), String(subcategory_code));
  restoreOfflinePosCategoryBinding(form, changes);
  showPosProductFacts(shown);
  fillCopiedDetails(form, shown, changes);
  if (shown.cost_price !== product.cost_price) services.updatePosCalculatedPrices();
  lockWithheldFields(fieldsWithheldIn(product, context.lease.permissions));
}

function statusOf(form: HTMLFormElement, isChanged: boolean): string {
  const what = isChanged ? '这里有还没同步的修改，可以接着改' : '这是手机备份里的资料，修改会先保存在手机里';
  return form.dataset.categoryMustBeChosen === 'true' ? `${what}。请重新选择分类` : what;
}
