/*
 * Tests the scan queue with a clock and lookups that the tests move by hand. The camera helper
 * records the lookups begun and what was announced; a lookup stays open until its test calls end,
 * which makes the order of events exact.
 */
import { expect, test } from 'vitest';
import { type BatchScanJob, createScanQueue } from './scan-queue';

function camera() {
  const jobs: (BatchScanJob & { end(): Promise<void> })[] = [];
  const said: string[] = [];
  let time = 0;
  const queue = createScanQueue({
    isBarcode: (code) => /^\d+$/.test(code),
    recognized: (code) => said.push(code),
    full: () => said.push('full'),
    lookUp: (job) =>
      new Promise((resolve) => {
        const end = async (): Promise<void> => {
          resolve();
          // The queue starts its next lookup in a promise callback, so a few turns are awaited to
          // let that happen before the test goes on.
          for (let turn = 0; turn < 5; turn += 1) await Promise.resolve();
        };
        jobs.push({ ...job, end });
      }),
    now: () => time,
  });
  const see = (...codes: string[]): void => queue.take(codes, () => true);
  const wait = (ms: number): void => {
    time += ms;
  };
  return { queue, jobs, said, see, wait, asked: () => jobs.map(({ code }) => code) };
}

test('of one picture the first code counts, and the same one again only after a second', async () => {
  const { see, wait, said, jobs } = camera();
  see(' abc ', ' 1 ', '2');
  await jobs[0]?.end();
  // The first 1 is taken at time 0. At 999 it is still too soon, at 1000 it counts again.
  wait(999);
  see('1');
  wait(1);
  see('1');
  expect(said).toEqual(['1', '1']);
});

test('two are looked up at a time, and only the last one’s product is shown', async () => {
  const { see, asked, jobs } = camera();
  for (const code of ['1', '2', '3']) see(code);
  expect(asked()).toEqual(['1', '2']);
  await jobs[1]?.end();
  expect(asked()).toEqual(['1', '2', '3']);
  expect(jobs.map((job) => job.isLatest())).toEqual([false, false, true]);
});

test('what waits for a scanner that has closed is dropped', async () => {
  const { queue, see, asked, jobs } = camera();
  see('1');
  see('2');
  let isOpen = true;
  // Two lookups are running, so 3 has to wait. It is asked whether its scanner is still open when
  // a place becomes free, not when it is taken.
  queue.take(['3'], () => isOpen);
  isOpen = false;
  await jobs[0]?.end();
  expect(asked()).toEqual(['1', '2']);
});

test('fifty codes may wait; the next is refused and can be scanned again later', async () => {
  const { see, wait, said, jobs } = camera();
  // The two codes being looked up count among the fifty, so 51 finds no place. A refused code is
  // not remembered as taken, which is why a single millisecond later it is accepted.
  for (let code = 1; code <= 51; code += 1) see(String(code));
  expect(said.at(-1)).toBe('full');
  await jobs[0]?.end();
  wait(1);
  see('51');
  expect(said.at(-1)).toBe('51');
});
