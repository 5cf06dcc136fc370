/*
 * Reads the order of all categories and saves a new one. The reading comes with a hash of the
 * order, and saving demands that hash back, so an order made from an outdated list is refused. The
 * order sent must name every category exactly once, by codes; positions are then written afresh.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { CategoryOrder } from '../../contract/catalog';
import { conflict } from '../requests/errors';
import type { Fields } from '../requests/input';
import { heldCategoryOrder } from './held-changes';

interface Place {
  id: number;
  code: string;
  parent_code: string | null;
}

/**
 * The sorting is part of the version: positions aren't read, so the sequence of rows is what shows
 * a move in the hash.
 */
const readPlaces = (db: Database): Place[] =>
  db
    .prepare<[], Place>(
      `SELECT c.id, c.code, parent.code AS parent_code FROM categories c LEFT JOIN categories parent ON parent.id = c.parent_id
       ORDER BY c.parent_id IS NOT NULL, parent.position, c.position`,
    )
    .all();

/** Another one once a category was moved, added or deleted; names and taxes don't count. */
const versionOf = (places: readonly Place[]): string =>
  createHash('sha256').update(JSON.stringify(places)).digest('hex');

export function categoryOrder(db: Database): CategoryOrder {
  const places = readPlaces(db);
  const held = heldCategoryOrder(db);
  return {
    categories: places.filter(({ parent_code }) => parent_code === null).map(({ code }) => ({ code })),
    subcategories: places.flatMap(({ code, parent_code }) =>
      parent_code === null ? [] : [{ category_code: parent_code, code }],
    ),
    version: versionOf(places),
    // Products, tills and reports know a category by its number: its code needn't change with its place.
    order_mode: 'order_only',
    ...(held ? { held_operation: held } : {}),
  };
}

/** All categories in their new order. */
export function orderCategories(db: Database, fields: Fields): CategoryOrder {
  const places = readPlaces(db);
  if (fields.text('expected_version') !== versionOf(places)) {
    throw conflict('分类或顺序刚刚在其他设备改过，这次的顺序没有保存。');
  }
  const categories = fields.texts('categories');
  const below = fields.record('subcategories');
  // Pairs of parent code and own code, with null as the parent on the first level.
  const order = [...categories.map((code) => [null, code]), ...categories.flatMap(codesBelow)];
  // Keyed by JSON text, because a Map compares arrays by identity and wouldn't find an equal pair.
  const ids = new Map(places.map(({ id, code, parent_code }) => [JSON.stringify([parent_code, code]), id]));
  const wanted = new Set(order.map((place) => ids.get(JSON.stringify(place))));
  // An unknown pair gives undefined, a left-out category makes the set too small, and a repeated
  // one makes the list longer than the set.
  if (wanted.has(undefined) || wanted.size !== places.length || order.length !== places.length) {
    throw conflict('分类有变化，这次的顺序没有保存。');
  }
  const put = db.prepare('UPDATE categories SET position = ? WHERE id = ?');
  // Numbers run on across the levels: after two first-level categories the others start at 3. Only
  // the order among siblings matters.
  for (const [index, id] of [...wanted].entries()) put.run(index + 1, id);
  return categoryOrder(db);

  function codesBelow(category: string): string[][] {
    return below.texts(category).map((code) => [category, code]);
  }
}
