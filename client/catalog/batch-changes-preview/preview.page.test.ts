/*
 * Plays the preview and the save through the real markup of the fields panel and the preview
 * dialog, with the services replaced by mocks. Before each test the page and the shared batch are
 * set up anew with three chosen products. A test then typically queues a reply on api, types a
 * price, asks for the preview and often saves. It checks what the page shows, what the user was
 * asked and which bodies went to the save path. Queued replies are used up in order, so each must
 * be queued before the call that needs it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type BatchPreview, type BatchPreviewItem, catalogPaths } from '../../../contract/catalog';
import type { PosProduct } from '../../../contract/editor';
import { ApiError } from '../../core/requests/error';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import type { DialogOptions } from '../../ui/services';
import fields from '../batch-changes-fields/panel.html?raw';
import { startBatchFields } from '../batch-changes-fields/start';
import { batchSaveAllowed, invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batch } from '../batch-changes-state/workspace';
import dialog from './dialog.html?raw';
import { previewBatchChange } from './preview';
import { saveBatchChange } from './save';

const api = vi.fn();
const applied = vi.fn();
/** What the user was asked, by the page's own question and by the inquiry's. */
let asked: string[];
/**
 * Used up from the front, one for each question; once it is empty every question is answered yes.
 */
let answers: boolean[];

const product = (barcode: string, prices: Partial<PosProduct>): PosProduct =>
  ({ barcode, name: `P${barcode}`, cost_price: 100, carton_price: null, retail_price: 150, ...prices }) as PosProduct;

/**
 * The original always has cost 100 and retail 150, whatever the changes say, so the prices in a
 * test are to be read against these two. What is in more wins over the empty lists.
 */
function item(barcode: string, changes: Partial<PosProduct>, more: Partial<BatchPreviewItem> = {}): BatchPreviewItem {
  const original = product(barcode, {});
  const kept = { errors: [], warnings: [], blocking_errors: [], rounded_retail: 150 };
  return { barcode, name: original.name, is_new: false, original, changes, ...kept, ...more };
}

/**
 * Unless more says otherwise, this is a reply that can be saved: it has an id, save_available is
 * true and there are no errors.
 */
const preview = (items: BatchPreviewItem[], more: Partial<BatchPreview> = {}): Partial<BatchPreview> => ({
  preview_id: 'preview-1',
  rule: { mode: 'fixed', basis: null, linked_value: null, retail_value: '110', retail_rounding: 'none' },
  items,
  save_available: true,
  ...{ total_count: items.length, modified_count: items.length, error_count: 0 },
  ...more,
});

const status = (): string => element('#batchPricePreviewStatus').textContent;
const editStatus = (): string => element('#batchProductEditStatus').textContent;
const isShown = (): boolean => element<HTMLDialogElement>('#batchPricePreviewDialog').open;
/**
 * The bodies of the calls to one path, in order; calls to other paths give an empty list and so
 * drop out.
 */
const sent = (path: string): unknown[] =>
  api.mock.calls.flatMap(([to, { json }]) => (to === path ? [received(json)] : []));

/**
 * Setting a value from a script fires no event, so the input event is sent by hand; it bubbles, so
 * listeners further up hear it too.
 */
function type(selector: string, text: string): void {
  const input = element<HTMLInputElement>(selector);
  input.value = text;
  input.dispatchEvent(new InputEvent('input', { bubbles: true }));
}

/**
 * The reply is queued before the preview asks for it. The typed 110 only makes the request valid:
 * what the preview shows comes from the items, whose prices may differ from it.
 */
async function show(items: BatchPreviewItem[], more?: Partial<BatchPreview>): Promise<void> {
  api.mockResolvedValueOnce(preview(items, more));
  type('#batchRetailAdjustment', '110');
  await previewBatchChange();
}

beforeEach(() => {
  document.body.innerHTML = `<section id="batchPriceWorkspace"><p id="batchPriceStatus"></p>
    <dialog id="batchProductEditDialog">${fields}<p id="batchProductEditStatus"></p></dialog>${dialog}</section>`;
  asked = [];
  answers = [];
  // Both kinds of question end here, so asked holds them in the order they were put. The page's
  // own question leaves its message, the inquiry's leaves the two prices, such as "90 < 100".
  const answer = (message: string): boolean => {
    asked.push(message);
    return answers.shift() ?? true;
  };
  window.LumatraDialog = {
    confirm: async (options) => answer(`${(options as DialogOptions).message}`),
    alert: async () => true,
    close: () => {},
  };
  // Also drops replies that an earlier test queued and never used, as when a change was refused
  // before anything was sent.
  api.mockReset();
  applied.mockReset();
  provide({
    api,
    notice: () => {},
    posProductMetadataCacheKey: () => 'shop-1',
    databaseBackupReadOnly: () => false,
    requireOnlinePriceChange: () => true,
    canUseSelectedDatabaseWrite: () => true,
    inquiryStoreDatabaseResource: () => null,
    retailEndingConfirmationEnabled: () => true,
    posUnitDisplayName: ({ name }) => name,
    parsePosMoneyValue: (value) => Number(value),
    confirmPosRetailBelowCost: async (retail, cost) => answer(`${retail} < ${cost}`),
    applyProductsToInquiry: applied,
    renderBatchList: () => {},
    refreshBatchFields: () => {},
    closeBatchWorkspace: () => {},
    scanBatchProducts: async () => {},
  });
  Object.assign(state, { databaseAccessSession: null });
  // batch outlives a test, and one that saves empties the selection, so the flags and the three
  // barcodes are set again each time.
  Object.assign(batch, { active: true, contextKey: 'shop-1|', busy: false, saving: false });
  for (const barcode of ['1', '2', '3']) batch.selected.add(barcode);
  // Started only now, because the markup above has replaced the elements of the test before.
  startBatchFields();
  element<HTMLDialogElement>('#batchProductEditDialog').showModal();
});

test('shows what each product has and will have, with all decimal commas under one another', async () => {
  await show([
    item('1', { retail_price: 110.5 }),
    item('2', {}, { errors: ['没有箱规'] }),
    item(
      '3',
      { retail_price: 1_100_000 },
      { warnings: ['请核对', '原箱规缺失或无效，将用明确填写的新箱规按整箱价格换算'] },
    ),
  ]);
  const [first, refused, dear] = document.querySelectorAll('.batch-preview-product');
  expect(first?.querySelector('[data-batch-preview-field="retail_price"]')?.textContent).toMatch(
    /零售价.*150,00.*110,50/s,
  );
  expect(refused?.querySelector('[role="alert"]')?.textContent).toBe('没有箱规');
  // The reply gave two warnings. The one about the new carton size is expected to be left out.
  expect([...(dear?.querySelectorAll('.batch-preview-warning') ?? [])].map((line) => line.textContent)).toEqual([
    '请核对',
  ]);
  await import('./panel.css');
  // The second span of a number begins at its comma. Only products 1 and 3 have a changed price in
  // an ins element, hence two commas, and one distinct left edge means they stand under one
  // another although 110,50 is far shorter than the other price. This needs the style sheet and a
  // real layout.
  const commas = [...document.querySelectorAll('ins .batch-preview-number > :nth-child(2)')].map(
    (fraction) => fraction.getBoundingClientRect().left,
  );
  expect([commas.length, new Set(commas).size]).toEqual([2, 1]);
});

test('typing while the preview is on its way gives it up, and the next one can be asked for at once', async () => {
  // This request settles only when its signal is aborted. If typing didn't abort it, the wait for
  // the first preview below would never end.
  api.mockImplementationOnce(
    (_, { signal }) =>
      new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  );
  type('#batchRetailAdjustment', '90');
  const first = previewBatchChange();
  type('#batchRetailAdjustment', '110');
  await first;
  // Giving up is no failure: no error is shown, and busy must be false again or the next preview
  // would return at once.
  expect([isShown(), editStatus(), batch.busy]).toEqual([false, '', false]);
  await show([item('1', { retail_price: 110 })]);
  expect(isShown()).toBe(true);
});

// The first two rows fail while the change is being built, so their replies are never fetched; the
// third fails on items that are no array.
test.each([
  ['nothing was typed', '', {}, '请填写'],
  ['a price is no number', 'abc', {}, '有效数值'],
  ['the reply is none', '110', { items: null }, '预览结果无效'],
])('says why there is no preview when %s', async (_, typed, reply, told) => {
  api.mockResolvedValueOnce(reply);
  type('#batchRetailAdjustment', typed);
  await previewBatchChange();
  expect([editStatus(), isShown()]).toEqual([expect.stringContaining(told), false]);
});

// Saving is tried in spite of it, to show that the save itself refuses and doesn't merely rely on
// a disabled key.
test.each([
  ['nothing changes', [item('1', {})], {}],
  ['the server refuses', [item('1', { retail_price: 110 })], { save_available: false }],
  ['a product is refused', [item('1', { retail_price: 110 }, { blocking_errors: ['没有箱规'] })], {}],
])('nothing can be saved when %s', async (_, items, more) => {
  await show(items, more);
  await saveBatchChange(false);
  expect([batchSaveAllowed(), sent(catalogPaths.batchSave)]).toEqual([false, []]);
});

test('asks about each product below cost, also where only its fees put it there, and about no other', async () => {
  await show([
    item('1', { retail_price: 90 }, { retail_below_cost: true }),
    item('2', { retail_price: 110 }, { retail_below_cost: true }),
    item('3', { retail_price: 50 }, { retail_below_cost: false }),
  ]);
  // Product 1 is agreed to and product 2 declined, which gives up the whole save.
  answers = [true, false];
  await saveBatchChange(false);
  // At 90 against a cost of 100 the inquiry's question is put. At 110 the bare cost is covered, so
  // the page's own question about fees names P2. Product 3 isn't asked about even at 50, because
  // the server's false counts for more than the prices.
  expect([asked, sent(catalogPaths.batchSave)]).toEqual([['90 < 100', expect.stringContaining('P2')], []]);
  api.mockResolvedValueOnce({ items: [], saved_count: 3, label_count: 0 });
  await saveBatchChange(false);
  // The declined save kept no request, so the second try puts both questions again: two and two
  // make four. This time both are answered yes, and confirm_below_cost is true.
  expect([asked.length, sent(catalogPaths.batchSave)]).toEqual([
    4,
    [{ preview_id: 'preview-1', print_label: false, confirm_below_cost: true }],
  ]);
});

test('a save without an answer is sent again as it was, whichever key is pressed then', async () => {
  // Only products already in this map are updated after a save, so one is put there to see its
  // price change.
  batch.products.set('1', { barcode: '1', name: 'P1', specification: '1' } as never);
  await show([item('1', { retail_price: 110 })]);
  api.mockRejectedValueOnce(new DOMException('signal timed out', 'TimeoutError'));
  await saveBatchChange(false);
  expect([status(), isShown()]).toEqual([expect.stringContaining('没能确认保存成功'), true]);
  const saved = product('1', { retail_price: 110 });
  api.mockResolvedValueOnce({ items: [saved], saved_count: 1, label_count: 0 });
  // The other key asks for labels, yet the first request with print_label false must go out again,
  // since a changed body would no longer be a repeat of the same save.
  await saveBatchChange(true);
  const [first, second] = sent(catalogPaths.batchSave);
  expect(first).toEqual({ preview_id: 'preview-1', print_label: false, confirm_below_cost: false });
  expect(second).toEqual(first);
  expect([applied.mock.calls, batch.products.get('1')?.retail_price]).toEqual([[[[saved]]], 110]);
  expect([isShown(), batch.selected.size, element('#batchPriceStatus').textContent]).toEqual([
    false,
    0,
    '已保存 1 件商品',
  ]);
});

test('a refused save says only why, and leads back to the change', async () => {
  await show([item('1', { retail_price: 110 })]);
  const reason = 'P1在预览后被别人改过，这一批没有保存任何商品。请重新预览。';
  api.mockRejectedValueOnce(new ApiError(409, { message: reason }));
  await saveBatchChange(false);
  // The reason already ends in a full stop, and the status must not end in two. A refusal also
  // takes the preview's id away, so saving is no longer allowed.
  expect([status(), batchSaveAllowed()]).toEqual([reason, false]);
  expect(document.activeElement?.textContent).toBe('返回修改');
});

test('whoever leaves a save without an answer hears that it may have been done', async () => {
  const notice = vi.fn();
  provide({ notice });
  const save = async (failure: Error): Promise<void> => {
    await show([item('1', { retail_price: 110 })]);
    api.mockRejectedValueOnce(failure);
    await saveBatchChange(false);
    invalidateBatchPreview();
  };
  // A 409 means that nothing was saved. A 403 says nothing about an earlier try, and here there
  // was none in doubt, so neither gives a notice.
  await save(new ApiError(409, { message: '商品在预览后被别人改过' }));
  await save(new ApiError(403, { message: '没有权限' }));
  expect(notice).not.toHaveBeenCalled();
  // A lost connection leaves it open whether the server did the save, so leaving the preview must
  // say so.
  await save(new TypeError('Failed to fetch'));
  expect(notice.mock.calls).toEqual([[expect.stringContaining('可能已经保存'), true]]);
});

test('who has turned to another shop meanwhile hears it too', async () => {
  const notice = vi.fn();
  provide({ notice, closeBatchWorkspace: invalidateBatchPreview });
  await show([item('1', { retail_price: 110 })]);
  // The shop changes while the request is under way, so the reply arrives for a shop that is no
  // longer shown.
  api.mockImplementationOnce(async () => {
    provide({ posProductMetadataCacheKey: () => 'shop-2' });
    return { items: [product('1', {})], saved_count: 1, label_count: 0 };
  });
  await saveBatchChange(false);
  // The returned product must not reach the inquiry of the other shop, though the save did go
  // through; the user gets the notice instead.
  expect([applied.mock.calls, notice.mock.calls]).toEqual([[], [[expect.stringContaining('可能已经保存'), true]]]);
});
