import type { Database } from 'better-sqlite3';
import type { CategoryRecord } from '../../contract/catalog';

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

/** Each first-level category followed by its own. */
export function listCategories(db: Database): CategoryRecord[] {
  return db
    .prepare<[], CategoryRow>(
      `SELECT c.*, parent.code AS parent_code FROM categories c LEFT JOIN categories parent ON parent.id = c.parent_id
       ORDER BY coalesce(parent.position, c.position), c.parent_id IS NOT NULL, c.position`,
    )
    .all()
    .map((row) => ({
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
    }));
}

/** By which the editor's category codes are found again. */
const legacyKey = ({ code, parent_code }: CategoryRow): string =>
  parent_code === null
    ? `1:${encodeURIComponent(code)}`
    : `2:${encodeURIComponent(parent_code)}:${encodeURIComponent(code)}`;
