/*
 * Tests both ways from a product's editor to its activities: the key that begins a new one, and
 * the function on the window that opens an existing one. The services given here write into the
 * same shared access and list objects that the tested code reads, so loading a directory works
 * through this state and not through a returned value. Each test starts with an open dialog in
 * mode "create" and no scope adopted; a product appears once the form's data attributes are set.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PromotionDirectory, PromotionRule } from '../../../contract/promotions';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { promotionAccess } from '../access';
import { promotionLists } from '../lists';
import { startProductPromotions } from './product-entry';
import { startProductPromotionTool } from './product-tool';

const rule: PromotionRule = {
  ...{ id: '4', revision: 1, editable: true, type: 'buy_get', name: '周末' },
  ...{ starts_on: null, ends_on: null, weekdays: [], barcode: '900' },
};
const directory: PromotionDirectory = {
  ...{ resource_id: '7', database_fingerprint: 'f', can_manage: true },
  items: [rule],
};

let shop = 'a';
let readProduct = async (barcode: string): Promise<object> => ({ barcode, name: '可乐', retail_price: 10 });
const openPromotionEditor = vi.fn();
/**
 * What remains of the directory after can_manage and items, here resource_id and
 * database_fingerprint, becomes the write scope.
 */
const adopt = (read: PromotionDirectory, scope: string): void => {
  const { can_manage: canManage, items, ...writeScope } = read;
  Object.assign(promotionAccess, { scope, writeScope, canManage, failure: '' });
  promotionLists.rules = items;
};
const loadPromotionDirectory = vi.fn(async () => adopt(directory, shop));

const host = (): HTMLDialogElement => element('#posProductEditor');
const form = (): HTMLElement => element('#posProductEditForm');
const tool = (): HTMLButtonElement => element('#posProductPromotionCreate');
const status = (): string => element('.promo-types-status').textContent;
/**
 * The key follows the form through a MutationObserver, which reports after the running code has
 * ended. Without the wait a click would meet a key that is still disabled.
 */
async function show(barcode: string): Promise<void> {
  Object.assign(form().dataset, { mode: 'edit', productLoaded: 'true', barcode });
  await nextFrame();
}

beforeEach(async () => {
  vi.clearAllMocks();
  shop = 'a';
  Object.assign(promotionAccess, { scope: null, writeScope: null });
  provide({
    api: (path) => readProduct(path.split('/').at(-1) ?? '') as never,
    posProductMetadataCacheKey: () => shop,
    loadPromotionDirectory,
    adoptPromotionDirectory: adopt,
    openPromotionEditor,
  });
  // This markup must stand before the two start calls below: without the form or the place for
  // keys, the tool is not added.
  document.body.innerHTML = `<dialog id="posProductEditor"><form id="posProductEditForm" data-mode="create">
    <div id="posEditorPriceTools"><span class="pos-price-tool-keys"></span></div></form></dialog>`;
  host().showModal();
  startProductPromotions();
  startProductPromotionTool();
});

// The one rule is a buy_get for 900. So 900 is refused for a second buy_get, but not for
// order_total, which skips the search for a conflict; 901 is in no activity.
test.each([
  ['900', 'buy_get', '已在买赠优惠「周末」中，请在那里修改'],
  ['900', 'order_total', ''],
  ['901', 'buy_get', ''],
])('with %s a new %s activity is refused with %j', async (barcode, type, refusal) => {
  // The form is still in mode "create", so there is no loaded product to begin with.
  expect(tool().disabled).toBe(true);
  await show(barcode);
  tool().click();
  element(`[data-promotion-kind="${type}"]`).click();
  if (refusal) await expect.poll(status).toBe(refusal);
  else await expect.poll(() => openPromotionEditor.mock.calls.length).toBe(1);
  expect(openPromotionEditor.mock.calls.map(([opened, { product }]) => [opened, product.barcode])).toEqual(
    refusal ? [] : [[type, barcode]],
  );
});

test('another product that comes while the first is read begins no activity', async () => {
  await show('901');
  tool().click();
  // The barcode turns from 901 to 902 inside the read itself. The check that follows the read then
  // throws, before a conflict is looked for.
  readProduct = async (barcode) => {
    await show('902');
    return { barcode, name: '可乐', retail_price: 10 };
  };
  element('[data-promotion-kind="buy_get"]').click();
  await expect.poll(status).toBe('商品已经换了，请关闭后再选');
  expect(openPromotionEditor).not.toHaveBeenCalled();
});

// A directory handed over is adopted without a read if its scope is the current one, "a", and it
// may be changed. Otherwise it is loaded, and since the loaded one may be changed, the editor
// opens in each case.
test.each([
  ['a', true, 0],
  ['b', true, 1],
  ['a', false, 1],
])('an offer read in shop %s, may be changed: %s, costs %i further reads', async (scope, can_manage, reads) => {
  await window.VarnoOpenProductPromotion?.('4', host(), () => {}, { directory: { ...directory, can_manage }, scope });
  expect(loadPromotionDirectory).toHaveBeenCalledTimes(reads);
  expect(openPromotionEditor).toHaveBeenCalledWith('buy_get', expect.objectContaining({ rule, host: host() }));
});

test('nothing opens once the product has been closed, and a missing offer says so', async () => {
  const open = (id: string) => window.VarnoOpenProductPromotion?.(id, host(), () => {}, { directory, scope: 'b' });
  await expect(open('5')).rejects.toThrow('没有找到这个活动');
  // The dialog closes during the load, so the second look at the host ends the call quietly: it
  // resolves, and no editor opens.
  loadPromotionDirectory.mockImplementationOnce(async () => host().close());
  await window.VarnoOpenProductPromotion?.('4', host(), () => {});
  expect(openPromotionEditor).not.toHaveBeenCalled();
});
