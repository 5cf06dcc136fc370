/*
 * Puts one object on the window through which other scripts reach the page's services and parts of
 * its state. Most members are thin wrappers that look the service up when they are called, so they
 * follow a service that is replaced later; the toast is handed in when the object is built and
 * stays the same. Nothing is cached here: modes, scopes and flags are read from the shared state
 * at each call. Members with rules of their own, such as editing a purchased product, check them
 * first and then hand over to a service.
 */
import type { BackupFirstOptions } from '../../backup/services';
import type { InquirySearchMode, ScanOptions } from '../../inquiry/services';
import type { PurchaseResultsSort } from '../../purchase/services';
import { localizeConnectionError } from '../connection-errors';
import { esc } from '../dom';
import { isAndroidFullCatalogMode } from '../host/mode';
import { type Services, services } from '../services';
import { state } from '../state';
import { isBarcode } from '../values/barcode';
import { batchPriceWorkspace } from './batch-price';
import { catalogCategoryList, offlineProductMetadata, rememberCatalogCategoryList } from './catalog';
import { readLabelTableProducts } from './label-products';
import { cashierSettingsBackupContext, cashierStoreName, teamBackupScope } from './scopes';

/**
 * What the main page offers the feature scripts beside it, which don't see its state. They look the bridge up at each
 * call and test each member first; some members are replaced later, and some are set by the scripts themselves.
 */
export interface AppBridge extends ReturnType<typeof createAppBridge> {
  /** Set by the product screen that starts from the phone's copy: the options of its session. */
  backupFirstOptions?: () => BackupFirstOptions;
  /** Set by the phone's category settings: true while a changed order isn't saved. */
  categoryOrderDirty?: () => boolean;
}

declare global {
  interface Window {
    /**
     * Undefined until publishAppBridge has run.
     */
    LumatraAppBridge?: AppBridge;
  }
}

/**
 * Returns the literal false, so a caller can show the reason and give up in one return statement.
 */
function refuse(message: string): false {
  services.notice(message, true);
  return false;
}

/**
 * A value that isn't a barcode ends in false without a word, while a store or connection that
 * doesn't allow changes is explained by a notice. Otherwise the caller gets what the editor's
 * opening resolves to, which may be undefined.
 */
async function editPurchaseProduct(value: unknown): Promise<boolean | undefined> {
  const barcode = String(value ?? '');
  if (!isBarcode(barcode)) return false;
  if (!services.isOwnInquiryStore() || !services.canUseSelectedDatabaseWrite()) {
    return refuse('当前门店的商品不能修改，请切换到自己的门店并连接商品数据库');
  }
  return services.openPosProductEditor(barcode);
}

/**
 * A plain false, not a promise, tells the caller at once that no search was started here and that
 * it may go its own way. The history and the keyboard are put away before the search begins.
 */
function searchCategoryKeywords(): false | Promise<unknown> {
  if (!isAndroidFullCatalogMode() || !services.categoryKeywordSearchContext().active) return false;
  services.setSearchHistoryOpen(false);
  services.dismissInquirySearchKeyboard();
  return services.runInquirySearch();
}

/**
 * A failed save is reported here and resolves to undefined, so callers see no rejection and can't
 * tell the cause from the result.
 */
async function saveMobileProduct(form: HTMLFormElement): Promise<unknown> {
  try {
    // The await is needed: a promise returned without it would reject outside this try, and the
    // failure would go unreported.
    return await services.savePosProduct(form);
  } catch (error) {
    services.reportPosProductSaveFailure(error);
    return undefined;
  }
}

/**
 * Without a scope for drafts this rejects instead of showing a notice, so the caller has to catch
 * the error and show its message.
 */
async function openPendingProductDrafts(): Promise<void> {
  if (!services.offlineProductDraftScope()) throw new Error('这台设备没有可以同步的离线商品修改');
  await services.openOfflineProductSyncDialog();
}

/** Printing goes on where it stopped only on a live database. */
function printerRecoveryReady(): boolean {
  // Without a connection the mode is undefined and matches none of the three, so the answer is
  // false. A detection flag that was never set doesn't block: with mode lan, no flag and no chosen
  // backup the result is true.
  const mode = state.databaseConnection?.mode;
  return (
    state.databaseDetectionPending !== true &&
    (mode === 'lan' || mode === 'remote' || mode === 'local') &&
    !services.usingChosenDatabaseBackup()
  );
}

/**
 * What a save that is finished later needs of the open editor, handed over as one object. The
 * scripts work with the editor's own parsing, checks and price guard, so both ways of saving
 * follow the same functions.
 */
const deferredProductSaveTools = {
  mapLegacyNames: (...details: Parameters<Services['posLegacyNameChanges']>) =>
    services.posLegacyNameChanges(...details),
  number: (text: unknown) => services.posEditorNumber(text),
  money: (field: HTMLInputElement | null) => services.getPosMoneyNumber(field),
  cost: () => services.posEditorCostForCalculation(),
  validate: (form: HTMLFormElement) => services.validatePosEditorForm(form),
  guardPrice: (retail: number | null, cost: number | null) =>
    services.blockSaveForRetailEndingConfirmation(retail, cost),
  // An unset flag counts as not pending.
  isPending: () => state.posEditorSavePending === true,
  // Writes to the page's own state, so the page and the scripts see one and the same flag.
  setPending: (pending: boolean) => {
    state.posEditorSavePending = pending;
  },
  close: () => services.closePosProductEditor(),
  scan: () => services.reopenScannerAfterDeferredSave(),
};

/**
 * Offered twice, as a group and spread over the bridge itself. The spread copies the references,
 * so replacing a member in one place leaves the other as it was.
 */
const backupFirst = {
  openBackupFirstProductPreview: (barcode: string) => services.openBackupFirstProductPreview(barcode),
  captureBackupFirstInputs: () => services.captureBackupFirstInputs(),
  readBackupFirstLatest: (signal: AbortSignal, barcode: string) => services.readBackupFirstLatest(signal, barcode),
  applyBackupFirstLatest: (...details: Parameters<Services['applyBackupFirstLatest']>) =>
    services.applyBackupFirstLatest(...details),
  // Needs a scope for drafts and a catalogue scope that isn't the denied one. If A was denied,
  // this is false while the scope is A and can be true again once it is B.
  backupFirstAuthorizationValid: () =>
    services.offlineProductDraftScope() !== null && services.androidCatalogScope() !== state.androidCatalogDeniedScope,
};

/**
 * Taken from the service's own parameter, so the type follows it when the job changes.
 */
type ProductSaveJob = Parameters<Services['openQueuedProductCreate']>[0];

/** `notice` is the plain toast: what the page later puts in front of its own doesn't concern the scripts. */
function createAppBridge(notice: Services['notice']) {
  // One function under two names below, as is the catalogue context; both names reach the same
  // service.
  const closePosProductEditor = () => services.closePosProductEditor();
  const catalogBackupContext = () => services.catalogBackupContext();
  return {
    // T is what the caller expects of the reply; nothing checks it here.
    api: <T = unknown>(path: string, options?: Parameters<Services['api']>[1]): Promise<T> =>
      services.api<T>(path, options),
    notice,
    escapeHtml: esc,
    localizeConnectionError,
    databaseConnectionMode: () => state.databaseConnection?.mode,
    printerRecoveryReady,
    readLabelTableProducts,

    productEditorScope: () => services.posProductMetadataCacheKey(),
    productEditorContextScope: () => services.productEditorContextScope(),
    // Zero stands for an editor that has no generation noted yet.
    productEditorGeneration: () => state.posEditorOpenGeneration ?? 0,
    catalogUnitScope: () => services.posProductMetadataCacheKey(),
    closePosProductEditor,
    closeProductEditor: closePosProductEditor,
    focusInitialPosEditorPrice: () => services.focusInitialPosEditorPrice(),
    editPurchaseProduct,
    saveMobileProduct,
    deferredProductSaveTools,

    searchInquiryByMode: (mode: InquirySearchMode) => services.searchInquiryByMode(mode),
    categoryKeywordSearchContext: () => services.categoryKeywordSearchContext(),
    searchCategoryKeywords,
    scanLabelBarcode: (options?: ScanOptions) => services.openBarcodeScanner('label', options),
    closeProductScanner: () => services.stopBarcodeScanner({ historyBack: false }),
    openSunmiHardwareBarcode: (code: string) => services.openSunmiHardwareBarcode(code),
    batchPriceWorkspace,

    // The sort goes into the state before the reload, because loadResults is given no arguments.
    sortPurchaseResults: (key: string, direction: PurchaseResultsSort['direction']) => {
      state.purchaseResultsSort = { key, direction };
      return services.loadResults();
    },
    reloadPurchaseResults: () => services.loadResults(),

    // Just the exact kind create opens a new product; any other kind opens the editor for the
    // barcode.
    reopenProductDraft: (kind: string, barcode: string) =>
      kind === 'create' ? services.openNewPosProduct(barcode) : services.openPosProductEditor(barcode),
    captureProductDraftContext: () => services.captureProductDraftContext(),
    restoreProductDraftContext: (context: Parameters<Services['restoreProductDraftContext']>[0]) =>
      services.restoreProductDraftContext(context),
    productSaveQueueContext: () => services.productSaveQueueContext(),
    deferredProductEditContext: () => services.deferredProductEditContext(),
    pendingProductDrafts: () => services.pendingProductDrafts(),
    openPendingProductDrafts,
    viewQueuedProductCreate: (job: ProductSaveJob) => services.openQueuedProductCreate(job),
    discardQueuedProductDraftMirror: (job: ProductSaveJob) => services.discardQueuedProductDraftMirror(job),
    confirmQueuedProductDraft: (job: ProductSaveJob) => services.confirmQueuedProductDraft(job),
    reviewQueuedProductSave: (job: ProductSaveJob) => services.reviewQueuedProductSave(job),
    completeQueuedProductSave: (...details: Parameters<Services['completeQueuedProductSave']>) =>
      services.completeQueuedProductSave(...details),

    backupFirst,
    ...backupFirst,
    catalogBackupContext,
    catalogReferenceContext: catalogBackupContext,
    // Asks for the context anew at each call, so the resource is the present one.
    catalogBackupResource: () => services.catalogBackupContext().resource,
    offlineProductMetadata,
    catalogCategoryList,
    rememberCatalogCategoryList,

    teamPanelScope: () => services.teamPanelScope(),
    teamBackupScope,
    // The second argument is left undefined so that the signal lands in its own place.
    teamRosterRead: <T = unknown>(path: string, signal?: AbortSignal): Promise<T> =>
      services.teamPeopleApi<T>(path, undefined, signal),
    cashierStoreName,
    cashierSettingsBackupContext,
  };
}

/** Once a page, after the toast and before anything that may replace a member. */
export function publishAppBridge(): void {
  // A second call would put a fresh object in place of this one, and members that scripts have set
  // on it would be gone.
  window.LumatraAppBridge = createAppBridge(services.notice);
}
