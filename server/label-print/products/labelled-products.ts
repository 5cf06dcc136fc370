import type { Database } from 'better-sqlite3';
import type { DetailedProduct } from '../../../contract/editor';
import type { LabelRegion, LabelSelection } from '../../../contract/label-print';
import type { Id } from '../../../contract/values';
import { conflict, nameProducts } from '../../requests/errors';
import { readDetailedProducts } from '../../store/product-records';
import { labelRegion } from '../../store/unit-prices';

/** A product as its label will show it. */
export interface LabelledProduct {
  product: DetailedProduct;
  /** Of its waiting label: what this paper takes away once it is confirmed. Null when none waits. */
  mark: number | null;
  /** Whose rule its unit price follows. */
  region: LabelRegion | null;
  /** Its photo's revision; null without one. */
  photo: Id | null;
}

/** In the order asked for; those that are gone are left out. */
export function labelledProducts(db: Database, barcodes: readonly string[]): LabelledProduct[] {
  const mark = markReader(db);
  const region = labelRegion(db);
  const photo = db.prepare<[number], Id>('SELECT revision FROM product_photos WHERE gid = ?').pluck();
  return readDetailedProducts(db, barcodes).map((product) => ({
    ...{ product, mark: mark(product.gid), region, photo: photo.get(product.gid) ?? null },
  }));
}

function markReader(db: Database): (gid: number) => number | null {
  const find = db.prepare<[number], number>('SELECT mark FROM waiting_labels WHERE gid = ?').pluck();
  return (gid) => find.get(gid) ?? null;
}

/** Somebody has saved a product since the user saw it, and the paper would show what no longer holds. */
export function refuseChanged(seen: readonly LabelSelection[], present: readonly LabelledProduct[]): void {
  const products = new Map(present.map(({ product }) => [product.barcode, product]));
  const changed = seen.filter(({ barcode, gid, expected_version }) => {
    const product = products.get(barcode);
    return product?.gid !== gid || product.updated_at !== expected_version;
  });
  refuse(changed.map(({ barcode }) => products.get(barcode)?.name || barcode));
}

/** The same for what was drawn already, right before it is printed. */
export function refuseOutdated(db: Database, drawn: readonly LabelledProduct[]): void {
  const version = db.prepare<[number], string>('SELECT updated_at FROM products WHERE gid = ?').pluck();
  const present = markReader(db);
  const outdated = drawn.filter(
    ({ product, mark }) => version.get(product.gid) !== product.updated_at || present(product.gid) !== mark,
  );
  refuse(outdated.map(({ product }) => product.name || product.barcode));
}

function refuse(names: readonly string[]): void {
  if (names.length > 0)
    throw conflict(`${nameProducts(names)}刚有改动，还没有打印。请核对后再打印。`, 'PRODUCT_CHANGED');
}
