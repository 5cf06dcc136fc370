import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openDatabase } from '../database/schema';
import { prepareStore } from '../store/content';
import { Readers } from './readers';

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

const search = () => readers.ask(path, 'productSearch', { search: {}, page: { limit: 1, offset: 0 } });

test('who searches needn’t wait for those who read a lot', async () => {
  await search();
  let read = 0;
  const feeds = Array.from({ length: 30 }, async () => {
    await readers.ask(path, 'productFeed', { cursor: 0, limit: 400 });
    read += 1;
  });
  await search();
  expect(read).toBeLessThan(15);
  await Promise.all(feeds);
});

test('a question that fails leaves its thread to the next one', async () => {
  const fail = () => readers.ask(join(folder, 'none.db'), 'productRows', [1]);
  await Promise.all(Array.from({ length: 8 }, () => expect(fail()).rejects.toThrow(/unable to open/)));
  await expect(readers.ask(path, 'salesDetails', { start_date: 'x' })).rejects.toMatchObject({ status: 400 });
  expect(await search()).toBeInstanceOf(Uint8Array);
});
