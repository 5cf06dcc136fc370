/*
 * Checks under which conditions a product's dialog may open a mixed activity.
 * `publishMixedQuantity` puts the real entry on `window`, `open` calls it with details that fit,
 * and mocked services show how far it got. Each refused case spoils one of those details.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PromotionDirectory, PromotionRule } from '../../../contract/promotions';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { MixedQuantityFromProduct } from '../services';
import { publishMixedQuantity } from './from-product';

const openPromotionEditor = vi.fn();
const adoptPromotionDirectory = vi.fn();
const beforeOpen = vi.fn();

/**
 * Its one member has the barcode of the form that `beforeEach` builds, so it belongs to the open
 * product.
 */
const record: PromotionRule = {
  id: '1',
  revision: 1,
  editable: true,
  type: 'mixed_quantity_price',
  name: '',
  starts_on: null,
  ends_on: null,
  weekdays: [],
  products: [{ barcode: '779', product_name: '', retail_price: 1 }],
};
const directory: PromotionDirectory = {
  resource_id: '7',
  database_fingerprint: 'f',
  can_manage: true,
  items: [record],
};
/**
 * The given details come last and so replace the fitting ones. No `product` is passed by default;
 * the barcode then comes from the loaded form.
 */
const open = async (details: Partial<MixedQuantityFromProduct>): Promise<void> =>
  window.VarnoMixedQuantity?.openFromProduct({
    host: element<HTMLDialogElement>('dialog'),
    directory,
    scope: 'a',
    beforeOpen,
    ...details,
  });

beforeEach(() => {
  vi.clearAllMocks();
  document.body.innerHTML = `<dialog open><form id="posProductEditForm" data-mode="edit" data-product-loaded="true"
    data-barcode="779"></form></dialog>`;
  // The key has to agree with the `scope` in `open`, or every case would fail as belonging to
  // another shop.
  provide({ openPromotionEditor, adoptPromotionDirectory, posProductMetadataCacheKey: () => 'a' });
  publishMixedQuantity();
});

/**
 * Differs from the 779 of the open form.
 */
const another = { barcode: '5', product_name: '', retail_price: 1 };

test.each<[string, Partial<MixedQuantityFromProduct>, string]>([
  ['of another shop', { scope: 'b' }, '商品已经换了'],
  ['that is no longer wanted', { isCurrent: () => false }, '商品已经换了'],
  ['for another product than the open one', { product: another }, '商品已经换了'],
  ['without the right', { directory: { ...directory, can_manage: false } }, '当前没有编辑活动的权限'],
  ['without a known database', { directory: { ...directory, database_fingerprint: '' } }, '当前没有编辑活动的权限'],
  ['that the product has left', { record: { ...record, products: [another] } }, '已经不在活动里'],
  ['that is gone', { record, directory: { ...directory, items: [] } }, '已经不在活动里'],
])('an activity %s is not opened from a product', async (_, details, message) => {
  await expect(open(details)).rejects.toThrow(message);
  // A refusal must come before any effect: `beforeOpen` hasn't run either, so the product's dialog
  // is left as it was.
  expect([openPromotionEditor, beforeOpen].flatMap(({ mock }) => mock.calls)).toEqual([]);
});

test('an activity of the open product is edited over it', async () => {
  await open({ record });
  // The caller gets its turn to prepare before the editor appears.
  expect(beforeOpen).toHaveBeenCalledBefore(openPromotionEditor);
  const over = { rule: record, host: element('dialog') };
  expect(openPromotionEditor).toHaveBeenCalledWith('mixed_quantity_price', expect.objectContaining(over));
});
