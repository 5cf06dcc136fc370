import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { answerOf } from '../../core/database-request';
import type { ScopedIdentity } from '../../core/identity';
import type { CheckoutCatalogHeader } from '../services';
import { inOutageDatabase } from '../session/device-database';
import { currentCheckoutScope, hasAuthorizedDatabaseScope, scopeIdentityKey } from '../session/scope';
import { checkout } from '../state';

/**
 * The shop's products as they are kept on this device. They are written and read in pieces, so that the next code finds
 * its product within a frame while tens of thousands go by.
 */

const headerKey = 'checkout-catalog';
const pieceSize = 100;

const scopeFields = ['account_key', 'resource_id', 'device_id', 'permission_version', 'lease_id'] as const;
type Belonging = Record<(typeof scopeFields)[number] | 'store_id', string>;
type KeptHeader = CheckoutCatalogHeader & Belonging & { key: string };
type KeptProduct = CheckoutCatalogProduct & Belonging;

/** From the shop or from the phone's own copy. */
type NewCatalog = CheckoutCatalogHeader & { products: readonly CheckoutCatalogProduct[] };

function belongingOf(scope: ScopedIdentity, catalog: CheckoutCatalogHeader): Belonging {
  const { account_key, resource_id, device_id, permission_version, lease_id } = scope;
  const store_id = catalog.store_id || scope.store_id;
  return { account_key, store_id, resource_id, device_id, permission_version, lease_id };
}

const mayKeepFor = (scope: ScopedIdentity): boolean =>
  scopeIdentityKey() === scopeIdentityKey(scope) && hasAuthorizedDatabaseScope(scope);

/** Takes the place of the last one, whole or not at all. False when the till belongs to others by now. */
export async function persistCatalog(
  { products, ...header }: NewCatalog,
  scope = currentCheckoutScope(),
): Promise<boolean> {
  if (!Array.isArray(products)) throw new Error('门店没有发来商品资料');
  if (!mayKeepFor(scope)) return false;
  const belonging = belongingOf(scope, header);
  return inOutageDatabase(['products', 'records'], 'readwrite', async (transaction) => {
    const store = transaction.objectStore('products');
    store.clear();
    await writeProducts(store, products, belonging);
    const cached_at = new Date().toISOString();
    await answerOf(transaction.objectStore('records').put({ ...header, ...belonging, cached_at, key: headerKey }));
    return true;
  });
}

async function writeProducts(
  store: IDBObjectStore,
  products: readonly CheckoutCatalogProduct[],
  belonging: Belonging,
): Promise<void> {
  for (let start = 0; start < products.length; start += pieceSize) {
    let last: IDBRequest | undefined;
    for (const product of products.slice(start, start + pieceSize)) {
      last = store.put({ ...product, barcode: String(product.barcode ?? ''), ...belonging });
    }
    if (last) await answerOf(last);
  }
}

/** What has changed since: the products, those that the shop no longer has, and the offers on purchases. */
export async function persistChanges(
  { products, ...header }: NewCatalog,
  gone: readonly string[],
  scope: ScopedIdentity,
): Promise<void> {
  await inOutageDatabase(['products', 'records'], 'readwrite', async (transaction) => {
    const records = transaction.objectStore('records');
    const kept = await answerOf<KeptHeader | undefined>(records.get(headerKey));
    if (!kept || !isOf(kept, scope)) return;
    const store = transaction.objectStore('products');
    for (const barcode of gone) store.delete(barcode);
    await writeProducts(store, products, belongingOf(scope, header));
    await answerOf(records.put({ ...kept, ...header, cached_at: new Date().toISOString() }));
  });
}

const isOf = (kept: Belonging, scope: ScopedIdentity): boolean =>
  scopeFields.every((field) => field === 'lease_id' || kept[field] === scope[field]);

/** Takes into use what is kept for the present account and database; that may be nothing. */
export async function loadKeptCatalog(): Promise<void> {
  const scope = currentCheckoutScope();
  const identity = scopeIdentityKey(scope);
  const kept = await inOutageDatabase(['products', 'records'], 'readonly', async (transaction) => {
    const header = await answerOf<KeptHeader | undefined>(transaction.objectStore('records').get(headerKey));
    return header && isOf(header, scope)
      ? { header, products: await readProducts(transaction.objectStore('products')) }
      : null;
  });
  if (scopeIdentityKey() !== identity) return;
  // In one step: no code may find a catalogue that is half there.
  checkout.products = kept?.products ?? new Map();
  checkout.catalog = kept?.header ?? null;
}

async function readProducts(store: IDBObjectStore): Promise<Map<string, CheckoutCatalogProduct>> {
  const products = new Map<string, CheckoutCatalogProduct>();
  let range: IDBKeyRange | null = null;
  for (;;) {
    const piece: KeptProduct[] = await answerOf(store.getAll(range, pieceSize));
    for (const product of piece) products.set(product.barcode, soldProduct(product));
    const last = piece.at(-1);
    if (!last || piece.length < pieceSize) return products;
    range = IDBKeyRange.lowerBound(last.barcode, true);
  }
}

/** What a till needs of a product. Whose it is stands once in the header: fifty thousand needn't repeat it in memory. */
export const soldProduct = ({
  barcode,
  name,
  specification,
  unit,
  retail_price,
  promotion_rules,
  source_updated_at,
  checkout_details_complete,
}: CheckoutCatalogProduct): CheckoutCatalogProduct => ({
  barcode,
  name,
  specification,
  unit,
  retail_price,
  promotion_rules,
  source_updated_at,
  checkout_details_complete,
});
