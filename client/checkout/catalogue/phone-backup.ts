/*
 * Reads the phone's copy page by page through the Android bridge and turns it into a catalogue
 * that persistCatalog can keep. The counts and the offers are checked first, then each page, and
 * at the end the number of products. Null means that there is no usable copy, an error that the
 * reading went wrong; reloadCatalog goes on without a copy in both cases. The scope is taken once
 * at the start, and all pages must be read under it.
 */
import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import type { PromotionRule } from '../../../contract/promotions';
import type { Instant } from '../../../contract/values';
import { type AndroidBridge, type ProductBackupStatus, readBridgeRecord } from '../../core/host/bridges';
import type { ScopedIdentity } from '../../core/identity';
import { nextTurn } from '../../core/next-turn';
import { services } from '../../core/services';
import { currentCheckoutScope, hasAuthorizedDatabaseScope, scopeIdentityKey } from '../session/scope';
import { soldProduct } from './kept';

/** The phone app has a copy of the shop's products of its own. It serves the till only when it is whole, offers included. */

const pageSize = 200;
/**
 * Ends a copy that keeps announcing more: at 200 a page that is 2,000,000 rows, after which the
 * reading fails.
 */
const mostPages = 10_000;

interface PhoneCatalog {
  source: 'phone-backup';
  store_id: string;
  product_count: number;
  backed_up_at: Instant | null;
  products: CheckoutCatalogProduct[];
  purchase_rules: PromotionRule[];
}

interface CopyPage {
  items: CheckoutCatalogProduct[];
  has_more: boolean;
  next_offset: number;
}

type CopyReader = Required<
  Pick<AndroidBridge, 'getProductBackupStatus' | 'getCheckoutBackupStatus' | 'searchProductBackupProductsPage'>
>;

function copyReader(): CopyReader | null {
  const phone = window.VarnoAndroid;
  // All three methods are tested because each is optional on the bridge; that is what makes the
  // cast below hold.
  const isWhole =
    phone?.getProductBackupStatus && phone.getCheckoutBackupStatus && phone.searchProductBackupProductsPage;
  return isWhole ? (phone as CopyReader) : null;
}

/** Null where there is no whole copy. */
export async function readPhoneBackupCatalog(): Promise<PhoneCatalog | null> {
  const scope = currentCheckoutScope();
  if (!hasAuthorizedDatabaseScope(scope)) throw new Error('收银授权无效，不能读取手机商品备份');
  const phone = copyReader();
  if (!phone) return null;
  const status = readBridgeRecord<ProductBackupStatus>(phone.getProductBackupStatus(scope.resource_id));
  const counts = readBridgeRecord<ProductBackupStatus>(phone.getCheckoutBackupStatus(scope.resource_id));
  // A missing count becomes -1 and is refused, while 0 is a valid count: an empty shop can have a
  // whole copy.
  const count = status.item_count ?? -1;
  const isWhole = Number.isSafeInteger(count) && count >= 0;
  // All three counts must agree. With 500 products of which 499 are complete, the copy isn't used
  // at all.
  if (!status.ready || !isWhole || counts.item_count !== count || counts.complete_item_count !== count) return null;
  const purchase_rules = services.copiedPurchaseOffers();
  if (!purchase_rules) return null;
  const products = await readAllPages(phone, scope);
  // Compares distinct barcodes, since readAllPages drops repeated and empty ones. It also notices
  // products that came or went while the pages were read.
  if (products.length !== count) throw new Error('手机商品备份的数量不一致，请重新备份');
  return {
    source: 'phone-backup',
    store_id: scope.store_id,
    product_count: count,
    backed_up_at: status.last_success || null,
    products,
    purchase_rules,
  };
}

async function readAllPages(phone: CopyReader, scope: ScopedIdentity): Promise<CheckoutCatalogProduct[]> {
  const products = new Map<string, CheckoutCatalogProduct>();
  let offset = 0;
  for (let pages = 0; pages < mostPages; pages += 1) {
    requireSame(scope);
    const page = readBridgeRecord<CopyPage>(
      phone.searchProductBackupProductsPage(scope.resource_id, '', offset, pageSize),
    );
    requireSame(scope);
    for (const product of completeItems(page)) {
      // The copy has all of a product, its costs too, and its amount as a number.
      const sold = { ...soldProduct(product), specification: String(product.specification ?? '') };
      // The first row of a barcode wins; later ones are passed over.
      if (product.barcode && !products.has(product.barcode)) products.set(product.barcode, sold);
    }
    if (!page.has_more) return [...products.values()];
    const next = page.next_offset ?? 0;
    // The offset has to grow with every page, or the loop would read the same rows again. From
    // 200, a next_offset of 200 fails, and so does a missing one, which counts as 0. An empty page
    // that promises more is refused too.
    if (!Number.isSafeInteger(next) || next <= offset || page.items?.length === 0) {
      throw new Error('手机商品备份分页无效');
    }
    offset = next;
    // The account or the shop can change during this wait, which is why each round begins with
    // requireSame.
    await nextTurn();
  }
  throw new Error('手机商品备份太大，不能用于收银');
}

function completeItems({ items }: Partial<CopyPage>): CheckoutCatalogProduct[] {
  if (!Array.isArray(items)) throw new Error('手机商品备份无法读取，请重新备份');
  // One incomplete product spoils the whole copy; leaving it out would only make the count differ
  // later. An empty list passes.
  if (!items.every((item) => item.checkout_details_complete === true && Array.isArray(item.promotion_rules))) {
    throw new Error('商品优惠资料不完整，不能用于收银');
  }
  return items;
}

/**
 * Throws instead of returning what was read so far, so products of two accounts or shops never end
 * up in one catalogue.
 */
function requireSame(scope: ScopedIdentity): void {
  if (scopeIdentityKey() !== scopeIdentityKey(scope)) throw new Error('账号、门店或设备已变化，已停止读取手机商品备份');
}
