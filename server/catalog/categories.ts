/*
 * Lists, creates, changes and deletes product categories, which have two levels at most. Rows are
 * read through one shared query that adds the parent's code, and leave as records with text ids.
 * Changes and deletions first compare the version the user saw with the stored one, and changes
 * raise it. A change can also reach the categories below and touch the products that name the
 * category.
 */
import type { Database } from 'better-sqlite3';
import type { CategoryDeleteRequest, CategoryRecord } from '../../contract/catalog';
import { conflict, invalidInput, notFound } from '../requests/errors';
import type { Fields } from '../requests/input';
import { categoryUses, refuseWhileUsed } from './uses';

interface CategoryRow {
  id: number;
  name: string;
  parent_id: number | null;
  code: string;
  parent_code: string | null;
  version: number;
  tax_rate_bp: number;
  default_profit_percent: number | null;
  default_unit: string;
}

/**
 * A left join, since first-level categories have no parent and would otherwise be missing.
 */
const fromCategories = `SELECT c.*, parent.code AS parent_code
  FROM categories c LEFT JOIN categories parent ON parent.id = c.parent_id`;

/** Each first-level category followed by its own. */
export function listCategories(db: Database): CategoryRecord[] {
  // A parent and its children share the first sort key, the parent's position. The second puts the
  // parent first, as 0 before 1, and the third sorts the children. For a parent at 2 with children
  // at 1 and 2 the keys are (2, 0, 2), (2, 1, 1), (2, 1, 2).
  return db
    .prepare<[], CategoryRow>(
      `${fromCategories} ORDER BY coalesce(parent.position, c.position), c.parent_id IS NOT NULL, c.position`,
    )
    .all()
    .map(recordOf);
}

const recordOf = (row: CategoryRow): CategoryRecord => ({
  id: String(row.id),
  name: row.name,
  parent_id: row.parent_id === null ? null : String(row.parent_id),
  legacy_key: legacyKey(row),
  active: true,
  record_version: row.version,
  tax_rate_bp: row.tax_rate_bp,
  default_profit_percent: row.default_profit_percent,
  default_unit: row.default_unit,
  sync_state: 'synced',
});

/** By which the editor's category codes are found again. */
const legacyKey = ({ code, parent_code }: CategoryRow): string =>
  parent_code === null
    ? `1:${encodeURIComponent(code)}`
    : `2:${encodeURIComponent(parent_code)}:${encodeURIComponent(code)}`;

const gone = '这个分类已经不在了，请刷新后再看。';

function requireCategory(db: Database, id: number): CategoryRow {
  const row = db.prepare<[number], CategoryRow>(`${fromCategories} WHERE c.id = ?`).get(id);
  if (!row) throw notFound(gone);
  return row;
}

/**
 * Whoever read version 3 is refused once another save has made it 4, instead of overwriting that
 * save.
 */
function requireSeen({ version }: CategoryRow, seen: number): void {
  if (seen !== version) throw conflict('这个分类刚刚在其他设备改过，请刷新后再改。');
}

/** What a form says of a category of either level. */
function categoryValues(fields: Fields) {
  return {
    name: fields.text('name', { max: 80, message: '请填写分类名称，最多80个字。' }),
    tax_rate_bp: fields.whole('tax_rate_bp', { min: 0, max: 10_000, message: '请选择税率。' }),
    default_profit_percent:
      fields.optionalNumber('default_profit_percent', { min: 0, max: 1000, message: '利润必须在0到1000之间。' }) ??
      null,
  };
}

/** Products are searched and imported by these names. */
function requireFreeName(db: Database, name: string, parent: number | null, own = 0): void {
  // `IS` also matches null with null, which `=` wouldn't, so first-level names are compared with
  // each other. The same name may stand below two different parents. `own` keeps a category from
  // clashing with itself; the 0 of a new one excludes no row. NOCASE ignores case for ASCII
  // letters only.
  const taken = db.prepare('SELECT 1 FROM categories WHERE parent_id IS ? AND name = ? COLLATE NOCASE AND id <> ?');
  if (taken.get(parent, name, own)) throw invalidInput(`已经有叫“${name}”的分类，请换一个名称。`, 'name');
}

export function createCategory(db: Database, fields: Fields): CategoryRecord {
  const values = categoryValues(fields);
  const unit = fields.text('default_unit', { max: 64 });
  const parentId = fields.optionalWhole('parent_id') ?? null;
  const parent = parentId === null ? null : requireCategory(db, parentId);
  // A parent that has a parent itself would make a third level, which neither the codes nor the
  // sorting provide for.
  if (parent?.parent_id) throw invalidInput('二级分类下面不能再建分类。', 'parent_id');
  requireFreeName(db, values.name, parentId);
  // The new category goes last among its siblings; the first below a parent gets position 1.
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO categories (parent_id, code, name, position, tax_rate_bp, default_profit_percent, default_unit)
       VALUES (?, ?, ?, (SELECT coalesce(max(position), 0) + 1 FROM categories WHERE parent_id IS ?), ?, ?, ?)`,
    )
    .run(
      parentId,
      freeCode(db, parent),
      values.name,
      parentId,
      values.tax_rate_bp,
      values.default_profit_percent,
      unit,
    );
  return recordOf(requireCategory(db, Number(lastInsertRowid)));
}

/** After the highest there is: "07", or "0312" below "03". */
function freeCode(db: Database, parent: CategoryRow | null): string {
  const start = parent?.code ?? '';
  const codes = db.prepare<[number | null], string>('SELECT code FROM categories WHERE parent_id IS ?').pluck();
  // The parent's code is cut off before counting: "0301" and "0311" below "03" give 1 and 11, so
  // the next is "0312". Codes that don't start with it or don't end in a number are passed over.
  // With none left the result is 01, and after 99 comes 100.
  const numbers = codes
    .all(parent?.id ?? null)
    .filter((code) => code.startsWith(start))
    .map((code) => Number(code.slice(start.length)))
    .filter(Number.isSafeInteger);
  return start + String(Math.max(0, ...numbers) + 1).padStart(2, '0');
}

export function changeCategory(db: Database, id: number, fields: Fields): CategoryRecord {
  // Read before the update, because the old tax rate and name decide further down what else has to
  // follow.
  const before = requireCategory(db, id);
  requireSeen(before, fields.whole('record_version'));
  const values = categoryValues(fields);
  // Whoever read the category without its margin doesn't name it.
  if (fields.values.default_profit_percent === undefined) values.default_profit_percent = before.default_profit_percent;
  requireFreeName(db, values.name, before.parent_id, id);
  db.prepare(
    `UPDATE categories SET name = @name, tax_rate_bp = @tax_rate_bp, default_profit_percent = @default_profit_percent,
     version = version + 1 WHERE id = @id`,
  ).run({ ...values, id });
  // From 2100 to 1050, a child at 2100 follows and one at 500 stays. The children's versions rise
  // as well, so a form opened before this is refused.
  if (before.tax_rate_bp !== values.tax_rate_bp) {
    // Those with a rate of their own keep it.
    db.prepare(
      'UPDATE categories SET tax_rate_bp = ?, version = version + 1 WHERE parent_id = ? AND tax_rate_bp = ?',
    ).run(values.tax_rate_bp, id, before.tax_rate_bp);
  }
  // A change of the margin alone doesn't touch the products.
  if (before.tax_rate_bp !== values.tax_rate_bp || before.name !== values.name) {
    // The devices' copies of these products name their category and its tax.
    db.prepare('UPDATE products SET barcode = barcode WHERE category_id = ? OR subcategory_id = ?').run(id, id);
  }
  // Read again so that the reply has the raised version, which the next change must name.
  return recordOf(requireCategory(db, id));
}

export function deleteCategory(db: Database, fields: Fields<keyof CategoryDeleteRequest>): void {
  // Existence, version and use are all checked before the row goes.
  const category = requireCategory(db, fields.whole('category_id'));
  requireSeen(category, fields.whole('expected_version'));
  refuseWhileUsed(categoryUses(db, category.id), '这个分类');
  db.prepare('DELETE FROM categories WHERE id = ?').run(category.id);
}
