/*
 * Edits products in the copy that a phone keeps, and checks what is stored as a change, what is
 * shown again and how the database's newer version is brought in. PhoneWithDrafts plays the
 * phone's bridge, with a map of drafts that tests both fill and read. Without the database, open()
 * shows the copy and a save keeps the differences. With it, preview() shows the copy first, read()
 * fetches the latest version, and applyBackupFirstLatest lays that under the user's typing. The
 * lease and the server's answers are made when asked for, so permissions and page.answer can
 * change in the middle of a test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startPhoneCopy } from '../../../backup/phone-copy/start';
import { TestPhone } from '../../../backup/phone-under-test';
import type { OfflineProductDraft } from '../../../core/host/bridges';
import { provide, services } from '../../../core/services';
import { state } from '../../../core/state';
import { start as startProductsFromCopy } from '../../../editor/phone/start';
import { waitingEdit } from '../../../saving/entry/waiting-edits';
import { startDecimalFields } from '../../../ui/numbers/decimal-handlers';
import { pretendHost } from '../../../ui/page-under-test';
import {
  barcode,
  contextReply,
  detailsOf,
  dialog,
  type EditorUnderTest,
  field,
  need,
  openEditorPage,
  product,
  snapshot,
  status,
  type,
} from './editor-under-test';

const copied = product({ name: 'Yerba Mate', cost_price: 10.129, unit_code: '2', supplier: { name: 'Sur' } });
/**
 * The snapshot identifies this list of categories. A changed category is kept together with it, so
 * that its code can't be read against another list.
 */
const metadata = {
  categories: ['01', '02'].map((code, id) => ({ id: id + 1, code, name: code })),
  subcategories: [{ id: 9, code: '0201', name: '茶', category_code: '02' }],
  units: [{ id: 2, code: '2', name: '公斤' }],
  category_snapshot: snapshot,
};

/** Keeps a copy of the shop's products, and changes of them. */
class PhoneWithDrafts extends TestPhone {
  drafts = new Map<string, Partial<OfflineProductDraft>>();
  /**
   * While this holds a text, each attempt to keep a draft is answered with it as the error, and
   * the map stays as it was.
   */
  refusal = '';
  /**
   * The bridge passes text only, so answers are JSON, and a missing product is told by found: 0
   * instead of an exception.
   */
  readProductBackupDetails = (_resource: string, code: string): string =>
    JSON.stringify(this.products.has(code) ? { ...this.products.get(code), found: 1 } : { found: 0 });
  listProductDrafts = (): string => JSON.stringify({ drafts: [...this.drafts.values()] });
  /**
   * Only the fourth and fifth arguments matter here, the barcode and the changes as JSON. An
   * ordinary draft starts as pending, under the fixed id draft.
   */
  saveProductDraft = (...[, , , code, changes]: [string, string, string, string, string]): string =>
    this.#keep({ barcode: code, request_id: 'draft', status: 'pending', changes: JSON.parse(changes) });
  /**
   * Unlike an ordinary draft, this one keeps the id of the request that failed, so that a later
   * confirmation can be matched to it.
   */
  saveFailedProductDraft = (...texts: string[]): string => {
    const [, , , code = '', changes = '', request_id = ''] = texts;
    return this.#keep({ barcode: code, request_id, status: 'unknown', changes: JSON.parse(changes) });
  };
  /**
   * Changes the status alone; the id and the changes of the draft are carried over.
   */
  markProductDraft = (...[, , , code, , mark]: string[]): string =>
    this.#keep({ ...this.drafts.get(code ?? ''), status: mark as OfflineProductDraft['status'] });
  deleteProductDraft = (...[, , , code]: string[]): string => JSON.stringify({ gone: this.drafts.delete(code ?? '') });

  /**
   * There is one draft for each barcode, and a later one replaces it.
   */
  #keep(draft: Partial<OfflineProductDraft>): string {
    if (this.refusal) return JSON.stringify({ error: this.refusal });
    this.drafts.set(draft.barcode ?? '', draft);
    return JSON.stringify(draft);
  }
}

let phone: PhoneWithDrafts;
let page: EditorUnderTest;
let permissions: string[];

beforeEach(() => {
  pretendHost('VarnoAndroid/3.0');
  localStorage.clear();
  phone = new PhoneWithDrafts([copied as never]);
  // Set before startPhoneCopy, which works with the phone found here.
  window.VarnoAndroid = phone;
  permissions = ['view_products', 'edit_product', 'write', 'view_stock', 'view_cost'];
  startPhoneCopy();
  page = openEditorPage({
    usingChosenDatabaseBackup: () => true,
    selectedDatabaseResource: () => JSON.parse('{"id":"7","is_owner":true}'),
    cachedPosProductMetadata: () => null,
    // Built anew at each call from the current permissions, so a test that reassigns them also
    // changes the lease.
    activeOfflineAuthorizationLease: () => JSON.parse(JSON.stringify({ user_id: '1', device_id: 'd', permissions })),
    canPreviewAndroidCatalogBackup: () => true,
    canUseSelectedDatabaseWrite: () => true,
    androidCatalogScope: () => '',
    renderOfflineProductDraftCard: () => {},
  });
  startProductsFromCopy();
  startDecimalFields();
  // No metadata is cached in the page, so the categories and units have to come from this entry,
  // kept for database 7.
  localStorage.setItem(services.offlineProductMetadataKey('7'), JSON.stringify(metadata));
});
afterEach(() => {
  pretendHost();
  delete window.VarnoAndroid;
  delete window.VarnoArgentinaNumbers;
  vi.unstubAllGlobals();
});

const open = () => services.tryOpenOfflinePosProductDraft(barcode);
const keptChanges = () => phone.drafts.get(barcode)?.changes;

// The price goes from 3190 to 3290 and back. The first save keeps only that field. The second
// finds no difference from the copy any more, and so removes the draft instead of keeping an empty
// one.
test('without the database a product is changed in its copy, and shows the change when it is opened again', async () => {
  expect(await open()).toBe(true);
  expect([field('retail_price').value, need<HTMLInputElement>('#posEditorSupplierSearch').value]).toEqual([
    '3.190',
    'Sur',
  ]);
  type('retail_price', '3.290');
  expect(await services.saveOfflinePosProductDraft()).toBe(true);
  expect([keptChanges(), dialog().open]).toEqual([{ retail_price: 3290 }, false]);

  await open();
  expect(field('retail_price').value).toBe('3.290');
  expect(status()).toContain('还没同步');
  type('retail_price', '3.190');
  expect(await services.saveOfflinePosProductDraft()).toBe(true);
  expect(phone.drafts.size).toBe(0);
});

test('an unchanged product, and a phone that is full, leave the editor open', async () => {
  await open();
  expect(await services.saveOfflinePosProductDraft()).toBe(false);
  expect(status()).toContain('没有改动');
  // The phone answers with an error instead of the draft. The editor has to stay open, since what
  // was typed exists nowhere else.
  phone.refusal = '手机空间不够';
  type('retail_price', '3.290');
  expect(await services.saveOfflinePosProductDraft()).toBe(false);
  expect([dialog().open, page.said.at(-1)]).toEqual([true, '手机没有存下修改：手机空间不够']);
});

test('a changed category names the list that it was chosen from, and must be chosen again without one', async () => {
  // The draft has a category but no expected_category_snapshot, so it can't be told which list the
  // code 02 came from.
  phone.drafts.set(barcode, { barcode, status: 'pending', changes: { category_code: '02' } });
  await open();
  expect(status()).toContain('重新选择分类');
  const category = field('category_code');
  // The change event counts as choosing, even though the value isn't altered. From then on the
  // snapshot is kept beside the code.
  category.dispatchEvent(new Event('change', { bubbles: true }));
  await services.saveOfflinePosProductDraft();
  expect(keptChanges()).toEqual({ category_code: '02', expected_category_snapshot: snapshot });
});

test('a change that was refused is looked after elsewhere; one that has arrived keeps nobody from the next', async () => {
  // The editor stays shut for a conflict, where a further edit would bury the refused one. A
  // synced draft no longer counts: the product opens with the copy's price, not with the draft's
  // 1.
  phone.drafts.set(barcode, { barcode, status: 'conflict', changes: { retail_price: 1 } });
  expect(await open()).toBe(false);
  expect(dialog().open).toBe(false);
  phone.drafts.set(barcode, { barcode, status: 'synced', changes: { retail_price: 1 } });
  expect(await open()).toBe(true);
  expect(field('retail_price').value).not.toBe('1');
});

// The changes may sit in a deferred edit, in the body's product or in the body itself. The first
// two may still arrive, so 3290 is shown; the failed one won't, and the copy's 3190 stays.
test.each([
  [
    'kept for later',
    { followups: { deferredEdit: { changes: { retail_price: 3290 }, extensions: {} } }, request: { body: {} } },
    '3.290',
  ],
  ['sent in vain', { followups: {}, request: { body: { product: { retail_price: 3290 }, gid: 7 } } }, '3.290'],
  ['refused', { state: 'failed', followups: {}, request: { body: { retail_price: 3290 } } }, '3.190'],
])('of a change that was %s the copy shows what may still arrive', async (_, job, shown) => {
  // The job is spread last, so its own state replaces unknown where it has one.
  const waiting = { id: 'single-1', barcode, mode: 'edit', identity: 'me', state: 'unknown', ...job };
  const queue = { context: () => ({ identity: 'me' }), engine: { rows: () => [waiting] } };
  vi.stubGlobal('VarnoProductSaveQueueUI', queue);
  provide({ waitingEdit });
  // The draft itself holds no changes and only shares its id with the waiting save, so a price of
  // 3.290 can have come from the queue alone.
  phone.drafts.set(barcode, { barcode, request_id: 'single-1', status: 'unknown', changes: {} });
  expect(await open()).toBe(true);
  expect([field('retail_price').value, field('name').value]).toEqual([shown, 'Yerba Mate']);
});

test('what this device may not see shows a dash and never becomes a change', async () => {
  // The rights to see stock and costs are missing. They are taken away before the product is
  // opened, because the fields are set up then.
  permissions = ['view_products', 'edit_product', 'write'];
  await open();
  expect(need('#posEditorCurrentStock').textContent).toBe('—');
  expect([field('cost_price').disabled, field('cost_price').placeholder]).toEqual([true, '—']);
  // The helper can write into a disabled field, where a user couldn't. Even so the cost must not
  // become a change.
  type('cost_price', '50');
  type('retail_price', '3.290');
  await services.saveOfflinePosProductDraft();
  expect(keptChanges()).toEqual({ retail_price: 3290 });
  // The same form serves the next product, so the field has to be usable again after the save.
  expect(field('cost_price').disabled).toBe(false);
});

test('costs that were no part of the copy stay as they are, now that this device may know them', async () => {
  // Takes the five cost fields out of the product. The device has the right to see costs in this
  // test, but the copy was made without them.
  const { cost_price, carton_price, total_fee_percent, after_tax_price, profit_percent, ...withoutCosts } = copied;
  phone.products.set(barcode, withoutCosts as never);
  await open();
  expect([field('cost_price').disabled, field('cost_price').placeholder]).toEqual([true, '—']);
  type('retail_price', '3.290');
  await services.saveOfflinePosProductDraft();
  // An empty cost field here means unknown and not zero; kept as a change, it would wipe out the
  // real cost.
  expect(keptChanges()).toEqual({ retail_price: 3290 });
  // A copy without costs isn't shown as a preview once the database can be reached.
  const { shown } = await preview();
  expect(shown).toBeNull();
});

test('a save whose outcome is unknown is kept under its own id until it has arrived', () => {
  const base = { resourceId: '7', accountId: '1', barcode, product: copied };
  const body = { request_id: 'single-1', name: 'YERBA MATE', cost_price: 10.13, retail_price: 3290 };
  expect(services.preserveFailedOnlineProductDraft(barcode, body, base)).toBe(true);
  expect(phone.drafts.get(barcode)).toMatchObject({ status: 'unknown', changes: { retail_price: 3290 } });
  // The confirmation of another request leaves the draft unknown; only the id it was kept under
  // marks it as synced.
  services.confirmFailedOnlineProductDraft(barcode, 'single-2');
  expect(phone.drafts.get(barcode)?.status).toBe('unknown');
  expect(services.confirmFailedOnlineProductDraft(barcode, 'single-1')).toBe(true);
  expect(phone.drafts.get(barcode)?.status).toBe('synced');
  // The lease belongs to user 1. A save begun under account 2 must not be kept in that user's
  // name, so this throws.
  const ofAnother = { ...base, accountId: '2' };
  expect(() => services.preserveFailedOnlineProductDraft(barcode, body, ofAnother)).toThrow('已经换了');
});

/** The editor shows the copy, while the database has another version of the product. */
async function preview(latest = copied) {
  provide({ usingChosenDatabaseBackup: () => false });
  state.databaseConnection = JSON.parse('{"mode":"lan"}');
  // A mock with a fresh copy for each call, so that tests can look at its calls and nothing leaks
  // from one answer into the next.
  provide({ loadPosProductMetadata: vi.fn(async () => JSON.parse(JSON.stringify(metadata))) });
  page.answer = (path) => contextReply(path, latest);
  const shown = await services.openBackupFirstProductPreview(barcode);
  const read = () => services.readBackupFirstLatest(new AbortController().signal, barcode);
  return { shown, read };
}

test('the latest values come in under what the user types', async () => {
  const newer = { ...copied, retail_price: 3500, name: 'YERBA SUAVE', category_code: '01', updated_at: 'v2' };
  const { shown, read } = await preview(newer);
  expect([shown?.localOnly, shown?.base.retail_price, field('name').value]).toEqual([false, 3190, 'Yerba Mate']);
  const price = field('retail_price');
  price.focus();
  // An unfinished number with the caret in its middle. Formatting it or setting it again would
  // disturb the user's typing.
  type('retail_price', '3.600,');
  price.setSelectionRange(2, 2);
  // What the user has touched, by field. Whatever isn't named here takes the newer value, as the
  // name does below.
  const kept = { retail_price: price.value, category_code: '02', subcategory_code: '0201', net_quantity: '1.500' };
  const verified = await services.applyBackupFirstLatest(await read(), kept, { isCurrent: () => true });
  // The returned product is the database's version, with 3.500 and 01, although the form shows
  // 3.600 and 02. Comparing with it tells what the user has really changed.
  expect([verified?.retail_price, verified?.category_code]).toEqual(['3.500', '01']);
  expect([price.value, price.selectionStart]).toEqual(['3.600,', 2]);
  expect([field('name').value, field('category_code').value, field('subcategory_code').value]).toEqual([
    'YERBA SUAVE',
    '02',
    '0201',
  ]);
  // The next save has to refer to the version just read; with the copy's older one it would look
  // like an edit of outdated data.
  expect([field('expected_updated_at').value, need('#posProductEditForm').dataset.productLoaded]).toEqual([
    'v2',
    'true',
  ]);
  expect(services.hasTypedProductInput()).toBe(true);
  // The kept 1.500 is read with its point as a thousands mark, so it gives 1500 and not one and a
  // half.
  expect(services.readProductInput({})?.details.net_quantity).toBe('1500');
});

test('a price that waits to be typed over still does when a newer one takes its place', async () => {
  const { read } = await preview({ ...copied, retail_price: 3500 });
  const price = field('retail_price');
  price.focus();
  // With the whole text selected, the next key replaces it. If the new price lost the selection,
  // typing would be added to 3500 instead.
  price.select();
  await services.applyBackupFirstLatest(await read(), {}, { isCurrent: () => true });
  expect([price.value, price.selectionStart, price.selectionEnd]).toEqual([price.value, 0, price.value.length]);
  expect(services.getPosMoneyNumber(price)).toBe(3500);
});

test('a cost that this device may not see isn’t taken away by a save', async () => {
  permissions = ['view_products', 'edit_product', 'write'];
  const { read } = await preview({ ...copied, retail_price: 3500 });
  await services.applyBackupFirstLatest(await read(), {}, { isCurrent: () => true });
  const stored = state.onlineProductDraftBase?.product ?? {};
  // The cost is left out altogether. An empty value in its place would count as an order to clear
  // the stored cost.
  expect(services.readProductInput(stored)?.fields).not.toHaveProperty('cost_price');
});

// localOnly tells that the editor goes on with the phone's draft, so the save goes there although
// the database can be reached.
test('a kept change goes on being one while the database answers', async () => {
  phone.drafts.set(barcode, { barcode, status: 'pending', changes: { retail_price: 3290 } });
  const { shown } = await preview();
  expect([shown?.localOnly, field('retail_price').value]).toEqual([true, '3.290']);
  expect(need('#posProductEditForm').dataset.offlineDraft).toBe('true');
});

test.each([
  ['the details of another product', { details: { ...detailsOf(copied), gid: 8 } }, '身份已变化'],
  ['a product without its price', { product: { ...copied, retail_price: null } }, '不完整'],
  ['a product that may no longer be changed', { permissions: ['view_products'] }, '不能修改'],
])('%s is refused', async (_, changes, message) => {
  const { read } = await preview();
  // Changed only after the preview is open, so it is the reading of the latest version that meets
  // the bad answer, not the copy.
  page.answer = (path) => ({ ...contextReply(path, copied), ...changes });
  await expect(read()).rejects.toThrow(message);
});

test('a category that the store got since is read once, before the product is shown', async () => {
  // The metadata knows only 01 and 02. An unknown 03 makes the editor fetch the list again by
  // force, past its first answer. The forced list lacks 03 as well, and there is still no third
  // call, so a missing category can't cause an endless loop.
  const { read } = await preview({ ...copied, category_code: '03' });
  await read();
  expect(vi.mocked(services.loadPosProductMetadata).mock.calls).toEqual([[], [{ force: true }]]);
});

test('nothing is written into an editor that was closed meanwhile', async () => {
  const { read } = await preview({ ...copied, name: 'OTRA' });
  const latest = await read();
  const isCurrent = () => dialog().open;
  // Closed between the reading and the applying. isCurrent is asked at that point, gives false,
  // and the form keeps its values.
  services.closePosProductEditor();
  expect(await services.applyBackupFirstLatest(latest, {}, { isCurrent })).toBeNull();
  expect(field('name').value).not.toBe('OTRA');
});
