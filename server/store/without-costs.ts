import BetterSqlite3, { type Database } from 'better-sqlite3';
import { keepStatements } from '../database/kept-statements';
import { shareSearchTexts } from './search-texts';

/** Columns of `products` that tell what the shop pays for a product and what it adds. */
const costs = new Set(['cost_price', 'carton_price', 'total_fee_percent', 'profit_percent', 'purchase']);

/**
 * The store as it is for those who may look at its products and not at what they cost: whatever this connection is asked,
 * there is nothing in the place of a cost. So no list, search or order of a later day can forget to leave them out.
 */
export function openWithoutCosts(store: Database): Database {
  const db = keepStatements(new BetterSqlite3(store.name, { readonly: true, fileMustExist: true }));
  const columns = db.prepare<[], string>(`SELECT name FROM pragma_table_info('products')`).pluck().all();
  const shown = columns.map((name) => (costs.has(name) ? `NULL AS ${name}` : name));
  // A temporary name comes before that of the table.
  db.exec(`CREATE TEMP VIEW products AS SELECT ${shown.join(', ')} FROM main.products`);
  // What was to be saved names costs too.
  db.exec('CREATE TEMP VIEW begun_saves AS SELECT * FROM main.begun_saves WHERE false');
  shareSearchTexts(store, db);
  return db;
}
