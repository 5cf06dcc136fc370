import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import type { Services } from '../../core/services';

/** What the session that checks the phone's copy is given, and gives back. */

export type LatestProduct = Awaited<ReturnType<Services['readBackupFirstLatest']>>;
export type LatestSnapshot = LatestProduct['snapshot'];
export type EditorInputs = ReturnType<Services['captureBackupFirstInputs']>;
export type EditorInput = EditorInputs[string];
export type ApplyLatestOptions = Parameters<Services['applyBackupFirstLatest']>[2];

/** Some databases keep these beside the product record. */
const measures = [
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'pallet_carton_count',
  'package_weight_kg',
] as const;

/** The phone's copy may leave these out, which is no difference. */
const oftenLeftOut = [
  'stock',
  'last_price',
  'cost_price',
  'carton_price',
  'total_fee_percent',
  'profit_percent',
  'after_tax_price',
  'suggested_retail_price',
  'editor_supplier_name',
] as const;

export function isWholeProduct(product: Partial<PosProduct> | null | undefined, barcode: string): boolean {
  return (
    String(product?.barcode) === barcode &&
    Boolean(product?.updated_at && product.name) &&
    Number.isFinite(product?.retail_price)
  );
}

/** The details belong to this product of the database whose copy the phone keeps. */
export function belongTogether(
  { gid }: PosProduct,
  details: Partial<PosProductEditorDetails>,
  resourceId: string,
): boolean {
  return (
    Number(details.gid) === Number(gid) &&
    String(details.database_resource_id || details.resource) === resourceId &&
    Number.isInteger(details.version) &&
    Number(details.version) >= 0
  );
}

export function snapshotOf(product: PosProduct, details: PosProductEditorDetails, copied: object): LatestSnapshot {
  const snapshot: LatestSnapshot = { ...product, stock: details.stock ?? product.stock };
  if (!details.inventory_only) {
    Object.assign(snapshot, {
      chinese_name: details.chinese_name,
      editor_note: details.note,
      editor_supplier_name: details.supplier?.name ?? '',
      net_quantity: details.net_quantity ?? null,
      net_unit: details.net_unit ?? null,
    });
  }
  for (const name of measures) if (details[name] !== undefined) snapshot[name] = details[name];
  for (const name of oftenLeftOut) if (!(name in copied)) delete snapshot[name];
  return snapshot;
}
