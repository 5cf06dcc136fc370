import type { Database } from 'better-sqlite3';
import { searchable } from './search/words';

/** A first-level category and one below it, each named by its name or its code. */
export interface ChosenCategories {
  category?: string;
  subcategory?: string;
}

/** Their ids; nothing for a level on which none is chosen. */
export function chosenCategories(
  db: Database,
  { category, subcategory }: ChosenCategories,
): { category?: number[]; subcategory?: number[] } {
  const called = (parent: 'IS NULL' | 'IS NOT NULL', name: string): number[] =>
    db
      .prepare<[string, string], number>(
        `SELECT id FROM categories WHERE parent_id ${parent} AND (name = ? OR code = ?)`,
      )
      .pluck()
      .all(name, name);
  return {
    ...(category ? { category: called('IS NULL', category) } : {}),
    ...(subcategory ? { subcategory: called('IS NOT NULL', subcategory) } : {}),
  };
}

/** The categories of both levels whose code is this text, or whose name has it in it. */
export function categoriesNaming(db: Database, text: string): number[] {
  const word = searchable(text);
  return db
    .prepare<[], { id: number; code: string; name: string }>('SELECT id, code, name FROM categories')
    .all()
    .filter(({ code, name }) => code === text || searchable(name).includes(word))
    .map(({ id }) => id);
}
