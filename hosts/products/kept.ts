import type { ProductBackupStatus } from '../../client/core/host/bridges';
import type { ProductFeedPage } from '../../contract/backup';
import type { ProductOfCopy } from '../../contract/editor';
import type { PromotionRule } from '../../contract/promotions';
import { readRecord, readText, removeRecord, writeRecord, writeText } from '../records';
import { type ProductChanges, packProducts, unpackProducts } from './packed';

/** How far the phone's copy of a database's products has come. */
interface CopyProgress {
  /** Of the last finished run. */
  cursor: number;
  lastSuccess: string;
  snapshotId: number;
  itemCount: number;
  hasOffers?: boolean;
  /**
   * Pages are laid aside until the last one has come: an interrupted run goes on where it stopped, and until it is done
   * the earlier copy stays in use.
   */
  run: { pages: number; requestCursor: number; isRebuild: boolean };
}

const nothingCopied: CopyProgress = {
  cursor: 0,
  lastSuccess: '',
  snapshotId: 0,
  itemCount: 0,
  run: { pages: 0, requestCursor: 0, isRebuild: false },
};

/** So many products may have changed before the whole copy is written anew. */
const mostLaterChanges = 1000;

/**
 * Kept are the products in one large pack, what has changed since in a small one, and each page of the run under way.
 * Where the browser keeps no more, the app works on from memory, and after a reload from the earlier copy.
 */
export class KeptProducts {
  readonly #name: string;
  #progress: CopyProgress;
  #products: Map<string, ProductOfCopy> | undefined;
  /** Of the few products that have some. */
  readonly #offers = new Map<string, readonly PromotionRule[]>();
  #pages: ProductChanges[] | undefined;
  /** Barcodes that differ from the large pack. */
  readonly #changed = new Set<string>();
  /** Else the browser has an earlier copy, and nothing of a later one may stand beside it. */
  #isCopyKept = true;
  #isRunKept = true;

  constructor(resourceId: string) {
    this.#name = `copy:${resourceId}`;
    this.#progress = readRecord(this.#name, nothingCopied);
  }

  get products(): Map<string, ProductOfCopy> {
    if (this.#products) return this.#products;
    this.#products = new Map();
    this.#apply(this.#read('whole'));
    this.#changed.clear();
    this.#apply(this.#read('later'));
    return this.#products;
  }

  /** Every product has come with its offers. Copies that were made before shops sent them have none. */
  get hasOffers(): boolean {
    return this.#progress.hasOffers === true;
  }

  /** For one of its products. */
  offersOf({ barcode }: ProductOfCopy): readonly PromotionRule[] {
    return this.#offers.get(barcode) ?? [];
  }

  get status(): ProductBackupStatus {
    const { cursor, lastSuccess, snapshotId, itemCount, run } = this.#progress;
    const complete = lastSuccess !== '';
    return {
      cursor,
      request_cursor: run.requestCursor,
      complete,
      ready: complete,
      item_count: itemCount,
      complete_item_count: itemCount,
      last_success: lastSuccess,
      snapshot_id: snapshotId,
    };
  }

  applyPage({ events, next_cursor, has_more, offers_included = false }: ProductFeedPage): void {
    const page = {
      changed: events.flatMap(({ product }) => product ?? []),
      deleted: events.filter(({ operation }) => operation === 'delete').map(({ barcode }) => barcode),
      offers: events.flatMap(({ barcode, promotion_rules: rules }) => (rules ? [{ barcode, rules }] : [])),
    };
    const { run } = this.#progress;
    this.#pages ??= Array.from({ length: run.pages }, (_, place) => this.#read(`page-${place}`));
    this.#pages.push(page);
    const pages = this.#pages.length;
    this.#progress = { ...this.#progress, run: { ...run, pages, requestCursor: next_cursor } };
    if (!has_more) this.#finishRun(this.#pages, offers_included);
    // One page that isn't kept ends the row: what comes after it would stand in its place.
    else this.#isRunKept &&= this.#keep(`page-${pages - 1}`, page);
  }

  rebuild(): void {
    this.#beginRun({ pages: 0, requestCursor: 0, isRebuild: true });
    if (this.#isCopyKept) writeRecord(this.#name, this.#progress);
  }

  #beginRun(run: CopyProgress['run']): void {
    for (let place = 0; place < this.#progress.run.pages; place += 1) removeRecord(`${this.#name}:page-${place}`);
    this.#progress = { ...this.#progress, run };
    this.#pages = [];
    this.#isRunKept = this.#isCopyKept;
  }

  #finishRun(pages: readonly ProductChanges[], hasOffers: boolean): void {
    const { products } = this;
    const { run, snapshotId } = this.#progress;
    if (run.isRebuild) {
      for (const barcode of products.keys()) this.#changed.add(barcode);
      products.clear();
      this.#offers.clear();
    }
    for (const page of pages) this.#apply(page);
    this.#beginRun({ ...run, pages: 0, isRebuild: false });
    this.#progress = {
      ...this.#progress,
      cursor: run.requestCursor,
      lastSuccess: new Date().toISOString(),
      snapshotId: snapshotId + 1,
      itemCount: products.size,
      hasOffers,
    };
    this.#keepProducts(products);
  }

  #apply({ changed, deleted, offers }: ProductChanges): void {
    for (const barcode of deleted) this.products.delete(barcode);
    for (const product of changed) this.products.set(product.barcode, product);
    for (const barcode of [...deleted, ...changed.map((product) => product.barcode)]) {
      this.#changed.add(barcode);
      this.#offers.delete(barcode);
    }
    for (const { barcode, rules } of offers) this.#offers.set(barcode, rules);
  }

  #keepProducts(products: ReadonlyMap<string, ProductOfCopy>): void {
    const barcodes = [...this.#changed];
    const offers = [...this.#offers].map(([barcode, rules]) => ({ barcode, rules }));
    const later = {
      changed: barcodes.flatMap((barcode) => products.get(barcode) ?? []),
      deleted: barcodes.filter((barcode) => !products.has(barcode)),
      offers: offers.filter(({ barcode }) => this.#changed.has(barcode)),
    };
    const isLaterKept = barcodes.length <= mostLaterChanges && this.#keep('later', later);
    this.#isCopyKept = isLaterKept || this.#keep('whole', { changed: [...products.values()], deleted: [], offers });
    if (!this.#isCopyKept) this.#forgetRun();
    else if (!isLaterKept) {
      removeRecord(`${this.#name}:later`);
      this.#changed.clear();
    }
  }

  /** Its pages have made room: after a reload all are asked for again. */
  #forgetRun(): void {
    const earlier = readRecord(this.#name, nothingCopied);
    if (earlier.run.pages > 0) writeRecord(this.#name, { ...earlier, run: nothingCopied.run });
  }

  #read(part: string): ProductChanges {
    const pack = readText(`${this.#name}:${part}`);
    return pack ? unpackProducts(pack) : { changed: [], deleted: [], offers: [] };
  }

  /** False when the browser is full. */
  #keep(part: string, changes: ProductChanges): boolean {
    try {
      writeText(`${this.#name}:${part}`, packProducts(changes));
      writeRecord(this.#name, this.#progress);
      return true;
    } catch {
      return false;
    }
  }
}
