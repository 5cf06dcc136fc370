/*
 * Checks that kept texts survive a power cut, with `localStorage` set back to an older state while
 * the database keeps what it has. Several pages are played by separate instances of the module,
 * which share both stores but no memory. The usual path is to keep something, wait for
 * `textsKept`, cut the power, open another page and read `localStorage`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

type KeptTexts = typeof import('./kept-texts');

let pages = 0;

/** Another page of the product on the same device: it remembers nothing of the others. */
async function openPage(): Promise<KeptTexts> {
  // A new query makes the browser load the module afresh, with empty maps and counters.
  pages += 1;
  const page: KeptTexts = await import(/* @vite-ignore */ `./kept-texts.ts?page=${pages}`);
  await page.textsRestored();
  return page;
}

/** What the disk has of `localStorage` is up to a minute old. */
function cutPower(onDisk: [string, string][]): void {
  localStorage.clear();
  for (const [key, text] of onDisk) localStorage.setItem(key, text);
}

/**
 * The number of the last change is among these entries, so a state that is put back also tells how
 * old it is.
 */
const onDisk = (): [string, string][] => Object.entries(localStorage);
const list = (entries: Record<string, number>): Map<string, string> =>
  new Map(Object.entries(entries).map(([name, count]) => [name, JSON.stringify({ name, count })]));
/**
 * Keeps the order of the entries, so the tests compare that too.
 */
const listed = (key: string): string =>
  JSON.parse(localStorage.getItem(key) ?? '[]')
    .map(({ name, count }: { name: string; count: number }) => `${name} ${count}`)
    .join();

let page: KeptTexts;

beforeEach(async () => {
  localStorage.clear();
  page = await openPage();
  // Opening the page may have brought back what earlier tests left in the database. The page still
  // remembers the highest number from there, so its own changes get higher ones.
  localStorage.clear();
});
afterEach(() => vi.restoreAllMocks());

test('a power cut takes back nothing that was kept, and brings back nothing that was changed or forgotten', async () => {
  page.keepText('rate', '1000');
  page.keepText('signed in', 'ana');
  page.keepList('order', list({ yerba: 1, pan: 1, leche: 1 }));
  await page.textsKept();
  const aMinuteAgo = onDisk();
  page.keepText('rate', '1250');
  page.forgetText('signed in');
  page.keepText('template', 'roll');
  page.keepList('order', list({ pan: 1, leche: 2, queso: 1 }));
  await page.textsKept();
  // Only `pan` differs from what the database has, so only that entry is written again, along with
  // the new order of the names.
  page.keepList('order', list({ leche: 2, queso: 1, pan: 3 }));
  await page.textsKept();

  // If the first change had number 1, the old state knows 1 and misses 2 and 3; the empty one
  // knows 0 and misses all. Both must end alike.
  for (const before of [aMinuteAgo, [], aMinuteAgo]) {
    // A reload writes nothing to the disk.
    await openPage();
    cutPower(before);
    await openPage();
    expect(['rate', 'signed in', 'template'].map((key) => localStorage.getItem(key))).toEqual(['1250', null, 'roll']);
    expect(listed('order')).toBe('leche 2,queso 1,pan 3');
  }
});

test('what has reached the disk in both places stays as it is, also what an older release has written since', async () => {
  page.keepText('order', 'ours');
  await page.textsKept();
  // Written without a number of its own, so the database has nothing later to put in its place.
  localStorage.setItem('order', 'theirs');
  await openPage();
  expect(localStorage.getItem('order')).toBe('theirs');
});

test('a list that two windows change comes back as the last of them left it', async () => {
  const other = await openPage();
  // In the third round `page` finds a text that it didn't write, so it forgets which entries it
  // believed safe and writes them all. Otherwise it would skip `yerba`, which the other window has
  // removed from the database.
  for (const [window, entries] of [
    [page, { yerba: 1, pan: 1 }],
    [other, { pan: 1 }],
    [page, { pan: 1, yerba: 1 }],
  ] as const) {
    window.keepList('order', list(entries));
    await window.textsKept();
  }
  cutPower([]);
  await openPage();
  expect(listed('order')).toBe('pan 1,yerba 1');
});

test('what a page writes before it has heard what it missed is newer than that', async () => {
  page.keepText('marker', 'ana');
  await page.textsKept();
  cutPower([]);
  pages += 1;
  // Not through `openPage`, which would wait until the old marker is back. The write is still
  // waiting when the database answers, so 'ana' is passed over and 'signed out' gets a higher
  // number.
  const next: KeptTexts = await import(/* @vite-ignore */ `./kept-texts.ts?page=${pages}`);
  next.keepText('marker', 'signed out');
  await next.textsKept();
  cutPower([]);
  await openPage();
  expect(localStorage.getItem('marker')).toBe('signed out');
});

test('without a database, and on a full device, texts are kept as far as there is room', async () => {
  vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(() => {
    throw new DOMException('', 'SecurityError');
  });
  const other = await openPage();
  expect(other.keepText('rate', '1000')).toBe(true);
  await other.textsKept();
  expect(localStorage.getItem('rate')).toBe('1000');
  // `localStorage` is written first: when that fails, nothing is passed on to the database.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  expect([other.keepText('rate', '1250'), localStorage.getItem('rate')]).toEqual([false, '1000']);
});
