import type { Database } from 'better-sqlite3';

/**
 * A delivery note says A-0042 where an invoice says a 0042, and leaves out the zeros in front. The index
 * `product_suppliers_by_written_code` has the same expression.
 */
const written = (code: string): string =>
  `ltrim(replace(replace(replace(replace(upper(${code}), ' ', ''), '-', ''), '.', ''), '/', ''), '0')`;

/** The gids of the products that one supplier, or any, sells under this code. Written just so, it counts before all others. */
export function productsOfItemCode(db: Database, code: string, supplierId?: number): number[] {
  const links = db
    .prepare<unknown[], { gid: number; item_code: string }>(
      `SELECT gid, item_code FROM product_suppliers
       WHERE item_code <> '' AND ${written('item_code')} = ${written('?')} ${supplierId === undefined ? '' : 'AND supplier_id = ?'}
       ORDER BY gid`,
    )
    .all(code, ...(supplierId === undefined ? [] : [supplierId]));
  const same = links.filter(({ item_code }) => item_code.toUpperCase() === code.toUpperCase());
  return [...new Set((same.length > 0 ? same : links).map(({ gid }) => gid))];
}
