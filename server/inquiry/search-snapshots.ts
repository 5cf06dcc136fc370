import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { ProductMatches } from '../../contract/inquiry';
import { conflict } from '../requests/errors';
import { listProducts, newestFirst, type Page, productNumbers } from '../store/catalogue';
import { Conditions } from '../store/conditions';

const kept = 40;

/** Remembers what a search found, so that its pages fit together although products are saved meanwhile. */
export class SearchSnapshots {
  private readonly snapshots = new Map<string, number[]>();

  page(db: Database, id: string | undefined, search: () => Conditions, { limit, offset }: Page): ProductMatches {
    const snapshotId = id ?? this.take(db, search());
    const found = this.snapshots.get(snapshotId);
    if (!found) throw conflict('查询结果已过期，请重新查询。', 'SNAPSHOT_EXPIRED');
    const gids = found.slice(offset, offset + limit);
    const rows = new Conditions().where('p.gid IN (SELECT value FROM json_each(?))', JSON.stringify(gids));
    return {
      items: listProducts(db, rows, newestFirst, { limit, offset: 0 }),
      snapshot_id: snapshotId,
      has_more: offset + limit < found.length,
    };
  }

  private take(db: Database, filter: Conditions): string {
    const id = randomUUID();
    this.snapshots.set(id, productNumbers(db, filter));
    const [oldest] = this.snapshots.keys();
    if (this.snapshots.size > kept && oldest) this.snapshots.delete(oldest);
    return id;
  }
}
