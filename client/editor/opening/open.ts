/*
 * Opens an existing product in the editor, from a copy or a waiting save where there is one,
 * otherwise from the database. A fresh opening is put together in beginOpening, guarded by
 * runOpening and carried out by readAndShow, which fills the form while the dialog is still closed
 * and shows it last. Because the user can turn elsewhere during each wait, the opening carries a
 * test, isCurrent, that is asked again after waits before the form is touched further. A failed
 * read ends in openOtherwise, which tries a copy on the phone or reports the error. The desktop
 * waits for details and, for a limited time, sales; the phone shows the product first.
 */
import type { PosProduct, PosProductMetadata } from '../../../contract/editor';
import type { CurrencyTest } from '../../core/current';
import {
  isAndroidFullCatalogMode,
  isAndroidOfflineProductLookup,
  isNativeApp,
  isWindowsFullCatalogMode,
} from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { editorDialog, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { currentUser } from '../../core/rights/scoped-identity';
import { provide, services } from '../../core/services';
import { resourceOf } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { fillPosProductSelects } from '../choices/fill-selects';
import { hasUsualQuantities, showReading } from '../sales-figures/figures';
import type { EditorOpenOptions } from '../services';
import { endEditorWork, productRead } from './close';
import { fillPosProductForm, showPosProductFacts } from './fill-form';
import { hidePosProductLoading, setPosEditorDataReady, showPosProductLoading } from './modes';
import { showProductToRead } from './read-view';
import { lacksChoiceOf, outcomeOf, type ProductRead, readProduct, readProductSales, settle } from './reads';
import { clearEditor, holdShownProduct, showEditor } from './turn-to-product';
import { rememberShownInput } from './typed-input';

/**
 * A read that ends sooner shows no overlay, which would otherwise flash up and vanish.
 */
const overlayDelayMs = 120;
/** A product that is opened for its price doesn't wait longer for its sales. */
const longestSalesWaitMs = 2000;

/** One opening: whoever closes the editor or opens another product ends it. */
interface Opening {
  barcode: string;
  dialog: HTMLDialogElement;
  form: HTMLFormElement;
  resourceId: string;
  accountId: string;
  isCurrent: CurrencyTest;
  wantsDollarsFirst: boolean;
  earlySales?: EarlySales;
}

/** Sales that set out together with the product, and on whose behalf. */
interface EarlySales {
  /**
   * Compared with the scope at the time the phone editor is shown: if it has changed, the figures
   * are loaded again.
   */
  scope: string;
  /**
   * Doesn't reject: a failed load becomes false.
   */
  reading: Promise<boolean>;
}

const accountId = (): string => String(currentUser()?.id ?? '');

/**
 * Gives true when the product is shown, false when it isn't or is no longer wanted, and undefined
 * when the page has no editor.
 */
async function openPosProductEditor(barcode: string, options: EditorOpenOptions = {}): Promise<boolean | undefined> {
  const saving = window.VarnoProductBackgroundSave;
  if (saving?.isClosing()) await saving.waitForClose();
  // It says in which currency the product is to open.
  if (isNativeApp() && !window.VarnoUsdPurchase) await areaReady('dollars').catch(() => {});
  if (isWindowsFullCatalogMode() && services.databaseBackupReadOnly()) return showFromBackup(barcode);
  const isWanted = options.isCurrent ?? (() => true);
  if (!isWanted()) return false;
  // With fromDatabase set, both the waiting save and the backup copy are passed over.
  const mayBeCopy = !options.fromDatabase;
  if (mayBeCopy && (await services.openWaitingSave(barcode))) return true;
  if (mayBeCopy && (await services.tryOpenBackupFirstProduct(barcode, { isCurrent: isWanted }))) return true;
  // No await lies between this check and the assignment below, so two calls can't both find the
  // place empty and start an opening each.
  if (state.posProductOpenPromise) return state.posProductOpenPromise;
  const [dialog, form] = [editorDialog(), editorForm()];
  if (!dialog || !form) return undefined;
  services.captureInquiryEditorReturn();
  const opening = beginOpening(barcode, dialog, form, isWanted);
  const promise = runOpening(opening);
  state.posProductOpenPromise = promise;
  try {
    return await promise;
  } finally {
    // Cleared only if it is still this promise, so a later opening's entry stays.
    if (state.posProductOpenPromise === promise) state.posProductOpenPromise = null;
  }
}

function showFromBackup(barcode: string): boolean {
  if (services.usingChosenDatabaseBackup()) return services.showChosenWindowsBackupProduct(barcode);
  services.notice('现在用的是只读备份，不能打开商品编辑，请先重新连接商品数据库', true);
  return false;
}

function beginOpening(
  barcode: string,
  dialog: HTMLDialogElement,
  form: HTMLFormElement,
  isWanted: CurrencyTest,
): Opening {
  // Asked once and kept in the opening, because the answer is needed only after all the reads.
  const wantsDollarsFirst = window.VarnoUsdPurchase?.wantsDirectEditor() ?? false;
  endEditorWork();
  // The test also wants the form to be in edit mode with this barcode, so it can hold only once
  // clearEditor has set both.
  const isCurrent = holdShownProduct(form, barcode, isWanted);
  const resourceId = resourceOf(services.posProductMetadataCacheKey());
  return { barcode, dialog, form, resourceId, accountId: accountId(), isCurrent, wantsDollarsFirst };
}

async function runOpening(opening: Opening): Promise<boolean> {
  const reading = new AbortController();
  productRead.controller?.abort();
  productRead.controller = reading;
  const mode = state.databaseConnection?.mode;
  window.VarnoProductReadTiming?.begin(opening.barcode, mode);
  clearEditor(opening.barcode, opening.dialog, opening.form);
  // Taken after clearEditor, so that hideOverlay compares with the token of this opening and
  // leaves alone an overlay that belongs to a later one.
  const token = state.posProductLoadToken;
  const overlay = setTimeout(() => {
    if (opening.isCurrent()) showPosProductLoading(mode);
  }, overlayDelayMs);
  // On success this runs twice, before the editor appears and again in the finally block. The
  // second run changes nothing.
  const hideOverlay = (): void => {
    clearTimeout(overlay);
    if (state.posProductLoadToken === token) hidePosProductLoading();
  };
  try {
    // The await matters: without it a rejection would leave the function past the catch, and
    // openOtherwise would not run.
    return await readAndShow(opening, reading.signal, hideOverlay);
  } catch (error) {
    return await openOtherwise(opening, error);
  } finally {
    window.VarnoProductReadTiming?.capture()?.finish();
    hideOverlay();
    if (productRead.controller === reading) productRead.controller = null;
  }
}

async function readAndShow(opening: Opening, signal: AbortSignal, hideOverlay: () => void): Promise<boolean> {
  const { barcode, form, isCurrent, resourceId } = opening;
  const isPhone = isAndroidFullCatalogMode();
  // What is being saved belongs to what is shown: the next save must know its version.
  await window.VarnoProductBackgroundSave?.whenSaved(barcode);
  if (!isCurrent()) return false;
  // Started before the product is read, so that both run side by side. Settling keeps an early
  // failure from going unhandled until outcomeOf throws it below.
  const others = settle(readBesideProduct(opening, isPhone));
  if (isPhone && state.databaseConnection?.mode === 'remote') opening.earlySales = readSalesEarly(opening);
  const read = await readProduct(barcode, { signal, resourceId, isCurrent });
  if (!isCurrent()) return false;
  const { product } = read;
  // A copy, so that fields assigned on the product later don't change the base that drafts are
  // compared with.
  state.onlineProductDraftBase = { resourceId, accountId: opening.accountId, barcode, product: { ...product } };
  fillPosProductForm(form, product);
  showPosProductFacts(product);

  if (!isPhone) window.VarnoProductPriceHistory?.open(barcode, isCurrent);
  // Strict on the desktop; on the phone only if the details came along with the product.
  const details = settle(openDetails(read, isCurrent, !isPhone || read.details !== null));
  // On the desktop a failure here throws into openOtherwise, and a false answer ends the opening.
  // The phone goes on and looks at the outcome after showing.
  if (!isPhone && (!outcomeOf(await details) || !isCurrent())) return false;

  const metadata = await metadataWithChoicesOf(product, outcomeOf(await others), isCurrent);
  if (!metadata) return false;
  fillPosProductSelects(metadata, product.category_code, product.unit_code, product.subcategory_code);
  // Without the right to change, the save keys stay disabled, as clearEditor left them.
  if (read.mayChange) openForChanges();
  else showProductToRead(product);
  window.VarnoProductPhoto?.open(product, isCurrent);
  if (opening.wantsDollarsFirst) await window.VarnoUsdPurchase?.whenReadyToEdit();
  if (!isCurrent()) return false;

  hideOverlay();
  // Taken after the fields and choices are filled and before the dialog opens, so what the program
  // filled in doesn't count as typed.
  rememberShownInput();
  showEditor(opening.dialog);
  const suppliers = window.VarnoSupplierDirectory;
  void suppliers?.load({ canManage: services.canManagePosSuppliers(), isActive: isCurrent });
  if (isPhone) readForOpenPhoneEditor(opening, details);
  return true;
}

function openForChanges(): void {
  setPosEditorDataReady(true);
  services.updateSecondRetailPermission();
  services.updatePosRetailPriceWarning();
  setEditorStatus('');
}

/** Far from the shop's computer every read takes long: the figures don't wait for the product. */
function readSalesEarly({ barcode, isCurrent }: Opening): EarlySales {
  const metadataOverlap = services.cachedPosProductMetadata() !== null;
  const reading = services.loadPosSales(barcode, { isCurrent, metadataOverlap });
  return { scope: services.posRecentSalesOrderScope(), reading: reading.catch(() => false) };
}

/** On the phone the figures follow once the product is shown. */
async function readBesideProduct(opening: Opening, isPhone: boolean): Promise<PosProductMetadata> {
  // The desktop waits for both, and a failure of either fails the opening. On the phone only the
  // metadata counts.
  const [metadata] = await Promise.all([
    services.loadPosProductMetadata(),
    isPhone ? undefined : readSalesForAWhile(opening),
  ]);
  return metadata;
}

/** What takes longer follows into its place, or says there why it doesn't. */
async function readSalesForAWhile({ barcode, isCurrent }: Opening): Promise<void> {
  const reading = readProductSales(barcode);
  // Sales that fail after 1500 ms make this reject, and the opening with it. Sales that fail after
  // 2500 ms come too late: the timer has already let the product through.
  const isLate = await Promise.race([
    reading.then(() => false),
    new Promise<true>((resolve) => setTimeout(resolve, longestSalesWaitMs, true)),
  ]);
  if (!isLate) return;
  reading.catch(() => {});
  if (isCurrent() && !hasUsualQuantities()) showReading({ always: true, selected: false });
}

async function openDetails({ product, details }: ProductRead, isCurrent: CurrencyTest, strict: boolean) {
  const module = window.VarnoProductEditorDetails;
  // Without the details module there is nothing to wait for, which counts as success.
  return module ? module.open(product, isCurrent, { strict, prefetched: details }) : true;
}

/** Null when the product is no longer wanted. */
async function metadataWithChoicesOf(
  product: PosProduct,
  metadata: PosProductMetadata,
  isCurrent: CurrencyTest,
): Promise<PosProductMetadata | null> {
  if (!isCurrent()) return null;
  // If the product has a category that the list lacks, the list is read once more past the cache.
  // The second answer is taken as it comes, without another check.
  if (!lacksChoiceOf(metadata, product)) return metadata;
  const newest = await services.loadPosProductMetadata({ force: true });
  return isCurrent() ? newest : null;
}

function readForOpenPhoneEditor(
  { barcode, dialog, isCurrent, earlySales }: Opening,
  details: Promise<{ value: boolean } | { error: unknown }>,
): void {
  // Without early sales the left side is undefined, so the figures are loaded now.
  if (earlySales?.scope !== services.posRecentSalesOrderScope()) void services.loadPosSales(barcode, { isCurrent });
  window.VarnoProductPriceHistory?.open(barcode, isCurrent);
  void details.then((outcome) => {
    const isMissing = 'error' in outcome || !outcome.value;
    // The note is left out while a save is pending, so it can't replace the status of that save.
    if (isMissing && isCurrent() && dialog.open && !state.posEditorSavePending)
      setEditorStatus('库存等附加资料没有读到');
  });
}

/** The database can't be read: a copy may still show the product. */
async function openOtherwise({ barcode, isCurrent, earlySales }: Opening, error: unknown): Promise<boolean> {
  // Early sales may already have filled in figures for a product that did not open.
  if (earlySales && isCurrent()) services.resetPosSales();
  if (isCurrent()) await services.promptDatabaseBackup(error);
  if (isCurrent() && isAndroidOfflineProductLookup()) {
    // A copy that fails to open counts as not shown, and the original error is reported below.
    const isShown = await services.openAndroidBackupProduct(barcode).catch(() => false);
    if (isShown) {
      window.VarnoProductReadTiming?.capture()?.finish('phone');
      return true;
    }
  }
  // Once the opening has ended, the form may belong to another product, so neither the reset nor
  // the message may reach it.
  if (!isCurrent()) return false;
  window.VarnoSupplierDirectory?.reset();
  window.VarnoProductEditorDetails?.reset();
  setPosEditorDataReady(false);
  services.updateSecondRetailPermission();
  const message = error instanceof Error ? error.message : String(error);
  setEditorStatus(`商品没有打开：${message}`);
  services.notice(message, true);
  return false;
}

export function startOpeningProducts(): void {
  provide({ openPosProductEditor });
}
