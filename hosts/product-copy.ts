/*
 * Keeps a searchable copy of each database's products in memory and in the browser's records, and
 * brings it up to date page by page. Pages gather in a run; the last one applies them all to the
 * copy, moves its cursor and stores both. Copies and runs are read from the records on first use
 * and then shared as the same mutable objects, so a change must be made in place and stored
 * afterwards. Lookups and searches see only the finished copy.
 */
import type { ProductBackupStatus } from '../client/core/host/bridges';
import type { ProductFeedPage } from '../contract/backup';
import type { PosProduct } from '../contract/editor';
import { type PackedProducts, packProducts, unpackProducts } from './packed-products';
import { readRecord, writeRecord } from './records';

/** The phone's copy of a database's products, as the last finished run left it. */
interface ProductCopy {
  /**
   * By barcode: a product that comes again replaces the earlier one.
   */
  products: Map<string, PosProduct>;
  cursor: number;
  lastSuccess: string;
  snapshotId: number;
}

/**
 * Pages are laid aside until the last one has come: an interrupted run goes on where it stopped, and until it is done
 * the earlier copy stays in use.
 */
interface BackupRun {
  pages: { changed: PackedProducts; deleted: string[] }[];
  /** What the copy holds and this run doesn't name is gone. */
  isRebuild: boolean;
  /**
   * Runs ahead of the copy's cursor while pages are outstanding. With the copy at 500 and a page
   * that ends at 700 with more to come, this is 700 and the copy stays at 500.
   */
  requestCursor: number;
}

const firstCopy = { cursor: 0, lastSuccess: '', snapshotId: 0 };

/**
 * A failed write is swallowed, so the copy in memory goes on working and the page being applied
 * still gets its status.
 */
function keep(name: string, value: object): void {
  try {
    writeRecord(name, value);
  } catch {
    // A very large shop is more than a browser keeps: its copy lasts until the page is loaded anew.
  }
}

export class ProductCopies {
  readonly #copies = new Map<string, ProductCopy>();
  readonly #runs = new Map<string, BackupRun>();

  #copyOf(resourceId: string): ProductCopy {
    const known = this.#copies.get(resourceId);
    if (known) return known;
    const stored = readRecord<(typeof firstCopy & { packed: PackedProducts }) | null>(`products:${resourceId}`, null);
    // With nothing stored, the copy starts empty at cursor 0 and, having no last success, counts
    // as incomplete.
    const { packed, ...record } = stored ?? { packed: null, ...firstCopy };
    const products = packed ? unpackProducts(packed) : [];
    const copy = { ...record, products: new Map(products.map((product) => [product.barcode, product])) };
    this.#copies.set(resourceId, copy);
    return copy;
  }

  #runOf(resourceId: string): BackupRun {
    // A run without a record of its own goes on from where the copy ends instead of fetching
    // everything again.
    const first = { pages: [], isRebuild: false, requestCursor: this.#copyOf(resourceId).cursor };
    const run = this.#runs.get(resourceId) ?? readRecord<BackupRun>(`run:${resourceId}`, first);
    this.#runs.set(resourceId, run);
    return run;
  }

  status(resourceId: string): ProductBackupStatus {
    const { products, cursor, lastSuccess, snapshotId } = this.#copyOf(resourceId);
    // Judged by the copy, not by the run: during a rebuild the earlier copy still counts as
    // complete.
    const complete = lastSuccess !== '';
    return {
      cursor,
      request_cursor: this.#runOf(resourceId).requestCursor,
      complete,
      ready: complete,
      item_count: products.size,
      complete_item_count: products.size,
      last_success: lastSuccess,
      snapshot_id: snapshotId,
    };
  }

  applyPage(resourceId: string, text: string): ProductBackupStatus {
    const page: ProductFeedPage = JSON.parse(text);
    const run = this.#runOf(resourceId);
    run.pages.push({
      changed: packProducts(page.events.flatMap(({ product }) => product ?? [])),
      deleted: page.events.filter(({ operation }) => operation === 'delete').map(({ barcode }) => barcode),
    });
    run.requestCursor = page.next_cursor;
    // Finishing empties the run in place, so it must come before the run is stored. Otherwise the
    // record would keep pages that the copy already holds, and they would be applied again after a
    // reload.
    if (!page.has_more) this.#finishRun(resourceId, run);
    keep(`run:${resourceId}`, run);
    return this.status(resourceId);
  }

  #finishRun(resourceId: string, run: BackupRun): void {
    const copy = this.#copyOf(resourceId);
    // Only now, with every page at hand, may the old products go; clearing them when the rebuild
    // began would leave searches empty until its end.
    if (run.isRebuild) copy.products.clear();
    // In the order of arrival, so that a later page wins over an earlier one for the same barcode.
    for (const { changed, deleted } of run.pages) {
      for (const barcode of deleted) copy.products.delete(barcode);
      for (const product of unpackProducts(changed)) copy.products.set(product.barcode, product);
    }
    copy.cursor = run.requestCursor;
    copy.lastSuccess = new Date().toISOString();
    copy.snapshotId += 1;
    const { products, ...record } = copy;
    keep(`products:${resourceId}`, { ...record, packed: packProducts([...products.values()]) });
    // The request cursor is left as it is: the next run starts there.
    Object.assign(run, { pages: [], isRebuild: false });
  }

  rebuild(resourceId: string): ProductBackupStatus {
    // Pages laid aside by an unfinished run are dropped, since the feed is read again from 0.
    const run = Object.assign(this.#runOf(resourceId), { pages: [], isRebuild: true, requestCursor: 0 });
    keep(`run:${resourceId}`, run);
    return this.status(resourceId);
  }

  counts(resourceId: string): Pick<ProductBackupStatus, 'item_count' | 'complete_item_count'> {
    const { item_count, complete_item_count } = this.status(resourceId);
    return { item_count, complete_item_count };
  }

  product(resourceId: string, barcode: string): PosProduct | undefined {
    return this.#copyOf(resourceId).products.get(barcode);
  }

  details(resourceId: string, barcode: string): object {
    const product = this.product(resourceId, barcode);
    return product ? { ...product, found: 1 } : { found: 0 };
  }

  /** Every word of the query must stand in the product's names, codes or barcode; an empty query gives all. */
  search(resourceId: string, query: string, offset: number, limit: number): object {
    const words = plain(query).split(/\s+/).filter(Boolean);
    const found = [...this.#copyOf(resourceId).products.values()].filter((product) => {
      // Without words every product matches, so its text needn't be built.
      const text = words.length ? searchedText(product) : '';
      return words.every((word) => text.includes(word));
    });
    const items = found.slice(offset, offset + limit).map(asRow);
    // Of 50 found, offset 40 and limit 20 give 10 items, a next offset of 50 and no more to come.
    return { items, has_more: offset + items.length < found.length, next_offset: offset + items.length };
  }
}

const searchedFields = ['barcode', 'name', 'chinese_name', 'short_name', 'internal_code', 'similar_code'] as const;

const searchedTexts = new WeakMap<PosProduct, string>();

function searchedText(product: PosProduct): string {
  // The text is kept for as long as the product object lives. A changed product is unpacked into a
  // new object and so gets a new text. The spaces between the fields keep a word from matching
  // across two of them.
  const text = searchedTexts.get(product) ?? plain(searchedFields.map((name) => product[name] ?? '').join(' '));
  searchedTexts.set(product, text);
  return text;
}

/**
 * NFD parts a letter from its accent, and the accent is then removed: "Café" becomes "cafe", in
 * products and queries alike.
 */
const plain = (text: string): string =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();

const asRow = (product: PosProduct): object => ({
  ...product,
  product_name: product.name,
  checkout_details_complete: true,
});
