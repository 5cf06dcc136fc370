/*
 * Turns a query and the chosen categories into lists of word numbers and lets the texts in memory
 * find the products that have at least one number of every list. Categories and units take part as
 * numbered facts beside the written words, so one pass checks them all. An empty list matches
 * nothing, while no lists at all match every product.
 */
import type { Database } from 'better-sqlite3';
import { type ChosenCategories, categoriesNaming, chosenCategories } from '../named-categories';
import { factNames, searchTexts } from './texts';
import type { Vocabulary } from './vocabulary';
import { searchable, searchWords } from './words';

/** The gids of the products in which every word of the text stands, the newest change first. */
export function findByWords(
  db: Database,
  text: string,
  categories: ChosenCategories,
  limit: number,
  offset: number,
): number[] {
  // Has to come before the vocabulary is taken: catching up with the database can replace it, and
  // numbers hold only within their own vocabulary.
  const texts = searchTexts(db);
  const { vocabulary } = texts;
  const wanted = [
    ...inCategories(db, vocabulary, categories),
    ...searchWords(text).map((word) => [...vocabulary.having(word), ...namedBy(db, vocabulary, word)]),
  ];
  const found: number[] = [];
  let left = offset;
  for (const gid of texts.having(wanted)) {
    if (found.length >= limit) break;
    if (left > 0) left -= 1;
    else found.push(gid);
  }
  return found;
}

function inCategories(db: Database, vocabulary: Vocabulary, categories: ChosenCategories): number[][] {
  const { category, subcategory } = chosenCategories(db, categories);
  // A choice left out adds no list; one that comes to no categories adds an empty list, so nothing
  // is found.
  return [category?.map(factNames.category), subcategory?.map(factNames.subcategory)].flatMap((names) =>
    names ? [names.map((name) => vocabulary.numberOfFact(name))] : [],
  );
}

/** Categories and units with the word in their names. */
function namedBy(db: Database, vocabulary: Vocabulary, word: string): number[] {
  const categories = categoriesNaming(db, word).flatMap((id) => [factNames.category(id), factNames.subcategory(id)]);
  const units = unitsNaming(db, word).map(factNames.unit);
  return [...categories, ...units].map((name) => vocabulary.numberOfFact(name));
}

const unitsNaming = (db: Database, word: string): string[] =>
  db
    .prepare<[], { code: string; name: string }>('SELECT code, name FROM units')
    .all()
    .filter(({ name }) => searchable(name).includes(word))
    .map(({ code }) => code);
