import type { Id } from '../../../contract/values';
import { answerOf } from '../../core/database-request';
import { inOutageDatabase } from '../session/device-database';

/**
 * How far the shop's books had come whenever they said that they have a sale of this device. Last night's copy of them may be
 * put back: then they know some of these places no more, and the sales until there have to be looked for.
 */
interface ToldPlaces {
  key: string;
  /** The last one of each chapter of the books, which begins with a number of its own. */
  places: string[];
}

const keyOf = (resource: Id): string => `books-places:${resource}`;
const numbersOf = (place: string): number[] => place.split('-').map(Number);
const chapterOf = (place: string): number => numbersOf(place)[0] ?? 0;

/** Answers come late and in another order. */
function isLater(one: string, other: string): boolean {
  const [[chapter = 0, sale = 0], [otherChapter = 0, otherSale = 0]] = [numbersOf(one), numbersOf(other)];
  return chapter === otherChapter ? sale > otherSale : chapter > otherChapter;
}

async function change(transaction: IDBTransaction, resource: Id, next: (known: string[]) => string[]): Promise<void> {
  const records = transaction.objectStore('records');
  const key = keyOf(resource);
  const kept = await answerOf<ToldPlaces | undefined>(records.get(key));
  records.put({ key, places: next(kept?.places ?? []) } satisfies ToldPlaces);
}

function withPlace(known: readonly string[], place: string): string[] {
  const same = known.find((other) => chapterOf(other) === chapterOf(place));
  if (same === undefined) return [...known, place];
  return known.map((other) => (other === same && isLater(place, same) ? place : other));
}

/** With the sale that it was told with, in one transaction. */
export const notePlace = (transaction: IDBTransaction, resource: Id, place: string): Promise<void> =>
  change(transaction, resource, (known) => withPlace(known, place));

export const toldPlaces = (resource: Id): Promise<string[]> =>
  inOutageDatabase(['records'], 'readonly', async (transaction) => {
    const kept = await answerOf<ToldPlaces | undefined>(transaction.objectStore('records').get(keyOf(resource)));
    return kept?.places ?? [];
  });

/** The books know these: the last one stands for all. */
export async function settlePlaces(resource: Id, known: readonly string[]): Promise<void> {
  const last = known.toSorted((one, other) => (isLater(one, other) ? -1 : 1))[0];
  if (known.length > 1 && last) await replacePlaces(resource, known, last);
}

/** What was told meanwhile stays. */
export const replacePlaces = (resource: Id, former: readonly string[], place: string): Promise<void> =>
  inOutageDatabase(['records'], 'readwrite', (transaction) =>
    change(transaction, resource, (known) =>
      withPlace(
        known.filter((other) => !former.includes(other)),
        place,
      ),
    ),
  );
