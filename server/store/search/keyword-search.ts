import type { Database } from 'better-sqlite3';
import { type ChosenCategories, categoriesNaming, chosenCategories } from '../named-categories';
import { type SearchedProduct, searchedProducts } from './texts';
import { searchable, searchWords } from './words';

type Test = (product: SearchedProduct) => boolean;

/** The gids of the products in which every word of the text stands, the newest change first. */
export function findByWords(
  db: Database,
  text: string,
  categories: ChosenCategories,
  limit: number,
  offset: number,
): number[] {
  const tests = [...inCategories(db, categories), ...searchWords(text).map((word) => hasWord(db, word))];
  const found: number[] = [];
  let left = offset;
  for (const product of searchedProducts(db)) {
    if (found.length >= limit) break;
    if (!tests.every((test) => test(product))) continue;
    if (left > 0) left -= 1;
    else found.push(product.gid);
  }
  return found;
}

function inCategories(db: Database, categories: ChosenCategories): Test[] {
  const { category, subcategory } = chosenCategories(db, categories);
  const tests: Test[] = [];
  if (category) tests.push(({ category_id }) => category_id !== null && category.includes(category_id));
  if (subcategory) tests.push(({ subcategory_id }) => subcategory_id !== null && subcategory.includes(subcategory_id));
  return tests;
}

/** In the product's own texts, or in the name of its category or unit. */
function hasWord(db: Database, word: string): Test {
  const categories = new Set<number | null>(categoriesNaming(db, word));
  const units = new Set(unitsNaming(db, word));
  if (categories.size + units.size === 0) return ({ words }) => words.includes(word);
  return ({ words, category_id, subcategory_id, unit_code }) =>
    words.includes(word) || categories.has(category_id) || categories.has(subcategory_id) || units.has(unit_code);
}

const unitsNaming = (db: Database, word: string): string[] =>
  db
    .prepare<[], { code: string; name: string }>('SELECT code, name FROM units')
    .all()
    .filter(({ name }) => searchable(name).includes(word))
    .map(({ code }) => code);
