import type { Database } from 'better-sqlite3';
import { conflict } from '../../requests/errors';
import type { Fields } from '../../requests/input';

/**
 * A delivery note says A-0042 where an invoice says a 0042, and leaves out the zeros in front. The index
 * `product_suppliers_by_written_code` has the same expression.
 */
const written = (code: string): string =>
  `ltrim(replace(replace(replace(replace(upper(${code}), ' ', ''), '-', ''), '.', ''), '/', ''), '0')`;

/**
 * The gids of the products that one supplier, or any, sells under this code. Written just so, it counts before all others. Who
 * may not read the codes finds by them too: `main` has them, whatever a connection shows in the table's place.
 */
export function productsOfItemCode(db: Database, code: string, supplierId?: number): number[] {
  const links = db
    .prepare<unknown[], { gid: number; item_code: string }>(
      `SELECT gid, item_code FROM main.product_suppliers
       WHERE item_code <> '' AND ${written('item_code')} = ${written('?')} ${supplierId === undefined ? '' : 'AND supplier_id = ?'}
       ORDER BY gid`,
    )
    .all(code, ...(supplierId === undefined ? [] : [supplierId]));
  const same = links.filter(({ item_code }) => item_code.toUpperCase() === code.toUpperCase());
  return [...new Set((same.length > 0 ? same : links).map(({ gid }) => gid))];
}

interface ChosenLink {
  gid: number;
  supplier_id: number;
  item_code: string;
  item_name: string;
}

/** Refused unless the supplier's table still says what the user picked from it. */
export function requireChosenPackage(db: Database, link: ChosenLink, choice: Fields): void {
  const names = { provider_id: 100, catalog_sha256: 64, ean: 32, candidate_id: 100 };
  const chosen = Object.fromEntries(Object.entries(names).map(([name, max]) => [name, choice.text(name, { max })]));
  const isSame = db
    .prepare(
      `SELECT 1 FROM code_tables t
       JOIN code_table_suppliers s ON s.provider_id = t.provider_id AND s.supplier_id = @supplier_id
       JOIN products p ON p.gid = @gid AND p.barcode = @ean
       JOIN code_table_rows r ON r.table_id = t.id AND r.ean = @ean AND r.id = @candidate_id
       WHERE t.provider_id = @provider_id AND t.is_complete AND t.sha256 = @catalog_sha256
         AND r.is_checked AND r.item_code = @item_code AND r.item_name = @item_name`,
    )
    .get({ ...link, ...chosen });
  if (!isSame) throw conflict('供方码表已有变化，请重新获取供方码，再保存商品。');
}
