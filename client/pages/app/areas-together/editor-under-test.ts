import { vi } from 'vitest';
import type { PosProduct, PosProductEditorContext, PosProductEditorDetails } from '../../../../contract/editor';
import type { ApiOptions } from '../../../core/requests/options';
import { received } from '../../../core/requests/received-under-test';
import { provide, type Services, services } from '../../../core/services';
import { beginState, state } from '../../../core/state';
import details from '../../../editor/details/panel.html?raw';
import { metadata } from '../../../editor/form-under-test';
import panel from '../../../editor/panel.html?raw';
import priceTools from '../../../editor/price-tools/panel.html?raw';
import { startEditorFormRules } from '../../../editor/start-form';
import { startEditorKeyboard } from '../../../editor/start-keyboard';
import { startProductEditor } from '../../../editor/start-product';
import { editorState } from '../../../editor/state';
import { provideSavingPending } from '../../../saving/pending';
import { startSaving } from '../../../saving/start';
import { startDialog } from '../../../ui/dialogs/dialog';

/** For tests: the product editor with its saves, and a database of one's own in place of the requests. */

export const barcode = '7790000000017';

/**
 * A complete product, so that a test names just the fields it cares about. The changes are spread
 * last and therefore win, also when they set a field to undefined.
 */
export const product = (changes: Partial<PosProduct> = {}): PosProduct =>
  ({
    barcode,
    gid: 7,
    name: 'YERBA MATE',
    short_name: 'YERBA MATE*500G',
    additional_info: '',
    category_code: '01',
    subcategory_code: '',
    unit_code: '1',
    specification: 500,
    carton_quantity: 0,
    safe_stock: 0,
    promotion_start_quantity: 0,
    total_fee_percent: 21,
    profit_percent: 30,
    retail_price: 3190,
    cost_price: 2000,
    carton_price: 0,
    promotion_price: 0,
    after_tax_price: 2420,
    suggested_retail_price: 3150,
    last_price: 2990,
    stock: 8,
    updated_at: '2026-03-12T12:00:00.000Z',
    ...changes,
  }) as PosProduct;

/**
 * The gid and stock are taken from the product, so that the two halves of a context agree; the
 * changes can still make them differ.
 */
export const detailsOf = ({ gid, stock }: PosProduct, changes: Partial<PosProductEditorDetails> = {}) =>
  ({
    gid,
    resource: '7',
    version: 3,
    stock,
    inventory_supported: true,
    inventory_only: false,
    product_save_supported: true,
    shared_save_version: 1,
    note: '',
    legacy_note: '',
    chinese_name: '马黛茶',
    internal_code: '7',
    supplier: null,
    net_quantity: '500',
    net_unit: 'g',
    recovery: [],
    ...changes,
  }) as PosProductEditorDetails;

export function contextReply(path: string, shown: PosProduct): PosProductEditorContext {
  // The generation in the request's query is handed back in the reply, so a reply can be matched
  // to its request. A path ending in "?generation=4" gives "4"; one without a query gives an empty
  // string.
  const generation = new URLSearchParams(path.split('?')[1]).get('generation') ?? '';
  return {
    protocol: 1,
    generation,
    barcode: shown.barcode,
    product: shown,
    details: detailsOf(shown),
    resource: '7',
    status: { state: 'ready' },
    save_ready: true,
    permissions: ['view_products', 'edit_product'],
    purchase_context: { state: 'verified', purchase: null },
  } as unknown as PosProductEditorContext;
}

export interface SentWrite {
  path: string;
  method: string;
  body: Record<string, unknown>;
}

/**
 * This is a live object, not a report: the services below read answer and scope from it at the
 * time of each call. Replacing one of them in the middle of a test takes effect from the next call
 * on.
 */
export interface EditorUnderTest {
  said: string[];
  writes: SentWrite[];
  /** What a request is answered with; a context for the product asked for, unless told otherwise. */
  answer: (path: string, options: ApiOptions) => unknown;
  /** The database, way and account of the moment. */
  scope: string;
}

export const snapshot = 'a'.repeat(64);
const nothing = (): void => {};

/** What the editor tells about its product has tests of its own. */
const withoutPanels: Partial<Services> = {
  setPosPriceToolPanel: nothing,
  resetPosReferencePrice: nothing,
  scheduleEditorReferencePrice: nothing,
  resetPosEditorStartPosition: nothing,
  resetPosSales: nothing,
  loadPosSales: async () => true,
  loadPosRecentSales: async () => true,
  posRecentSalesOrderScope: () => '',
  resetProductPromotionCard: nothing,
  releasePressedControl: nothing,
};

let accounts = 0;

/** Each test has an account of its own: unsaved products of another one don't come back. */
export function openEditorPage(answers: Partial<Services> = {}): EditorUnderTest {
  const parts: Record<string, string> = {
    'editor/details/panel.html': details,
    'editor/price-tools/panel.html': priceTools,
  };
  // Puts the imported panels where the page has its include marks, as in "<!-- include
  // editor/details/panel.html -->". A path that isn't in the table above leaves nothing in its
  // place, without an error.
  const markup = panel.replace(/<!-- include ([\w./-]+) -->/g, (_, path: string) => parts[path] ?? '');
  for (const dialog of document.querySelectorAll('dialog')) dialog.remove();
  document.body.innerHTML = `<div><div class="hidden" id="globalSearchStatus"></div></div>${markup}`;
  // The modules share this one state object through their imports, so it is emptied field by field
  // rather than replaced. Fields that an earlier page added would otherwise survive into this one.
  for (const field of Object.keys(state)) Reflect.deleteProperty(state, field);
  beginState(editorState, {
    dashboard: null,
    account: JSON.parse('{"id":"1"}'),
    databaseAccess: null,
    marketSearchRows: [],
  });
  accounts += 1;
  const shown: EditorUnderTest = {
    said: [],
    writes: [],
    // The barcode is the fourth piece of the path: "/api/pos-products/779/x" splits into "",
    // "api", "pos-products" and "779". The reply thus names the product that was asked for, with
    // the default fields around it.
    answer: (path) => contextReply(path, product({ barcode: path.split('/')[3] ?? '' })),
    scope: `7|lan|http://host|${accounts}`,
  };
  provide(withoutPanels);
  provideSavingPending();
  provide({
    api: async <T>(path: string, options: ApiOptions = {}): Promise<T> => {
      const method = options.method ?? 'GET';
      // Noted before the answer is awaited, so a write whose answer fails or never comes is still
      // counted as sent.
      if (method !== 'GET') shown.writes.push({ path, method, body: received(options.json) });
      const reply: unknown = await shown.answer(path, options);
      // A request that was aborted while its answer was on the way fails here, as a real fetch
      // would. Without this the editor would be given replies it had already given up.
      options.signal?.throwIfAborted();
      return reply as T;
    },
    notice: (message) => shown.said.push(message),
    // Read anew at each call, so a test that changes scope switches the database or account under
    // an open editor.
    posProductMetadataCacheKey: () => shown.scope,
    loadPosProductMetadata: vi.fn(async () => JSON.parse(JSON.stringify({ ...metadata, category_snapshot: snapshot }))),
    selectedDatabaseResource: () => null,
    selectedDatabaseMayWrite: () => true,
    usingChosenDatabaseBackup: () => false,
    databaseBackupReadOnly: () => false,
    tryOpenBackupFirstProduct: async () => false,
    confirmBackupFirstProduct: async () => true,
    canManagePosSuppliers: () => true,
    promptDatabaseBackup: async () => false,
    rememberAndroidMissingProductPrompt: nothing,
    captureInquiryEditorReturn: nothing,
    restoreInquiryAfterProductEditor: vi.fn(async () => {}),
    finishAutoBarcodeCreation: nothing,
    returnCursorToSearch: nothing,
    clearInquiryAfterProductSave: vi.fn(),
    renderMarketSearchRows: nothing,
    applyPendingAndroidLanRecovery: async () => {},
    openBarcodeScanner: vi.fn(async () => true),
    captureProductDraftContext: () => ({
      inquiryEditorReturn: null,
      onlineProductDraftBase: state.onlineProductDraftBase,
      offlineProductBase: null,
    }),
    restoreProductDraftContext: nothing,
    isOwnProductMutation: () => false,
    requireOnlinePriceChange: () => true,
    ...answers,
  });
  startDialog();
  // The dialog is looked up when the question is asked. If there is none, the answer is false, so
  // a missing dialog counts as a refusal and not as consent.
  provide({ showVarnoConfirm: async (options) => (await window.LumatraDialog?.confirm(options)) ?? false });
  startProductEditor();
  startEditorFormRules();
  startEditorKeyboard();
  startSaving();
  provide({ offlineNewProductScope: () => null });
  return shown;
}

export const dialog = (): HTMLDialogElement => need('#posProductEditor');
/**
 * Takes off the cross at the end of the message and the spaces around it: "Saved ×" reads as
 * "Saved".
 */
export const status = (): string => need('#posEditorStatus').textContent.replace(/×$/, '').trim();
export const field = (name: string): HTMLInputElement => need(`#posProductEditForm [name="${name}"]`);

/**
 * Throws with the selector in its message, so a missing element fails where it is looked for and
 * not later as a null.
 */
export function need<T extends HTMLElement>(selector: string): T {
  const found = document.querySelector<T>(selector);
  if (!found) throw new Error(`The page has no ${selector}.`);
  return found;
}

/**
 * Setting a value from a script fires no event, so the input event is sent by hand. It bubbles, so
 * that listeners on the form hear it too.
 */
export function type(name: string, value: string): void {
  field(name).value = value;
  field(name).dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }));
}

/**
 * Calls the service directly instead of clicking the button, because a click gives no promise that
 * a test could wait for.
 */
export const save = (): Promise<unknown> => services.savePosProduct(need('#savePosProductDesktop'));
