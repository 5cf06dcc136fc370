import type { Database } from 'better-sqlite3';
import type { Purchase } from '../../contract/purchase';

/** How a product is bought; null when nobody has said so, which means in pesos. */
export function purchaseOf(db: Database, gid: number): Purchase | null {
  const stored = db.prepare<[number], string | null>('SELECT purchase FROM products WHERE gid = ?').pluck().get(gid);
  return stored ? JSON.parse(stored) : null;
}
