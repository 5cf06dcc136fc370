import {
  editorPaths,
  type PosProduct,
  type PosProductEditorDetails,
  type PosProductMetadata,
} from '../../../contract/editor';
import type { CurrencyTest } from '../../core/current';
import { permissionRefusal } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { StaleScopeError } from './context';

/** What opening a product reads. */

export interface ProductRead {
  product: PosProduct;
  /** Came with the product where the database's host gives both at once. */
  details: PosProductEditorDetails | null;
  /** What this account may do on this device, the way it is connected now. */
  mayChange: boolean;
}

interface ReadOptions {
  signal: AbortSignal;
  resourceId: string;
  isCurrent: CurrencyTest;
}

export async function readProduct(barcode: string, options: ReadOptions): Promise<ProductRead> {
  const context = await readContext(barcode, options);
  if (context?.product) {
    const { product, details, permissions, save_ready } = context;
    return { product, details, mayChange: save_ready && permissions.includes('edit_product') };
  }
  const path = editorPaths.product + encodeURIComponent(barcode);
  const product = await services.api<PosProduct>(path, { signal: options.signal });
  return { product, details: null, mayChange: services.selectedDatabaseMayWrite() };
}

/** The read itself may renew the access session, and with it the scope that the context belongs to. */
export async function readContext(barcode: string, { signal, resourceId, isCurrent }: ReadOptions) {
  const module = window.VarnoProductEditorContext;
  const load = () => module?.load(barcode, { signal, resourceId });
  try {
    return await load();
  } catch (error) {
    if (error instanceof StaleScopeError && !signal.aborted && isCurrent()) return load();
    throw error;
  }
}

/** Who may not see the sales changes products without them. */
export async function readProductSales(barcode: string): Promise<void> {
  const { mode } = state.databaseConnection ?? {};
  if (permissionRefusal('view_sales', services.selectedDatabaseResource(), mode)) return;
  await Promise.all([
    services.loadPosSales(barcode, { throwOnError: true }),
    services.loadPosRecentSales(barcode, { throwOnError: true }),
  ]);
}

/** Keeps a failure for the moment when the outcome is needed. */
export function settle<T>(work: Promise<T>): Promise<{ value: T } | { error: unknown }> {
  return work.then(
    (value) => ({ value }),
    (error: unknown) => ({ error }),
  );
}

export function outcomeOf<T>(settled: { value: T } | { error: unknown }): T {
  if ('error' in settled) throw settled.error;
  return settled.value;
}

/** A category, unit or subcategory that the store got after the list was read. */
export function lacksChoiceOf({ categories, subcategories, units }: PosProductMetadata, product: PosProduct): boolean {
  const { category_code: category, subcategory_code: subcategory, unit_code: unit } = product;
  const has = (list: { code: string }[], code: string): boolean =>
    !code || list.some((entry) => String(entry.code) === String(code));
  const ofCategory = subcategories.filter(({ category_code }) => String(category_code) === String(category));
  return !has(categories, category) || !has(units, unit) || !has(ofCategory, subcategory);
}
