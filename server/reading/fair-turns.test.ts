/*
 * Writes down as a string who begins when under FairTurns: a letter for each beginning, a dot
 * before each ending.
 */
import { expect, test } from 'vitest';
import { FairTurns } from './fair-turns';

/** Who begins when each piece of work ends in the order in which it began. */
async function beginnings(places: { all: number; ofOne: number }, askers: string): Promise<string> {
  const turns = new FairTurns(places);
  let begun = '';
  const ends: (() => void)[] = [];
  const all = [...askers].map((asker) =>
    turns.take(asker, () => {
      begun += asker;
      return new Promise<void>((end) => ends.push(end));
    }),
  );
  for (let ended = 0; ended < askers.length; ended += 1) {
    // Lets pending promises run first, so whoever has just been let in is written down before the
    // dot.
    await new Promise((resolve) => setImmediate(resolve));
    begun += '.';
    ends[ended]?.();
  }
  await Promise.all(all);
  return begun;
}

// In the second case a and b begin, and a's second follows his first. When b ends, nobody begins,
// because a already has his one place: hence the two dots in a row.
test.each([
  ['who comes later has his turn before others have their second', { all: 1, ofOne: 1 }, 'aaaabbc', 'a.b.c.a.b.a.a.'],
  ['one person leaves a place free', { all: 2, ofOne: 1 }, 'aaab', 'ab.a..a.'],
  ['each may have two at once', { all: 3, ofOne: 2 }, 'aaabb', 'aab.a.b...'],
])('%s', async (_, places, askers, begun) => {
  expect(await beginnings(places, askers)).toBe(begun);
});

// With a single place, b could never begin if the failure kept it.
test('work that fails gives its place to the next', async () => {
  const turns = new FairTurns({ all: 1, ofOne: 1 });
  const failing = turns.take('a', async () => Promise.reject(new Error('no')));
  const next = turns.take('b', async () => 'done');
  await expect(failing).rejects.toThrow('no');
  expect(await next).toBe('done');
});
