import BetterSqlite3, { type Database } from 'better-sqlite3';
import { keepStatements } from '../database/files/kept-statements';
import { shareSearchTexts } from './search/texts';

/** Columns that tell what the shop pays for its goods and what it adds, and what stands in their place. */
const costs: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  products: {
    cost_price: 'NULL',
    carton_price: 'NULL',
    total_fee_percent: 'NULL',
    profit_percent: 'NULL',
    purchase: 'NULL',
  },
  // With the selling price it gives the cost.
  categories: { default_profit_percent: 'NULL' },
  // Under them anybody finds the price in the supplier's own list.
  product_suppliers: { item_code: `''` },
  // Else what a sale earned would tell it.
  sale_lines: { cost_cents: 'NULL' },
};

/** To those who may not know the margin it is unknown: a page that took it for none would store that. */
export function withoutMargin<Category extends { default_profit_percent?: unknown }>(
  category: Category,
): Omit<Category, 'default_profit_percent'> {
  const { default_profit_percent: _, ...shown } = category;
  return shown;
}

/**
 * The store as it is for those who may look at its products and not at what they cost: whatever this connection is asked,
 * there is nothing in the place of a cost. So no list, search or order of a later day can forget to leave them out.
 */
export function openWithoutCosts(store: Database): Database {
  const db = keepStatements(new BetterSqlite3(store.name, { readonly: true, fileMustExist: true }));
  for (const [table, hidden] of Object.entries(costs)) {
    const columns = db.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck().all(table);
    const shown = columns.map((name) => (hidden[name] ? `${hidden[name]} AS ${name}` : name));
    // A temporary name comes before that of the table.
    db.exec(`CREATE TEMP VIEW ${table} AS SELECT ${shown.join(', ')} FROM main.${table}`);
  }
  // What was to be saved names costs too.
  db.exec('CREATE TEMP VIEW begun_saves AS SELECT * FROM main.begun_saves WHERE false');
  shareSearchTexts(store, db);
  return db;
}
