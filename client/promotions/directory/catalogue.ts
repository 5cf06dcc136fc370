import { type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { currentPromotionScope } from '../access';
import { type PromotionCatalogProduct, promotionLists } from '../lists';
import { readInForeground } from './foreground';

/** The shop's products, for those who choose one for an activity: read whole once for each shop, when first needed. */

const pageSize = 1000;
const mostAtOnce = 6;
/** Between two editors few products change. */
const changesSize = 50;

interface CatalogueRead {
  readonly scope: string;
  readonly promise: Promise<void>;
  isRunning: boolean;
}

let read: CatalogueRead | null = null;

type ListedProduct = PromotionCatalogProduct & Pick<InquiryRow, 'updated_at'>;

function productOf(row: InquiryRow): ListedProduct {
  return {
    ...row,
    barcode: String(row.barcode ?? ''),
    product_name: row.product_name || row.name || '',
    internal_code: String(row.internal_code ?? ''),
    supplier_codes: row.supplier_codes ?? (row.supplier_item_code ?? '').split(' / ').filter(Boolean),
    retail_price: Number(row.retail_price),
  };
}

async function readPage(path: string, limit: number, offset: number, scope: string): Promise<ListedProduct[]> {
  const store_id = chosenStoreId();
  const query = new URLSearchParams({ store_id, limit: String(limit), offset: String(offset) });
  const request = (): Promise<InquiryRow[]> => services.api(`${path}?${query}`);
  const rows = await readInForeground(request, () => isPresentPlace(scope));
  if (!Array.isArray(rows)) throw new Error('商品资料不完整，请重试');
  return rows.map(productOf);
}

/** A large shop has fifty pages: the more there turn out to be, the more are read at once. */
async function readProducts(scope: string): Promise<void> {
  const products: ListedProduct[] = [];
  for (let pageCount = 0, atOnce = 1; products.length === pageCount * pageSize; ) {
    const offsets = Array.from({ length: atOnce }, (_, place) => (pageCount + place) * pageSize);
    const pages = await Promise.all(offsets.map((offset) => readPage(inquiryPaths.list, pageSize, offset, scope)));
    if (!isPresentPlace(scope)) return;
    products.push(...pages.flat());
    pageCount += atOnce;
    atOnce = Math.min(pageCount, mostAtOnce);
  }
  promotionLists.products = products;
}

/**
 * A page that has just opened finds its database meanwhile, and whoever waits for products wants that one's. Somebody else
 * may have asked for them by then: hence not `readFor`, which would read them twice.
 */
async function readProductsOfPresentShop(scope: string): Promise<void> {
  try {
    await readProducts(scope);
  } catch (error) {
    if (isPresentPlace(scope)) throw error;
  }
  if (!isPresentPlace(scope)) await loadPromotionCatalogProducts();
}

/** The newest changes come first: the first product that is known as it is ends them. */
async function readChanges(scope: string): Promise<void> {
  const known = new Map(promotionLists.products.map((product: ListedProduct) => [product.barcode, product.updated_at]));
  const changed = new Map<string, ListedProduct>();
  for (let offset = 0, isAll = false; !isAll; offset += changesSize) {
    const page = await readPage(inquiryPaths.recent, changesSize, offset, scope);
    const end = page.findIndex(({ barcode, updated_at }) => known.get(barcode) === updated_at);
    for (const product of end < 0 ? page : page.slice(0, end)) changed.set(product.barcode, product);
    isAll = end >= 0 || page.length < changesSize;
  }
  if (!changed.size || !isPresentPlace(scope)) return;
  const unchanged = promotionLists.products.filter(({ barcode }) => !changed.has(barcode));
  promotionLists.products = [...changed.values(), ...unchanged];
}

/**
 * One read for all who ask meanwhile. Whoever asks later gets what has changed since; without an answer to that the known
 * products serve on.
 */
export function loadPromotionCatalogProducts(): Promise<void> {
  if (read?.isRunning && isPresentPlace(read.scope)) return read.promise;
  const isKnown = read !== null && isPresentPlace(read.scope);
  if (!isKnown) promotionLists.products = [];
  const scope = currentPromotionScope();
  const promise = isKnown ? readChanges(scope).catch(() => {}) : readProductsOfPresentShop(scope);
  const own: CatalogueRead = { scope, promise, isRunning: true };
  read = own;
  const end = (): void => {
    own.isRunning = false;
  };
  promise.then(end, () => {
    if (read === own) read = null;
  });
  return promise;
}

export function publishPromotionCatalog(): void {
  window.VarnoPromotionCatalog = async () => {
    await loadPromotionCatalogProducts();
    return promotionLists.products;
  };
}
