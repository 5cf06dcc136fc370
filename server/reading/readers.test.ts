import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { openDatabase } from '../database/files/schema';
import { prepareStore } from '../store/content';
import { Readers } from './readers';
import { startThread } from './start-thread';

vi.mock('./start-thread', async (original) => ({
  startThread: vi.fn((await original<typeof import('./start-thread')>()).startThread),
}));

const folder = mkdtempSync(join(tmpdir(), 'readers-'));
const path = join(folder, 'store.db');
let readers: Readers;
beforeAll(() => {
  const store = openDatabase(path);
  prepareStore(store, 400, Date.now());
  store.close();
  readers = new Readers();
});
afterAll(async () => {
  await readers.close();
  rmSync(folder, { recursive: true });
});

const store = { path, asker: 'lin' };
const search = (asker = 'lin', asked = readers) =>
  asked.ask({ path, asker }, 'productSearch', { search: {}, page: { limit: 1, offset: 0 } });

test('who searches needn’t wait for those who read a lot', async () => {
  await search();
  let read = 0;
  const feeds = Array.from({ length: 30 }, async () => {
    await readers.ask(store, 'productFeed', { cursor: 0, withCosts: true, limit: 400, today: '2026-05-07' });
    read += 1;
  });
  await search();
  expect(read).toBeLessThan(15);
  await Promise.all(feeds);
});

test('a question that fails leaves its thread to the next one', async () => {
  const fail = () => readers.ask({ ...store, path: join(folder, 'none.db') }, 'productRows', [1]);
  await Promise.all(Array.from({ length: 8 }, () => expect(fail()).rejects.toThrow(/unable to open/)));
  await expect(readers.ask(store, 'salesDetails', { start_date: 'x' })).rejects.toMatchObject({ status: 400 });
  expect(await search()).toBeInstanceOf(Uint8Array);
});

test('who asks a hundred questions at once waits for himself', async () => {
  await search();
  let answered = 0;
  const many = Array.from({ length: 100 }, async () => {
    await search();
    answered += 1;
  });
  await search('carlos');
  expect(answered).toBeLessThan(50);
  await Promise.all(many);
});

test.each<[string, () => Worker]>([
  ['breaks off', () => new Worker('throw new Error("no room")', { eval: true })],
  [
    'is refused by the system',
    () => {
      throw new Error('no room');
    },
  ],
])('when the start of a thread %s, those who wait hear it and the next question tries again', async (_how, start) => {
  const real = vi.mocked(startThread).getMockImplementation();
  vi.mocked(startThread).mockClear().mockImplementation(start);
  const others = new Readers();
  await expect(search('lin', others)).rejects.toThrow('no room');
  expect(vi.mocked(startThread).mock.calls.length).toBeLessThan(3);
  vi.mocked(startThread).mockImplementation(real ?? start);
  expect(await search('lin', others)).toBeInstanceOf(Uint8Array);
  await others.close();
});
