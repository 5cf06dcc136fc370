import type { Database } from 'better-sqlite3';
import { searchTexts } from '../../store/search/texts';
import { searchable } from '../../store/search/words';

/** How much a product of the shop looks like an article that a wholesaler writes in his own way. */

interface Likeness {
  gid: number;
  /** A fraction. */
  score: number;
}

/** Without these two names are as alike as with them; units stand in a field of their own. */
const emptyWords = new Set(
  'DE DEL LA EL LOS LAS CON EN Y A AL POR PARA X U UN UNI G GR GRS KG KGS L LT LTS ML CC CM'.split(' '),
);
/** Lists cut their words short. */
const shortest = 3;
const cutWord = 0.8;
const isChinese = /\p{Script=Han}/u;

/** "500GRS" and "500 g" are the same. */
const wordsOf = (text: string): string[] =>
  [...new Set(searchable(text).match(/\d+(?:\.\d+)?|\p{L}+/gu))].filter((word) => !emptyWords.has(word));

function alike(one: string, other: string): number {
  if (one === other) return 1;
  // Chinese names have no spaces.
  if (isChinese.test(one)) return other.includes(one) || one.includes(other) ? cutWord : 0;
  if (one.length < shortest || other.length < shortest || /\d/.test(one)) return 0;
  return one.startsWith(other) || other.startsWith(one) ? cutWord : 0;
}

/** The best first. A word that few products have tells more than one that many have. */
export function mostAlike(db: Database, query: string, most: number): Likeness[] {
  const asked = wordsOf(query);
  const products = searchTexts(db)
    .texts()
    .map(({ gid, words }) => ({ gid, words: wordsOf(words) }));
  const hits = asked.map((word) => products.map(({ words }) => Math.max(0, ...words.map((own) => alike(word, own)))));
  const weights = hits.map((found) => Math.log(1 + products.length / (1 + found.filter((hit) => hit > 0).length)));
  const total = weights.reduce((sum, weight) => sum + weight, 0);
  return products
    .map(({ gid, words }, place) => {
      const found = weights.reduce((sum, weight, index) => sum + weight * (hits[index]?.[place] ?? 0), 0);
      // Of two that have all the words, the one with fewer others is meant.
      return { gid, score: found / (total + 0.02 * total * Math.max(0, words.length - asked.length)) };
    })
    .filter(({ score }) => score >= 0.2)
    .sort((one, other) => other.score - one.score)
    .slice(0, most);
}
