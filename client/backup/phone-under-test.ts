/*
 * Imitates in memory the phone's side of the product backup. Pages of events arrive as JSON text
 * and wait until one comes without `has_more`; then they join the products together and the status
 * is counted anew. Lookups and searches answer from the products, but the status is a separate
 * object, so a test can make the two disagree.
 */
import type { ProductFeedPage } from '../../contract/backup';
import type { AndroidBridge } from '../core/host/bridges';
import type { BackupProduct } from './services';

/** For tests: a phone that keeps one copy. What it has taken over since the last whole one counts once that is done. */
export class TestPhone implements AndroidBridge {
  products = new Map<string, BackupProduct>();
  /** What it says of its copy; tests change it to let the phone be wrong. */
  status = {
    cursor: 0,
    request_cursor: 0,
    complete: false,
    ready: false,
    item_count: 0,
    complete_item_count: 0,
    last_success: '',
    snapshot_id: 0,
  };
  #arriving: ProductFeedPage['events'] = [];

  constructor(products: BackupProduct[] = []) {
    // Without products the phone keeps its blank status, not ready; with some it starts as after
    // one whole copy, at cursor 1 and snapshot 1.
    if (products.length) this.#take({ events: [], next_cursor: 1 }, products);
  }

  #take(
    { events, next_cursor }: Pick<ProductFeedPage, 'events' | 'next_cursor'>,
    products: BackupProduct[] = [],
  ): void {
    // An event leaves nothing but the barcode, so details that the product had before are lost.
    for (const { barcode } of events) this.products.set(barcode, { barcode });
    for (const product of products) this.products.set(product.barcode, product);
    const count = this.products.size;
    // Overwrites what a test has set here, so a wrong status must be set after the last page.
    Object.assign(this.status, { cursor: next_cursor, request_cursor: next_cursor, complete: true, ready: true });
    Object.assign(this.status, { item_count: count, complete_item_count: count, last_success: '2026-09-07T12:00:00Z' });
    this.status.snapshot_id += 1;
  }

  getProductBackupStatus = (): string => JSON.stringify(this.status);
  getProductBackupDiagnostics = (): string =>
    JSON.stringify({ item_count: this.products.size, complete_item_count: this.products.size });

  applyProductBackupPage = (_resource: string, text: string): string => {
    const page: ProductFeedPage = JSON.parse(text);
    this.#arriving.push(...page.events);
    this.status.request_cursor = page.next_cursor;
    // `splice(0)` hands over the waiting events and empties the list, so the next copy starts
    // afresh. With pages of 2 and 1 events, the first moves only `request_cursor`; the second
    // brings in all 3.
    if (!page.has_more) this.#take({ ...page, events: this.#arriving.splice(0) });
    return this.getProductBackupStatus();
  };

  /**
   * For an unknown barcode the answer is `{}`, as JSON drops an undefined value.
   */
  readProductBackupByBarcode = (_resource: string, barcode: string): string =>
    JSON.stringify({ product: this.products.get(barcode) });
  searchProductBackupProductsPage = (_resource: string, _text: string, offset: number, limit: number): string => {
    const items = [...this.products.values()].slice(offset, offset + limit);
    // Of 3 products, offset 2 and limit 2 give one item, `next_offset` 3 and no more to come.
    const next_offset = offset + items.length;
    return JSON.stringify({ items, has_more: next_offset < this.products.size, next_offset });
  };
}
