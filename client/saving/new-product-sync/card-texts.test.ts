/*
 * Checks the words and keys of a new product's card against plain draft objects, without a page or
 * a journal. The table goes through the states of a draft and reads stage, notes and keys from the
 * same draft, since the three must agree. The last test covers the lines for what was typed,
 * including which fields are left out.
 */
import { expect, test } from 'vitest';
import type { OfflineNewProductDraft } from '../new-products/services';
import { detailLinesOf, furtherFieldsOf, keysOf, notesOf, stageOf } from './card-texts';

const barcode = '7790001';
const draftOf = (draft: object): OfflineNewProductDraft =>
  ({ barcode, status: 'pending', product: {}, ...draft }) as OfflineNewProductDraft;

/**
 * The status stays unknown although the product is confirmed: the confirmation has to outweigh the
 * status.
 */
const confirmed = { status: 'unknown', confirmed: { gid: 7, barcode } };
const extras = {
  details: { chinese_name: '茶', net_quantity: '50' },
  image: {},
  editorAction: { target: 'bluetooth' },
};

test.each<[object, string, string, string]>([
  [{}, '待同步', '', '放弃 修改 同步'],
  [{ reason: '请重新选择分类' }, '待同步', '请重新选择分类', '放弃 修改 同步'],
  [{ status: 'unknown' }, '结果待确认', '不会重复新建', '核对'],
  [{ status: 'conflict', reason: '未覆盖原商品' }, '条码已被占用', '未覆盖原商品', '放弃 核对'],
  [
    { ...confirmed, ...extras },
    '商品已建，资料待核对',
    '还差：中文商品名、净含量、照片、价签',
    '不补中文商品名、净含量 继续同步',
  ],
  [{ ...confirmed, ...extras, details_done: true }, '商品已建，资料待核对', '还差：照片、价签', '不补照片 继续同步'],
  [{ ...confirmed }, '商品已建，资料待核对', '', '继续同步'],
])('%j says how it stands, what it lacks and what can be done', (draft, label, note, keys) => {
  const shown = draftOf(draft);
  expect(stageOf(shown).label).toBe(label);
  // The notes are joined and searched for a part of the text, so an empty note in a row demands
  // nothing.
  expect(notesOf(shown).join()).toContain(note);
  expect(
    keysOf(shown)
      .map(({ text }) => text)
      .join(' '),
  ).toBe(keys);
});

test('the card tells everything that was typed, and nothing else', () => {
  // Barcode, name, price and the two flags are not to be listed, nor is the snapshot; carton_price
  // and subcategory_code drop out because they are empty.
  const product = {
    ...{ barcode, name: 'TÉ', short_name: 'TÉ*50G', retail_price: 900, print_label: false, is_disabled: false },
    ...{ additional_info: '红茶', legacy_note: 'frágil', carton_price: null, subcategory_code: '' },
    ...{ inventory_delta: '1200.5', inventory_reason: '进货', expected_category_snapshot: 'a'.repeat(64) },
  };
  const details = { supplierIntent: null, supplier_name: 'DON ZENÓN', net_quantity: '1000', net_unit: 'g' };
  const texts = (lines: { label: string; value: string }[]) => lines.map(({ label, value }) => `${label} ${value}`);
  expect(texts(furtherFieldsOf(draftOf({ product }), null))).toEqual([
    '商品简称 TÉ*50G',
    '中文商品名 红茶',
    '备注 frágil',
    '初始库存 1.200,5',
    '库存原因 进货',
  ]);
  // The intent is null, so neither a supplier nor an item code gets a line, while the typed
  // supplier name does.
  expect(texts(detailLinesOf(draftOf({ details, editorAction: { target: 'computer' } })))).toEqual([
    '供应商名称 DON ZENÓN',
    '净含量 1.000 g',
    '价签 建好后在电脑上打印价签',
  ]);
});
