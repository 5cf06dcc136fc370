/*
 * Counts what still refers to a category or a unit, and turns those counts into a refusal to
 * delete. One function for each kind builds the list, and `refuseWhileUsed` throws a conflict as
 * soon as one count in it is above zero.
 */
import type { Database } from 'better-sqlite3';
import { conflict } from '../requests/errors';
import { categoryKeysOf } from './till-keys';

/** What stands in the way of deleting something, with how many there are. */
type Uses = readonly (readonly [count: number, what: string])[];

/**
 * `condition` becomes part of the SQL as it stands, table name included, so it must be fixed text;
 * only `values` are bound.
 */
function count(db: Database, condition: string, ...values: (string | number)[]): number {
  return (
    db
      .prepare<unknown[], number>(`SELECT count(*) FROM ${condition}`)
      .pluck()
      .get(...values) ?? 0
  );
}

/**
 * A product that has this id both as category and as subcategory counts once, because one row
 * matches the `OR`.
 */
export const categoryUses = (db: Database, id: number): Uses => [
  [count(db, 'products WHERE category_id = ? OR subcategory_id = ?', id, id), '件商品'],
  [count(db, 'categories WHERE parent_id = ?', id), '个二级分类'],
  [categoryKeysOf(db, id), '个收银快捷键'],
];

export const unitUses = (db: Database, code: string): Uses => [
  [count(db, 'products WHERE unit_code = ?', code), '件商品'],
];

export function refuseWhileUsed(uses: Uses, what: string): void {
  // Counts of 3, 0 and 1 for a category give "3 件商品、1 个收银快捷键": what isn't in the way isn't named.
  const found = uses.filter(([number]) => number > 0).map(([number, name]) => `${number} ${name}`);
  if (found.length > 0) throw conflict(`${what}还有 ${found.join('、')}在用，请先改掉再删除。`, 'IN_USE');
}
