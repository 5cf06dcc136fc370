import type { Database } from 'better-sqlite3';
import { conflict } from './errors';

interface KeptList {
  /** Its rows, as they follow FROM. */
  rows: string;
  values: readonly string[];
  /** Far beyond what a shop ever writes into it. */
  most: number;
  /** Of the form that adds to it. */
  field?: string;
}

/**
 * Some lists are read whole at each look, on the thread that answers the tills. With an end to them, nobody can keep all the
 * others waiting by one that has none.
 */
export function requireRoom(db: Database, { rows, values, most, field }: KeptList): void {
  const count = db.prepare<string[], number>(`SELECT count(*) FROM ${rows}`).pluck();
  if ((count.get(...values) ?? 0) < most) return;
  const full = `这里最多可以保存 ${most} 条，已经满了。如果确实需要更多，请向柏砚反馈。`;
  throw conflict(full, 'LIST_FULL', field ? { field } : {});
}
