import { randomUUID } from 'node:crypto';
import type { ProductMatches } from '../../contract/inquiry';
import type { Id } from '../../contract/values';
import { conflict } from '../requests/errors';
import type { StoreAccess } from '../rights/store-access';
import type { CatalogueSearch, Page } from '../store/catalogue';

const kept = 200;

/** Remembers what a search found, so that its pages fit together although products are saved meanwhile. */
export class SearchSnapshots {
  private readonly snapshots = new Map<Id, number[]>();

  async page(
    { ask }: StoreAccess,
    id: Id | undefined,
    search: CatalogueSearch,
    { limit, offset }: Page,
  ): Promise<ProductMatches> {
    const snapshotId = id ?? this.keep(await ask('productsFound', search));
    const found = this.snapshots.get(snapshotId);
    if (!found) throw conflict('查询结果已过期，请重新查询。', 'SNAPSHOT_EXPIRED');
    const rows = await ask('productRows', found.slice(offset, offset + limit));
    return {
      items: JSON.parse(Buffer.from(rows).toString()),
      snapshot_id: snapshotId,
      has_more: offset + limit < found.length,
    };
  }

  private keep(found: number[]): Id {
    const id = randomUUID();
    this.snapshots.set(id, found);
    const [oldest] = this.snapshots.keys();
    if (this.snapshots.size > kept && oldest) this.snapshots.delete(oldest);
    return id;
  }
}
