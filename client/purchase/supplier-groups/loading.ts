/*
 * Fills `shown.state` with the suppliers of the product in the editor. A load drops the previous
 * state first, then takes the suppliers that came with the product when a phone edits one, or else
 * reads the paged list. Both ways fill the same fields, so the snapshot of the unedited groups and
 * the changes resumed from an earlier save follow in one place. A read that fails leaves its
 * message in the state's `error` instead of rejecting.
 */
import type { PosProductEditorContext } from '../../../contract/editor';
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import type { CurrencyTest } from '../../core/current';
import { isAndroidApp } from '../../core/host/mode';
import { barcodeOf, editorForm, modeOf } from '../../core/navigation/product-editor';
import { errorMessage } from '../../core/requests/error';
import { editsOf, groupsOf, hasDistinctKeys } from './groups';
import { takeResumed } from './resume';
import { holdState, newState, readForEditor, type SupplierGroupState, shown, takeVersions } from './shown';

/** Reads the suppliers of the product that the editor shows. */

const pageSize = 500;
const messages = {
  otherState: '商品核对状态已变化，请重新打开商品。',
  oldHost: '请先更新门店电脑上的程序，再查看供应商。',
  interrupted: '供应商没有读到，请重新打开商品。',
  incomplete: '供应商没有读完整，请重新打开商品。',
  otherDatabase: '供应商属于另一个商品数据库，请重新打开商品。',
};

export function dropGroups(): void {
  // The abort has to come first, since the controller hangs on the state that the next line lets
  // go. Raising the generation then ends the tests held from `holdState`, also for a reply that
  // arrives despite the abort.
  shown.state?.loadAbort?.abort();
  shown.state = null;
  shown.generation += 1;
}

/** Ends with the suppliers or with what went wrong, which the editor shows. */
export async function loadGroups(isActive: CurrencyTest = () => true): Promise<void> {
  dropGroups();
  const state = newState();
  shown.state = state;
  shown.draw();
  // Held only after `dropGroups` has raised the generation; held before it, the test would count
  // this very load as outdated.
  const isShown = holdState(state);
  // A caller that is no longer active stops the paging, but the end of the load asks only
  // `isShown`: a state still on show must lose its loading flag.
  const isCurrent = (): boolean => isShown() && isActive();
  try {
    const core = coreOfProduct() ?? (await readCore(state));
    if (core) takeCore(state, core);
    else await readList(state, isCurrent);
    // The snapshot is taken before the resumed changes go in, so that they count as edits in
    // `hasSupplierEdits`. If the read throws, both steps are skipped: `untouched` stays empty and
    // the resumed changes go on waiting.
    state.untouched = editsOf(state);
    takeResumed(state);
  } catch (error) {
    state.error = errorMessage(error);
  }
  if (!isShown()) return;
  state.loading = false;
  shown.draw();
}

/** Ends with the product that the suppliers are read for. */
function abortable(state: SupplierGroupState): AbortController {
  const abort = new AbortController();
  state.loadAbort = abort;
  return abort;
}

const isPhoneEdit = (): boolean => isAndroidApp() && modeOf(editorForm()) === 'edit';

const coreOfProduct = (): PosProductEditorContext | null =>
  (isPhoneEdit() && window.VarnoProductEditorContext?.peek(barcodeOf(editorForm()))) || null;

/** The editor may be reading the product anew, or the session under which it did so has been renewed since. */
async function readCore(state: SupplierGroupState): Promise<PosProductEditorContext | null> {
  const context = window.VarnoProductEditorContext;
  if (!isPhoneEdit() || !context) return null;
  const { signal } = abortable(state);
  return context.whenRead(barcodeOf(editorForm()), { signal });
}

/** Fails unless the product came with all that its suppliers need. */
export function checkCore(core: PosProductEditorContext): void {
  const { supplier_capabilities: can, supplier_resource: resource, assigned_suppliers: assigned } = core;
  // These are exact versions, not minimums: `catalogs` of 1 fails just as 3 would.
  const isKnown = can?.changes === 1 && can.item_names === 1 && can.catalogs === 2;
  if (!isKnown || !resource || !core.physical_binding_generation || !Array.isArray(assigned)) {
    throw new Error(messages.oldHost);
  }
  requireOwn(resource, assigned);
}

function takeCore(state: SupplierGroupState, core: PosProductEditorContext): void {
  checkCore(core);
  // Kept by reference, because `isCoreOutdated` compares it by identity with what `peek` returns.
  // The suppliers are cloned instead, so that changes to the groups don't reach the editor's own
  // product.
  state.core = core;
  state.resource = core.supplier_resource;
  state.assigned = structuredClone(core.assigned_suppliers);
  state.groups = groupsOf(state.assigned);
  const { changes, item_names, catalogs } = core.supplier_capabilities;
  Object.assign(state, { version: changes, namesVersion: item_names, catalogVersion: catalogs });
}

function requireOwn(resource: string, suppliers: readonly SupplierRecord[]): void {
  // One supplier of another resource fails the whole list, and so does a key that occurs twice.
  if (suppliers.some((supplier) => supplier.resource !== resource)) throw new Error(messages.otherDatabase);
  if (!hasDistinctKeys(suppliers)) throw new Error(messages.incomplete);
}

/** On the phone the list may stand in only where the host has said that it doesn't give suppliers with the product. */
function checkLegacy({ legacyEpoch }: SupplierGroupState): void {
  // A desktop, or a phone that creates a product, passes without an epoch.
  if (!isPhoneEdit()) return;
  const isAllowed =
    legacyEpoch !== null &&
    window.VarnoProductEditorContext?.legacyAllowed(barcodeOf(editorForm()), legacyEpoch) === true;
  if (!isAllowed) throw new Error(messages.otherState);
}

async function readList(state: SupplierGroupState, isCurrent: CurrencyTest): Promise<void> {
  const form = editorForm();
  const barcode = modeOf(form) === 'edit' ? barcodeOf(form) : '';
  // Taken once, before the first request, and compared around each page, so a change during the
  // paging ends the read.
  if (isPhoneEdit()) state.legacyEpoch = window.VarnoProductEditorContext?.legacyEpoch(barcode) ?? null;
  const { signal } = abortable(state);
  const choices: SupplierRecord[] = [];
  let first: SupplierListReply | null = null;
  let page: SupplierListReply;
  // The offset is the number of suppliers gathered so far: with a total of 1200 and full pages it
  // runs 0, 500, 1000. The body runs at least once, so a total of 0 still brings the resource and
  // the assigned suppliers.
  do {
    checkLegacy(state);
    page = await readPage(barcode, choices.length, signal);
    if (!isCurrent()) throw new Error(messages.interrupted);
    checkLegacy(state);
    first ??= page;
    checkPage(page, first);
    choices.push(...page.items);
    // An empty page before the total is reached would leave the offset where it was, and the loop
    // would ask for the same page forever.
    if (page.items.length === 0 && choices.length < page.total) throw new Error(messages.incomplete);
  } while (choices.length < page.total);
  // Checked over all pages together, as a supplier may come once on each of two pages.
  requireOwn(page.resource, choices);
  const { resource, assigned } = page;
  // No supplier reaches the state before the last page has passed. After a failure `resource` is
  // still empty, so `isReady` stays false.
  Object.assign(state, { resource, assigned, choices, groups: groupsOf(assigned) });
  takeVersions(state, page);
}

function readPage(barcode: string, offset: number, signal: AbortSignal): Promise<SupplierListReply> {
  const query = new URLSearchParams({
    limit: String(pageSize),
    include_stopped: 'false',
    barcode,
    offset: String(offset),
  });
  return readForEditor<SupplierListReply>(`${purchasePaths.suppliers}?${query}`, signal);
}

function checkPage(page: SupplierListReply, first: SupplierListReply): void {
  const { protocol, resource, items, assigned, total } = page;
  const isWhole = protocol === 1 && Boolean(resource) && Array.isArray(items) && Array.isArray(assigned);
  // A total that differs from the first page's means the list changed between requests, and the
  // offsets no longer fit together. The first page is compared with itself.
  const isSame = resource === first.resource && total === first.total;
  if (!isWhole || !Number.isInteger(total) || total < 0 || !isSame) throw new Error(messages.incomplete);
  requireOwn(resource, assigned);
}
