/*
 * Splits all rows of `sold_goods` into those that a search means and the rest. Goods still in the
 * catalogue are judged by the catalogue's own search, those gone from it by the barcode or name
 * kept with them. Without a search text the answer is undefined, which differs from a search that
 * finds nothing.
 */
import type { Database } from 'better-sqlite3';
import { catalogSearchModes } from '../../contract/inquiry';
import type { Fields } from '../requests/input';
import { everything, findProducts } from '../store/catalogue';
import { searchable, searchWords } from '../store/search/words';

/** Ids of `sold_goods`. */
export interface SearchedGoods {
  found: readonly number[];
  others: readonly number[];
}

/** The products that a search finds, and what left the catalogue, which only its receipts still name. */
export function searchedGoods(db: Database, query: Fields): SearchedGoods | undefined {
  const barcode = query.optionalText('barcode');
  const text = barcode ?? query.optionalText('product_name');
  if (!text) return undefined;
  const mode = query.has('search_mode')
    ? query.oneOf('search_mode', catalogSearchModes)
    : barcode
      ? 'barcode'
      : 'keyword';
  const products = new Set(findProducts(db, { text, mode }, everything));
  const words = searchWords(text);
  // A barcode has to match whole once spaces are taken out, while a keyword search needs every
  // word somewhere in the name. In any other mode, goods that are gone are not found.
  const isCalledSo = (goods: SoldGoods): boolean =>
    mode === 'barcode'
      ? goods.barcode === text.replace(/\s/g, '')
      : mode === 'keyword' && words.every((word) => searchable(goods.name).includes(word));
  const found: number[] = [];
  const others: number[] = [];
  const all = db.prepare<[], SoldGoods>(
    'SELECT id, gid, barcode, name, gid NOT IN (SELECT gid FROM products) AS is_gone FROM sold_goods',
  );
  for (const goods of all.all()) {
    const isFound = goods.is_gone ? isCalledSo(goods) : products.has(goods.gid);
    (isFound ? found : others).push(goods.id);
  }
  return { found, others };
}

interface SoldGoods {
  id: number;
  gid: number;
  barcode: string;
  name: string;
  is_gone: 0 | 1;
}
