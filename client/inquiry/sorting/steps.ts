import { nextTurn } from '../../core/next-turn';

/** Long work in steps of a few milliseconds, to be done at once or while the page has nothing else to do. */

export type Steps<Result = void> = Generator<void, Result>;

/** How many products are dealt with in one step. */
export const stepSize = 1000;

export function finish<Result>(steps: Steps<Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

export function* mappedInSteps<Item, Result>(
  items: readonly Item[],
  map: (item: Item, index: number) => Result,
): Steps<Result[]> {
  const results: Result[] = [];
  for (const [index, item] of items.entries()) {
    results.push(map(item, index));
    if (index % stepSize === 0) yield;
  }
  return results;
}

/** As `toSorted`. */
export function* sortedInSteps<Item>(
  items: readonly Item[],
  compare: (one: Item, other: Item) => number,
): Steps<Item[]> {
  let runs: Item[][] = [];
  for (let start = 0; start < items.length; start += stepSize) {
    runs.push(items.slice(start, start + stepSize).sort(compare));
    yield;
  }
  while (runs.length > 1) {
    const merged: Item[][] = [];
    for (let index = 0; index < runs.length; index += 2) {
      merged.push(yield* mergedRuns(runs[index] ?? [], runs[index + 1] ?? [], compare));
    }
    runs = merged;
  }
  return runs[0] ?? [];
}

function* mergedRuns<Item>(
  first: readonly Item[],
  second: readonly Item[],
  compare: (one: Item, other: Item) => number,
): Steps<Item[]> {
  const merged: Item[] = [];
  let next = 0;
  for (const item of first) {
    for (let other = second[next]; other !== undefined && compare(other, item) < 0; other = second[next]) {
      merged.push(other);
      next++;
    }
    merged.push(item);
    if (merged.length % stepSize === 0) yield;
  }
  return merged.concat(second.slice(next));
}

/** For whoever waits for it, while the page goes on drawing and answering. */
export async function workInTurns(steps: Steps<unknown>): Promise<void> {
  while (!steps.next().done) await nextTurn();
}

const idleReserveMs = 2;
let current: Steps | null = null;

/** Takes the place of earlier work that isn't done yet. */
export function workWhenIdle(steps: Steps): void {
  if (typeof requestIdleCallback !== 'function') return;
  current = steps;
  const work = (deadline: IdleDeadline): void => {
    if (current !== steps) return;
    while (deadline.timeRemaining() > idleReserveMs) if (steps.next().done) return;
    requestIdleCallback(work);
  };
  requestIdleCallback(work);
}
