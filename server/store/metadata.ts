/*
 * Reads the units and both levels of categories for the product editor, with a hash of the
 * categories. The editor's choice can be checked against that hash when a product is saved. Rows
 * are hashed in the order of their ids, so moving a category in the list leaves the hash as it
 * was.
 */
import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { MetadataCategory, MetadataSubcategory, MetadataUnit, PosProductMetadata } from '../../contract/editor';
import type { Hash } from '../../contract/values';
import { canonicalJson } from '../requests/idempotency';

export function readMetadata(db: Database): PosProductMetadata {
  return {
    ...readCategories(db),
    units: db.prepare<[], MetadataUnit>('SELECT id, code, name FROM units ORDER BY position').all(),
    category_snapshot: categorySnapshot(db),
    category_snapshot_required: false,
    legacy_note_supported: false,
    legacy_note_on_create: false,
  };
}

/**
 * Dividing by 100.0 keeps the fraction: 1050 becomes 10.5, where whole numbers would give 10.
 * Subcategories carry their parent's code, since their own may occur below several categories.
 */
function readCategories(db: Database): { categories: MetadataCategory[]; subcategories: MetadataSubcategory[] } {
  return {
    categories: db
      .prepare<[], MetadataCategory>(
        `SELECT id, code, name, tax_rate_bp / 100.0 AS tax_rate, default_profit_percent
         FROM categories WHERE parent_id IS NULL ORDER BY position`,
      )
      .all(),
    subcategories: db
      .prepare<[], MetadataSubcategory>(
        `SELECT s.id, s.code, s.name, c.code AS category_code
         FROM categories s JOIN categories c ON c.id = s.parent_id ORDER BY c.position, s.position`,
      )
      .all(),
  };
}

/** The same as long as each category's code and name mean what they did; their margins, taxes and order may change. */
export const categorySnapshot = (db: Database): Hash =>
  createHash('sha256')
    .update(canonicalJson(db.prepare('SELECT id, parent_id, code, name FROM categories ORDER BY id').all()))
    .digest('hex');
