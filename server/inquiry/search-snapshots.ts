import { randomUUID } from 'node:crypto';
import type { ProductMatches } from '../../contract/inquiry';
import type { Id } from '../../contract/values';
import { conflict } from '../requests/errors';
import { jsonOfPage } from '../requests/json-reply';
import { type Asked, KeptResults } from '../requests/kept-results';
import type { StoreAccess } from '../rights/store-access';
import type { CatalogueSearch, Page } from '../store/catalogue';

interface AskedMatches {
  /** Of the snapshot that earlier pages were cut from. */
  id: Id | undefined;
  search: CatalogueSearch;
  page: Page;
}

interface Snapshot extends Asked {
  found: readonly number[];
}

/** Remembers what a search found, so that its pages fit together although products are saved meanwhile. */
export class SearchSnapshots {
  /** A page reads them one right after the other; an account has ten devices. */
  private readonly snapshots = new KeptResults<Snapshot>({ ms: 10 * 60_000, mostForAccount: 20 });

  /** The JSON of `ProductMatches`. */
  async page(access: StoreAccess, { id, search, page }: AskedMatches, now: number): Promise<Uint8Array> {
    const snapshotId = id ?? (await this.keepFound(access, search, now));
    const found = this.snapshots.find(snapshotId, access, now)?.found;
    if (!found) throw conflict('查询结果已过期，请重新查询。', 'SNAPSHOT_EXPIRED');
    const end = page.offset + page.limit;
    const rows = await access.ask('productRows', found.slice(page.offset, end));
    const rest: Omit<ProductMatches, 'items'> = { snapshot_id: snapshotId, has_more: end < found.length };
    return jsonOfPage(rows, rest);
  }

  private async keepFound({ ask, accountId, resourceId }: StoreAccess, search: CatalogueSearch, now: number) {
    const id = randomUUID();
    this.snapshots.keep(id, { found: await ask('productsFound', search), accountId, resourceId }, now);
    return id;
  }
}
