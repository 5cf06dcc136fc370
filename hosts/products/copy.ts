/*
 * Answers questions about products by database, handing storage and page handling to one
 * KeptProducts for each resource id. That object is made on first use and kept, so later calls
 * work on the same copy. Changes are followed by a fresh look at its status, which becomes the
 * reply. Searching is done here, over normalised text that is remembered for each product, and
 * whether the copy has its offers decides what a row claims to be complete.
 */
import type { ProductBackupStatus } from '../../client/core/host/bridges';
import { withoutAccents } from '../../client/core/values/folded-name';
import type { ProductOfCopy } from '../../contract/editor';
import { KeptProducts } from './kept';

/** What the app answers about its copies of the databases' products. */
export class ProductCopies {
  readonly #copies = new Map<string, KeptProducts>();

  /**
   * Even a mere question about the status creates the copy, and from then on it counts as in use.
   */
  #copyOf(resourceId: string): KeptProducts {
    const copy = this.#copies.get(resourceId) ?? new KeptProducts(resourceId);
    this.#copies.set(resourceId, copy);
    return copy;
  }

  /** Since the app was started. */
  isInUse(resourceId: string): boolean {
    // Looks into the map directly, because going through #copyOf would create the copy and make
    // the answer true.
    return this.#copies.has(resourceId);
  }

  status(resourceId: string): ProductBackupStatus {
    return this.#copyOf(resourceId).status;
  }

  applyPage(resourceId: string, page: string): ProductBackupStatus {
    // Text that isn't valid JSON throws here, before the copy is handed anything.
    this.#copyOf(resourceId).applyPage(JSON.parse(page));
    return this.status(resourceId);
  }

  rebuild(resourceId: string): ProductBackupStatus {
    this.#copyOf(resourceId).rebuild();
    return this.status(resourceId);
  }

  counts(resourceId: string): Pick<ProductBackupStatus, 'item_count' | 'complete_item_count'> {
    const { item_count, complete_item_count } = this.status(resourceId);
    return { item_count, complete_item_count };
  }

  /** A copy without the offers is whole for everybody but the till. */
  countsForTills(resourceId: string): Pick<ProductBackupStatus, 'item_count' | 'complete_item_count'> {
    const { hasOffers, status } = this.#copyOf(resourceId);
    // With 5000 products but no offers a till is told 5000 items, 0 of them complete; once the
    // offers are there, both are 5000.
    return { item_count: status.item_count, complete_item_count: hasOffers ? status.item_count : 0 };
  }

  product(resourceId: string, barcode: string): ProductOfCopy | undefined {
    return this.#copyOf(resourceId).products.get(barcode);
  }

  details(resourceId: string, barcode: string): object {
    const product = this.product(resourceId, barcode);
    return product ? { ...product, found: 1 } : { found: 0 };
  }

  /** Every word of the query must stand in the product's names, codes or barcode; an empty query gives all. */
  search(resourceId: string, query: string, offset: number, limit: number): object {
    const words = plain(query).split(/\s+/).filter(Boolean);
    const copy = this.#copyOf(resourceId);
    const all = [...copy.products.values()];
    // The words may stand in any order and in different fields, but each has to be found.
    const has = (product: ProductOfCopy): boolean => words.every((word) => searchedText(product).includes(word));
    const found = words.length > 0 ? all.filter(has) : all;
    // Rows are built after the cut, so offers are worked out only for the products on this page.
    // Without offers promotion_rules is left out altogether, which differs from an empty list.
    const items = found.slice(offset, offset + limit).map((product) => ({
      ...product,
      product_name: product.name,
      checkout_details_complete: copy.hasOffers,
      ...(copy.hasOffers && { promotion_rules: copy.offersOf(product) }),
    }));
    return { items, has_more: offset + items.length < found.length, next_offset: offset + items.length };
  }
}

const searchedFields = ['barcode', 'name', 'chinese_name', 'short_name', 'internal_code', 'similar_code'] as const;

const searchedTexts = new WeakMap<ProductOfCopy, string>();

function searchedText(product: ProductOfCopy): string {
  // Remembered by object, not by barcode: a product must be replaced by a new object when it
  // changes, as one altered in place would still be found by its old text.
  const text = searchedTexts.get(product) ?? plain(searchedFields.map((name) => product[name] ?? '').join(' '));
  searchedTexts.set(product, text);
  return text;
}

/**
 * Queries and products must both pass through here, or an accent or a capital would keep them from
 * matching.
 */
const plain = (text: string): string => withoutAccents(text).toLowerCase();
