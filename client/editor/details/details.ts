/*
 * Reads the stock and details of an opened product, shows them, and offers these actions to the
 * rest of the editor on window. open resets the page, reads the stock first and the whole details
 * second, so the stock can be usable even if the second read fails. Both steps fill the shared
 * shown state, from which the combined save is built. After each wait a check decides whether the
 * answer still belongs to the product on screen. A save that was left half done comes with the
 * details, and completeRecovery sends it again.
 */
import { editorPaths, type PosProduct, type PosProductEditorDetails, productParts } from '../../../contract/editor';
import type { PosProductEditorSaveReply } from '../../../contract/saving';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { editorField, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { errorStatus } from '../../core/requests/error';
import { isInDoubt, withDoubt } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import type { DetailsOpenOptions, UnverifiedDetails } from '../services';
import { startCartonCalculator } from '../stock/carton-calculator';
import { startInventoryReasons, validateInventoryReason } from '../stock/reasons';
import { formatStock } from '../stock/rules';
import { combinedSavePath, prepareCombinedSave, takeReply } from './combined-save';
import {
  allowNetContent,
  clearInventoryFields,
  closeNetSection,
  comparisonText,
  type DetailTexts,
  openNetSection,
  productOwnsChineseName,
  refreshDetailFields,
  showCodes,
  showComparison,
  showGists,
  showStock,
  showStockState,
  tellLastSave,
  typedDetails,
  writeChineseName,
  writeDetails,
} from './fields';
import { newNetContentInput, saveCreatedNetContent } from './net-content';
import { emptyDetails, hasEditableStock, holdProduct, shown } from './shown';

/**
 * Counts for each read by itself, so opening a product may take up to twice as long.
 */
const readMs = 12_000;
const inventoryScope = '?scope=inventory&include_price_history=false';

/**
 * The latest read; a new one or a reset aborts it.
 */
let read: AbortController | null = null;

function reset(loading = false): void {
  closeNetSection();
  read?.abort();
  read = null;
  // The generation rises instead of starting over, so the release of an earlier save finds another
  // number and does nothing.
  Object.assign(shown, emptyDetails, { generation: shown.generation + 1 });
  refreshDetailFields();
  clearInventoryFields();
  writeDetails({ supplier: '', netQuantity: '', netUnit: '', chineseName: '' });
  showStockState(loading ? 'loading' : '');
  $('#posEditorInternalCode')?.replaceChildren('—');
  allowNetContent(false);
  tellLastSave('');
  showComparison(comparisonText);
}

async function readDetails(barcode: string, scope: string): Promise<PosProductEditorDetails> {
  read?.abort();
  const own = new AbortController();
  read = own;
  const signal = AbortSignal.any([own.signal, AbortSignal.timeout(readMs)]);
  const path = editorPaths.product + encodeURIComponent(barcode) + productParts.editorDetails + scope;
  try {
    return await services.api<PosProductEditorDetails>(path, {
      preserveDatabaseSessionOnForbidden: true,
      transientRetry: false,
      signal,
    });
  } catch (error) {
    // Only the time limit gets this message. When a reset or a newer read aborted this one, own is
    // aborted too and the error passes through as it is.
    throw signal.aborted && !own.signal.aborted ? new Error('读取库存等资料超时，请重新打开商品') : error;
  }
}

/**
 * False means that another product has taken over. A failed read still answers true unless strict
 * is set, in which case the error is shown and thrown on.
 */
async function open(
  product: PosProduct,
  isWanted: CurrencyTest,
  { strict = false, prefetched = null, backupDisplay = null }: DetailsOpenOptions = {},
): Promise<boolean> {
  reset(true);
  // reset has just emptied this field, and where the product record owns the name, showWhole won't
  // fill it.
  if (productOwnsChineseName()) writeChineseName(String(product.additional_info ?? ''));
  Object.assign(shown, {
    barcode: String(product.barcode),
    isCurrent: isWanted,
    loadedProduct: { ...product },
    unverifiedDisplay: prefetched?.inventory_only && backupDisplay ? { ...backupDisplay } : null,
  });
  const isCurrent = holdProduct();
  try {
    // Prefetched details serve both steps, so no request is sent.
    const inventory = prefetched ?? (await readDetails(shown.barcode, inventoryScope));
    if (!isCurrent()) return false;
    showInventory(inventory);
    return await openWhole(product, inventory, prefetched, backupDisplay, isCurrent);
  } catch (error) {
    if (!isCurrent()) return false;
    showFailure(error, strict);
    if (strict) throw error;
    return true;
  }
}

function showInventory(inventory: PosProductEditorDetails): void {
  shown.detail = { ...inventory, displayed_note: '' };
  // Only an explicit false counts; a missing value means that the details can be saved.
  shown.baseOnly = inventory.product_save_supported === false;
  if (inventory.inventory_only) {
    // checkInventoryOnly later compares the typed texts with these. Texts from the backup copy are
    // spread last and win over those on screen.
    const { supplier, netQuantity, netUnit } = typedDetails();
    const onScreen = { editor_supplier_name: supplier ?? '', net_quantity: netQuantity, net_unit: netUnit };
    shown.unverifiedDisplay = { ...onScreen, ...shown.unverifiedDisplay };
  }
  if (shown.loadedProduct && inventory.stock !== undefined) shown.loadedProduct.stock = inventory.stock;
  showStock(inventory.stock);
  takeRecovery(inventory);
  refreshDetailFields();
}

function takeRecovery({ recovery }: PosProductEditorDetails): void {
  // Only the first unfinished save is offered; with none, the notice disappears.
  shown.recovery = recovery?.[0] ?? null;
  const isOurs = shown.recovery?.can_complete === true;
  const way = isOurs ? '请点“完成上次保存”。' : '请在原来的设备上完成后再修改。';
  tellLastSave(shown.recovery ? `上次保存只完成了一部分，${way}` : '', isOurs);
}

async function openWhole(
  product: PosProduct,
  inventory: PosProductEditorDetails,
  prefetched: PosProductEditorDetails | null,
  backupDisplay: UnverifiedDetails | null,
  isCurrent: CurrencyTest,
): Promise<boolean> {
  let whole: PosProductEditorDetails;
  try {
    whole = prefetched ?? (await readDetails(shown.barcode, '?scope=full'));
  } catch (error) {
    if (!isCurrent()) return false;
    // A refusal of access always fails the opening. After another error, such as a timeout, the
    // product stays open with what the first read brought, provided its stock can be edited or the
    // database keeps none.
    const isDenied = [401, 403].includes(errorStatus(error));
    const isUsable = hasEditableStock(shown) || inventory.inventory_supported === false;
    if (!isDenied && isUsable) return true;
    throw error;
  }
  if (!isCurrent()) return false;
  // The user may have started a save during the second read, or the product may have been updated;
  // writing this answer would then cover newer values.
  if (shown.busy || shown.pendingSave || shown.loadedProduct?.updated_at !== product.updated_at) return true;
  if (whole.gid !== inventory.gid || whole.resource !== inventory.resource) {
    throw new Error('库存和附加资料不属于同一件商品，请重新打开商品');
  }
  // Both stock values stay those of the first read, whatever the second one says.
  const { stock, inventory_supported } = inventory;
  showWhole({ ...whole, stock, inventory_supported }, backupDisplay);
  return true;
}

function showWhole(whole: PosProductEditorDetails, backupDisplay: UnverifiedDetails | null): void {
  shown.detail = { ...whole, displayed_note: whole.note || whole.legacy_note || '' };
  shown.baseOnly = whole.inventory_only && whole.product_save_supported === false;
  const stored = textsOf(whole);
  // With a stock-only database the backup copy's name goes first. Where the product record owns
  // the name, undefined makes writeDetails leave the field alone.
  const chineseName = (whole.inventory_only && backupDisplay?.chinese_name) || stored.chineseName;
  writeDetails({ ...stored, chineseName: productOwnsChineseName() ? undefined : chineseName });
  showCodes(whole);
  showStock(whole.stock);
  takeRecovery(whole);
  const onScreen = {
    editor_supplier_name: stored.supplier,
    net_quantity: stored.netQuantity,
    net_unit: stored.netUnit,
  };
  // Null for a full database, whose own details are then the base for comparison.
  shown.unverifiedDisplay = whole.inventory_only ? { ...onScreen, ...backupDisplay } : null;
  allowNetContent(!whole.inventory_only);
  // Comes last because it reads the detail, baseOnly and recovery set above.
  refreshDetailFields();
}

function showFailure(error: unknown, strict: boolean): void {
  // A refusal also takes away what the first read had brought; other errors keep it.
  if ([401, 403].includes(errorStatus(error))) shown.detail = null;
  // From here on prepareCombinedSave lets only the product record through and refuses a typed
  // stock change.
  shown.baseOnly = true;
  refreshDetailFields();
  showStockState('failed');
  const message = error instanceof Error ? error.message : String(error);
  setEditorStatus(`库存等附加资料读取失败：${message}`);
  showComparison(strict ? `附加资料读取失败，请重新打开商品：${message}` : `附加资料读取失败：${message}`);
}

/**
 * Null and missing values become empty texts, so they compare equal to empty fields.
 */
const textsOf = (details: PosProductEditorDetails): Required<DetailTexts> => ({
  supplier: details.supplier?.name ?? '',
  netQuantity: String(details.net_quantity ?? ''),
  netUnit: String(details.net_unit ?? ''),
  chineseName: details.chinese_name ?? '',
});

/** What the user hasn't typed over; left as it was, the next save would write it back. */
function showStoredDetails(before: PosProductEditorDetails, now: PosProductEditorDetails): void {
  const [shownBefore, stored, typed] = [textsOf(before), textsOf(now), typedDetails()];
  // With 500 stored before and 750 now, a field still at 500 becomes 750, while a typed 600 stays.
  const textOf = (name: keyof DetailTexts): string =>
    String(typed[name]) === shownBefore[name] ? stored[name] : String(typed[name] ?? '');
  writeDetails({
    supplier: textOf('supplier'),
    netQuantity: textOf('netQuantity'),
    netUnit: textOf('netUnit'),
    chineseName: productOwnsChineseName() ? undefined : textOf('chineseName'),
  });
}

/** Sends a half-done save again, as it was, so that the database finishes it. */
async function completeRecovery(): Promise<void> {
  // Taken before the request, as takeReply replaces shown.detail and showStoredDetails needs the
  // old one to tell what was typed.
  const { recovery, detail, barcode } = shown;
  const isSameProduct = holdProduct();
  if (!recovery?.can_complete || !detail || shown.busy || !isSameProduct()) return;
  const scope = services.posProductMetadataCacheKey();
  const isCurrent = (): boolean => isSameProduct() && isPresentPlace(scope);
  shown.busy = true;
  refreshDetailFields();
  try {
    const reply = await services.api<PosProductEditorSaveReply>(combinedSavePath(barcode, detail), {
      method: 'POST',
      json: recovery.payload,
      productSaveScopeKey: scope,
      preserveDatabaseSessionOnForbidden: true,
    });
    if (!isCurrent()) return;
    // The change is 0 because the stock change in the payload isn't the one in the fields; those
    // are cleared below in any case.
    takeReply(reply, detail.displayed_note, 0);
    showStoredDetails(detail, reply.editor_details);
    shown.recovery = null;
    // The form carries the updated_at that it expects, so it has to follow the reply.
    const version = editorField('expected_updated_at');
    if (version) version.value = reply.product.updated_at ?? '';
    clearInventoryFields();
    tellLastSave('上次保存已核对完成，请重新打开商品查看最新资料。');
  } catch (error) {
    const outcome = isInDoubt(withDoubt(error)) ? '还不知道原保存是否已完成' : '原保存恢复失败';
    // The recovery stays in place and its button visible, so the user can try again.
    if (isCurrent()) tellLastSave(`${outcome}：${error instanceof Error ? error.message : String(error)}`, true);
  } finally {
    // Another product opened meanwhile has its own busy mark.
    if (isCurrent()) {
      shown.busy = false;
      refreshDetailFields();
    }
  }
}

function enableNewProductControls(): void {
  if (editorForm()?.dataset.mode !== 'create') return;
  shown.newProductControls = true;
  refreshDetailFields();
  showStock(0);
}

/**
 * Created offline, a product gets its net content section opened and its fields enabled, but no
 * preview.
 */
function enableNewProductNetContent(): void {
  const isOffline = editorForm()?.dataset.offlineCreate === 'true';
  if (isOffline) openNetSection();
  allowNetContent(true, !isOffline);
}

/**
 * The copy is shallow: it shares the pending save's object, so a failure marked after the capture
 * is seen on restoring, and that save isn't brought back.
 */
function captureDraft(): (isCurrent: CurrencyTest) => void {
  const captured = { ...shown };
  return (isCurrent) => {
    const pendingSave = captured.pendingSave?.baseFailed ? null : captured.pendingSave;
    // The new generation keeps the release of an earlier save from touching the restored state, so
    // busy has to be cleared here.
    Object.assign(shown, captured, { generation: shown.generation + 1, busy: false, pendingSave, isCurrent });
    refreshDetailFields();
    if (shown.newProductControls) enableNewProductNetContent();
    // The draft was captured before its details had arrived, so they are read again without
    // waiting for them.
    if (!shown.detail && shown.loadedProduct) void open(shown.loadedProduct, isCurrent);
  };
}

export function startProductDetails(): void {
  // Set before the form is looked for, so the actions exist on a page without one.
  window.VarnoProductEditorDetails = {
    reset,
    open,
    captureDraft,
    formatStock,
    prepare: prepareCombinedSave,
    newNetContentInput,
    saveCreatedNetContent,
    validateInventoryReason,
    enableNewProductControls,
    enableNewProductNetContent,
  };
  startInventoryReasons();
  startCartonCalculator();
  $('#recoverAndroidNetSave')?.addEventListener('click', () => void completeRecovery());
  const form = editorForm();
  if (!form) return;
  const marks = ['data-product-loaded', 'data-mode', 'data-offline-create', 'data-legacy-names'];
  // refreshDetailFields reads these marks from the form, so a change to one of them may enable or
  // disable fields.
  new MutationObserver(refreshDetailFields).observe(form, { attributeFilter: marks });
  form.addEventListener('change', showGists);
  form.addEventListener('posproductloaded', showGists);
}
