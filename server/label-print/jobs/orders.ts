/*
 * Turns chosen products and copies into an Order, which keeps the labels together with their
 * drawing, and derives the slots of the sheets and the preview from it. New selections pass
 * through itemsIn and orderItems, which refuses products that have changed since they were chosen;
 * orderPresent takes them as they are now and refuses when some are gone. Both end in drawOrder,
 * which can also be given stored labels, so that their hash can be compared with that of the
 * preview.
 */
import type { Database } from 'better-sqlite3';
import {
  type LabelPreview,
  type LabelPreviewItem,
  type LabelPrintPage,
  type LabelSelection,
  mostPrintedProducts,
  type PrinterProfile,
  type PrintItem,
} from '../../../contract/label-print';
import { conflict, invalidInput } from '../../requests/errors';
import type { Fields } from '../../requests/input';
import type { StoreAccess } from '../../rights/store-access';
import { type DrawingOrder, type DrawnLabels, drawLabels } from '../drawing/draw-labels';
import type { DrawingUse } from '../drawing/drawing-threads';
import { newId } from '../ids';
import { type LabelledProduct, refuseChanged } from '../products/labelled-products';

export interface OrderedLabel extends LabelledProduct {
  copies: number;
}

/** Labels and how they come out of one printer. */
export interface Order {
  labels: OrderedLabel[];
  /**
   * Its labels, and the places on its sheets, refer to `labels` by index, so neither list may be
   * sorted or filtered on its own.
   */
  drawn: DrawnLabels;
}

type Look = Pick<PrinterProfile, 'target_kind' | 'paper' | 'fonts' | 'design_layout'>;

export const itemsOf = (fields: Fields): PrintItem[] => itemsIn(fields.records('items'));

export function itemsIn(records: readonly Fields[]): PrintItem[] {
  const items = records.map((item) => ({
    barcode: item.text('barcode'),
    gid: item.whole('gid'),
    expected_version: item.text('expected_version'),
    copies: copiesOf(item),
  }));
  if (items.length === 0) throw invalidInput('请先选择需要打印的商品。', 'items');
  if (items.length > mostPrintedProducts) throw invalidInput(`一次最多打印 ${mostPrintedProducts} 件商品。`, 'items');
  // withCopies looks copies up by barcode, so of a product listed with 2 and then 3 copies only
  // the 3 would count.
  if (new Set(items.map(({ barcode }) => barcode)).size < items.length)
    throw invalidInput('同一商品重复出现，请重新选择。', 'items');
  return items;
}

export const copiesOf = (item: Fields): number =>
  item.whole('copies', { min: 1, max: 100, message: '每件商品可以打印1至100张。' });

/** Only of products that are still what the user chose. */
export async function orderItems(access: StoreAccess, look: Look, items: readonly PrintItem[]): Promise<Order> {
  const present = await access.ask('productsOnLabels', barcodesOf(items));
  refuseChanged(items, present);
  return drawOrder(access, look, withCopies(present, items));
}

/** Of the products as they are now. */
export async function orderPresent(
  access: StoreAccess,
  look: Look,
  wanted: readonly Pick<PrintItem, 'barcode' | 'copies'>[],
): Promise<Order> {
  const present = await access.ask('productsOnLabels', barcodesOf(wanted));
  // Deleted products are absent from the answer, so a smaller number is enough to notice them.
  if (present.length < wanted.length)
    throw conflict('有商品已经删除，这批价签不能再打印。请放弃本次打印，再重新选择商品。', 'PRODUCT_GONE');
  return drawOrder(access, look, withCopies(present, wanted));
}

export const drawOrder = async (
  { db, accountId }: Pick<StoreAccess, 'db' | 'accountId'>,
  look: Look,
  labels: OrderedLabel[],
  use?: DrawingUse,
): Promise<Order> => ({
  labels,
  drawn: await drawLabels(accountId, drawingOf(db, look, labels), use),
});

export function drawingOf(
  store: Database,
  { target_kind, paper, fonts, design_layout }: Look,
  labels: readonly OrderedLabel[],
): DrawingOrder {
  // Photos, and the name of the database, go along only when the design shows a photo. Without a
  // design this is undefined and both are left out.
  const hasPhotos = design_layout?.objects.some(({ type }) => type === 'photo');
  return {
    profile: { target_kind, paper, fonts, ...(design_layout && { design_layout }) },
    labels: labels.map(({ product, copies, region, photo }) => ({
      ...{ product, copies, region, ...(hasPhotos && { photo }) },
    })),
    ...(hasPhotos && { store: store.name }),
  };
}

const barcodesOf = (items: readonly Pick<LabelSelection, 'barcode'>[]): string[] => items.map(({ barcode }) => barcode);

function withCopies(
  products: readonly LabelledProduct[],
  wanted: readonly Pick<PrintItem, 'barcode' | 'copies'>[],
): OrderedLabel[] {
  const copies = new Map(wanted.map((item) => [item.barcode, item.copies]));
  // The labels keep the order of `products`, whatever the order of `wanted`.
  return products.map((labelled) => ({ ...labelled, copies: copies.get(labelled.product.barcode) ?? 1 }));
}

/** Why these labels can't come out of a printer; empty when they can. */
export const whyImpossible = ({ drawn }: Order): string => drawn.labels.find(({ error }) => error)?.error ?? '';

/** What is on each sheet; nothing when every label has its own paper. */
export function slotsOfSheets({ labels, drawn }: Order): LabelPrintPage['slots'][] | undefined {
  // Each place on a sheet becomes a slot with one copy: places 0, 0, 0, 1 give three slots of the
  // first product and one of the second. Places without a label are skipped. The ids are made anew
  // at each call, so those in a preview aren't those of the job.
  return drawn.sheets?.map(({ places }) =>
    places.flatMap((place) => {
      const { product } = labels[place] ?? {};
      return product ? [{ slot_id: newId('slot'), gid: product.gid, barcode: product.barcode, copies: 1 }] : [];
    }),
  );
}

export function previewOf(order: Order): LabelPreview {
  const { drawn } = order;
  const shown = { can_print: whyImpossible(order) === '', preview_sha256: drawn.sha256 };
  // When some label can't be drawn the items are shown even for sheets, since they carry the error
  // of each label.
  if (shown.can_print && drawn.sheets) {
    const slots = slotsOfSheets(order) ?? [];
    return {
      ...shown,
      pages: drawn.sheets.map(({ png }, sheet) => ({ slots: slots[sheet] ?? [], png_base64: base64(png) })),
    };
  }
  return { ...shown, items: previewItems(order) };
}

export const previewItems = ({ labels, drawn }: Order): LabelPreviewItem[] =>
  labels.map(({ product, copies }, place) => {
    const { png = null, error = '' } = drawn.labels[place] ?? {};
    return {
      product: { name: product.name },
      png_base64: png ? base64(png) : '',
      ...(error && { error }),
      selection: { copies },
    };
  });

/**
 * The array may be a view into a larger buffer. Without offset and length the bytes around it
 * would be encoded too.
 */
const base64 = ({ buffer, byteOffset, byteLength }: Uint8Array): string =>
  Buffer.from(buffer, byteOffset, byteLength).toString('base64');
