/*
 * Reads and replaces the list of keys that stand for categories, which is kept as one till
 * setting. Reading joins the stored pairs with the present main categories and derives a version
 * from the result. A change must name that version, is checked as a whole and then overwrites the
 * setting, so a refused entry leaves the old list as it was.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { CategoryShortcut, CategoryShortcutConfig } from '../../contract/catalog';
import { readTillSetting, type Till, writeTillSetting } from '../checkout/till';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';

/** Keys that stand for categories at the tills: "150A" sells something of category A for 150 pesos. */

const settingName = 'category_keys';
const mostKeys = 30;
const keyForm = /^[A-Z/*[\]]$/;

type KeyAssignment = Pick<CategoryShortcut, 'key' | 'category_id'>;

/**
 * Before anything has been saved there is no setting, which counts as an empty list.
 */
const assignments = (db: Database): KeyAssignment[] => readTillSetting<KeyAssignment[]>(db, settingName) ?? [];

export const categoryKeysOf = (db: Database, categoryId: number): number =>
  assignments(db).filter(({ category_id }) => category_id === categoryId).length;

export function categoryKeys({ db, resourceId, isManager }: Till): CategoryShortcutConfig {
  const categories = db
    .prepare<[], { id: number; name: string }>(
      'SELECT id, name FROM categories WHERE parent_id IS NULL ORDER BY position',
    )
    .all();
  const names = new Map(categories.map(({ id, name }) => [id, name]));
  // The key of a category that was deleted is free again.
  const items = assignments(db).flatMap((one) => {
    const name = names.get(one.category_id);
    return name === undefined ? [] : [{ ...one, name }];
  });
  // Hashed from the items with their names, so renaming or deleting a category that has a key
  // makes the version outdated too.
  const version = createHash('sha256').update(JSON.stringify(items)).digest('hex');
  return { resource_id: resourceId, supported: true, version, can_edit: isManager, items, categories };
}

/** The whole list takes the place of the last one. */
export function changeCategoryKeys(till: Till, fields: Fields): CategoryShortcutConfig {
  const present = categoryKeys(till);
  if (fields.text('expected_version') !== present.version) {
    throw conflict('快捷键刚刚在其他设备修改过，请重新读取后再改。');
  }
  // Holds main categories only, so a subcategory is refused like an unknown id.
  const known = new Set(present.categories.map(({ id }) => id));
  const entries = fields.records('entries', mostKeys).map((entry) => ({
    key: entry.text('key', { pattern: keyForm, message: '快捷键只能是一个字母，或 / * [ ]。' }),
    category_id: entry.whole('category_id'),
  }));
  // With V given twice the set has 1 key against 2 entries.
  if (new Set(entries.map(({ key }) => key)).size < entries.length) throw invalidInput('有重复的快捷键。', 'entries');
  if (!entries.every(({ category_id }) => known.has(category_id))) throw invalidInput('没有这个分类。', 'entries');
  writeTillSetting(till.db, settingName, entries);
  // Read again for the new version, which the next change has to name.
  return categoryKeys(till);
}
