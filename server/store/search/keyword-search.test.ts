/*
 * Checks the in-memory search against a plain one that reads all products by SQL and tries every
 * word on them. A round reads the products, makes up a query from their own words, compares both
 * answers, whole and as a page, and then changes one product or adds one. The connection stays the
 * same throughout, so the search keeps its texts from round to round and has to keep up with the
 * changes.
 */
import BetterSqlite3 from 'better-sqlite3';
import { expect, test } from 'vitest';
import { prepareStore } from '../content';
import { Random } from '../demo/random';
import { findByWords } from './keyword-search';
import { searchable, searchWords } from './words';

const db = new BetterSqlite3(':memory:');
prepareStore(db, 400, Date.parse('2026-03-12T18:42:00Z'));
const random = new Random(11);

interface Product {
  gid: number;
  name: string;
  text: string;
  category: string | null;
  category_code: string | null;
  subcategory: string | null;
  subcategory_code: string | null;
  unit: string | null;
}

/**
 * The order has to be that of the search, newest change first and equal times by gid, because the
 * answers are compared as lists.
 */
const readProducts = (): Product[] =>
  db
    .prepare<[], Product>(
      `SELECT p.gid, p.name, p.name || ' ' || p.chinese_name || ' ' || p.short_name || ' ' || p.additional_info || ' ' ||
         p.specification AS text, c.name AS category, c.code AS category_code, s.name AS subcategory,
         s.code AS subcategory_code, u.name AS unit
       FROM products p LEFT JOIN categories c ON c.id = p.category_id LEFT JOIN categories s ON s.id = p.subcategory_id
       LEFT JOIN units u ON u.code = p.unit_code ORDER BY p.updated_at DESC, p.gid`,
    )
    .all();

/** One product after the other, one word after the other. */
function plainly(products: readonly Product[], query: string, category?: string, subcategory?: string): number[] {
  // A name matches when the word stands anywhere in it, a code only when it is the whole word.
  const isCalled = (product: Product, word: string): boolean =>
    [product.text, product.category, product.subcategory, product.unit].some(
      (text) => text !== null && searchable(text).includes(word),
    ) || [product.category_code, product.subcategory_code].includes(word);
  return products
    .filter((product) => !category || [product.category, product.category_code].includes(category))
    .filter((product) => !subcategory || [product.subcategory, product.subcategory_code].includes(subcategory))
    .filter((product) => searchWords(query).every((word) => isCalled(product, word)))
    .map(({ gid }) => gid);
}

/** Parts of what products, their categories and units are called, as people type them. */
function randomQuery(products: readonly Product[]): string {
  const product = random.of(products);
  const sources = [
    product.text,
    product.text,
    product.category,
    product.subcategory,
    product.unit,
    random.of(products).text,
  ];
  const texts = [...sources.filter((text) => text !== null), product.category_code ?? '', 'zzz'];
  const part = (): string => {
    const word = random.of(random.of(texts).split(/\s+/));
    const start = random.chance(0.5) ? 0 : random.whole(0, word.length);
    const typed = word.slice(start, start + random.whole(1, 8));
    // The search has to undo both spellings: 1.5 typed as 1,5 is turned back into 1.5 by
    // searchable.
    return random.chance(0.5) ? typed.toLowerCase() : typed.replace('A', 'á').replace('.', ',');
  };
  // Forty parts can leave more than 30 different words, more than one set of marks holds, so the
  // search then needs a second set. Without any part the query is empty and leaves only the chosen
  // categories to decide.
  return Array.from({ length: random.chance(0.05) ? 40 : random.whole(0, 3) }, part).join('  ');
}

/**
 * A new category leaves updated_at alone, so the words change while the place in the order stays;
 * a new price does the reverse.
 */
const changes = {
  renamed: 'UPDATE products SET name = @text, updated_at = @now WHERE gid = @gid',
  'in another category': `UPDATE products SET category_id = (SELECT id FROM categories WHERE parent_id IS NULL ORDER BY random() LIMIT 1),
    subcategory_id = NULL WHERE gid = @gid`,
  'priced anew': 'UPDATE products SET retail_price = retail_price + 1, updated_at = @now WHERE gid = @gid',
  sold: 'UPDATE products SET stock = stock - 1 WHERE gid = @gid',
  deleted: 'DELETE FROM products WHERE gid = @gid',
  added: `INSERT INTO products (barcode, name, updated_at) VALUES ('9' || @gid || @now, @text, @now)`,
};

test('a search finds what a plain look through all products does, while they change', () => {
  for (let round = 0; round < 400; round++) {
    const products = readProducts();
    const query = randomQuery(products);
    const { category, subcategory } = random.of(products);
    const chosen = {
      ...(random.chance(0.2) && category ? { category } : {}),
      ...(random.chance(0.2) && subcategory ? { subcategory } : {}),
    };
    const expected = plainly(products, query, chosen.category, chosen.subcategory);
    const place = JSON.stringify({ round, query, chosen });
    expect(findByWords(db, query, chosen, 1000, 0), place).toEqual(expected);
    // Skipping 3 and taking 7 has to give the places 3 to 9 of the full answer.
    expect(findByWords(db, query, chosen, 7, 3), place).toEqual(expected.slice(3, 10));

    // Comes after the comparison, so it is the next round that has to see it.
    const change = db.prepare(random.of(Object.values(changes)));
    const { gid } = random.of(products);
    // Up to 200 hours either way, so that a product can move back in the order as well as forward.
    const now = new Date(Date.parse('2026-03-13') + random.whole(-200, 200) * 3_600_000).toISOString();
    const text = `${random.of(products).name} NUEVO ${round % 9},5 ${random.of(['ñandú', '新品', 'café\tmolido'])}`;
    change.run({ gid, now, text });
  }
});
