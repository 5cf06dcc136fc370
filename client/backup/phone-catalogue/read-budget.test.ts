/*
 * Checks on a fake clock how many reads run side by side, who comes next and who is refused. `ask`
 * requests a place under a name; the answer lands in `started` and `places`, or in `refusals`, and
 * `end` gives the place back. Answers come through promises, so a test has to await `settle` or
 * `end` before it looks at them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AndroidReadBudget, ReadLane, ReadPlaceOptions } from '../services';
import { createAndroidReadBudget } from './read-budget';

let budget: AndroidReadBudget;
let isEditing: boolean;
let started: string[];
const places = new Map<string, () => void>();
const refusals = new Map<string, unknown>();

beforeEach(() => {
  vi.useFakeTimers();
  isEditing = false;
  budget = createAndroidReadBudget({ editing: () => isEditing });
  started = [];
  places.clear();
  refusals.clear();
});
afterEach(() => vi.useRealTimers());

function ask(name: string, lane?: ReadLane, options: ReadPlaceOptions = {}): void {
  budget.acquire({ lane, ...options }).then(
    (giveBack) => {
      started.push(name);
      places.set(name, giveBack);
    },
    (error: unknown) => refusals.set(name, error),
  );
}

/**
 * Moving the clock by 0 ms runs pending promise callbacks without reaching the budget's 100 ms
 * timer.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
async function end(name: string): Promise<void> {
  places.get(name)?.();
  await settle();
}

// Each read is named after its position. In the last row 0 to 3 run and 4 waits, since the
// foreground has two places beside the two for everything else.
test.each<[string, (ReadLane | undefined)[], string]>([
  ['two that nobody hurries', [undefined, 'normal', 'normal'], '01'],
  ['one in the background', ['background', 'background'], '0'],
  ['two in all beside the foreground', ['background', 'normal', 'normal'], '01'],
  [
    'two that the user waits for, whatever else runs',
    ['normal', 'normal', 'foreground', 'foreground', 'foreground'],
    '0123',
  ],
])('at once run %s', async (_name, lanes, running) => {
  for (const [index, lane] of lanes.entries()) ask(String(index), lane);
  await settle();
  expect(started.join('')).toBe(running);
  expect(budget.snapshot()).toEqual({ running: running.length, queued: lanes.length - running.length });
});

test('the next place goes to whom the user waits for, then to whoever came first', async () => {
  for (const name of ['a', 'b']) ask(name, 'foreground');
  for (const name of ['c', 'd']) ask(name);
  ask('background', 'background');
  for (const name of ['late', 'later']) ask(name);
  ask('hurried', 'foreground');
  await settle();
  // The end of c makes room only for an unhurried read, as a and b fill the foreground, so late
  // passes hurried. The end of a lets hurried in, that of d lets later in, and background follows
  // when late ends and no normal read waits.
  for (const name of ['c', 'a', 'b', 'd', 'late', 'later']) await end(name);
  expect(started).toEqual(['a', 'b', 'c', 'd', 'late', 'hurried', 'later', 'background']);
});

test('a place given back twice is one place', async () => {
  for (const name of ['a', 'b', 'c', 'd']) ask(name);
  await settle();
  await end('a');
  // With b and c running, counting a's place twice would make room for d.
  await end('a');
  expect(started).toEqual(['a', 'b', 'c']);
});

test('the background rests while the user edits, and goes on by itself afterwards', async () => {
  isEditing = true;
  ask('background', 'background');
  const idle = vi.fn();
  budget.idle().then(idle);
  ask('normal');
  await settle();
  expect(started).toEqual(['normal']);
  isEditing = false;
  await vi.advanceTimersByTimeAsync(100);
  expect(started).toEqual(['normal', 'background']);
  // `idle` takes a background place too, and there is just one, so it waits for the running
  // background read to end.
  expect(idle).not.toHaveBeenCalled();
  await end('background');
  expect(idle).toHaveBeenCalled();
  expect(budget.snapshot()).toEqual({ running: 1, queued: 0 });
});

test('whoever gives up, or whose account has changed, holds up nobody', async () => {
  const abort = new AbortController();
  let isCurrent = true;
  for (const name of ['a', 'b']) ask(name);
  ask('given up', 'normal', { signal: abort.signal });
  ask('given up too', 'normal', { signal: abort.signal });
  ask('outdated', 'normal', { isCurrent: () => isCurrent });
  abort.abort();
  await settle();
  expect([...refusals.keys()]).toEqual(['given up', 'given up too']);
  isCurrent = false;
  // An abort is noticed at once, but a changed `isCurrent` waits for the budget's next look, here
  // by its timer.
  await vi.advanceTimersByTimeAsync(100);
  expect(budget.snapshot()).toEqual({ running: 2, queued: 0 });
  ask('begun too late', 'normal', { signal: abort.signal });
  await settle();
  const reasons = [...refusals.values()].map(
    (error) => error instanceof Error && [error.name, Reflect.get(error, 'readCancellationReason')],
  );
  expect(reasons).toEqual([
    ['AbortError', 'request'],
    ['AbortError', 'request'],
    ['AbortError', 'scope'],
    ['AbortError', 'aborted-before'],
  ]);
});

test('a queue that grows without end is refused', async () => {
  // Two run and 128 wait, so the 131st is the first to be refused.
  for (let count = 0; count < 2 + 128; count += 1) ask(String(count));
  ask('one too many');
  await settle();
  expect(budget.snapshot().queued).toBe(128);
  expect(refusals.get('one too many')).toMatchObject({ status: 429, code: 'ANDROID_READ_QUEUE_FULL' });
});
