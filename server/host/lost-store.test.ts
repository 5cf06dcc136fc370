/*
 * Spoils a shop's database in four ways and checks that the server still starts, says what is
 * wrong and restores the latest readable copy. The whole set runs twice, for the demonstration and
 * for a shop made by its owner. For each, one sound data folder is prepared and saved, and each
 * test begins from a fresh duplicate of it with the server stopped. A test therefore damages files
 * first and calls open() afterwards.
 */
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { corePaths } from '../../contract/core';
import { databasePaths } from '../../contract/database';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import {
  backupFileExtension,
  type SetupFinish,
  type SetupJob,
  type SetupStatus,
  setupTokenHeader,
  storeHostPaths,
} from '../../contract/store-host';
import type { Id } from '../../contract/values';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

const folder = mkdtempSync(join(tmpdir(), 'lost-'));
const dataDir = join(folder, 'data');
afterAll(() => rmSync(folder, { recursive: true }));

let shop: TestShop;
/**
 * Outlives the servers: the visitor signs in once per shop and is pointed at the address of the
 * present server with each request.
 */
let owner: Visitor;

async function open(): Promise<void> {
  shop = await startTestShop({ dataDir, demoProducts: 20 });
}

/**
 * Answers the whole reply without checking it, because several tests expect a refusal.
 */
async function setUp<Body = { message: string }>(path: string, order = {}) {
  const atStore = owner.at(shop.hostUrl);
  const { body } = await atStore.get<SetupStatus>(`${storeHostPaths.setup}status`);
  return atStore.post<Body>(storeHostPaths.setup + path, order, { [setupTokenHeader]: body.setup_token });
}

/**
 * The barcode serves as request_id too, so each new barcode is a request of its own.
 */
const addProduct = async (barcode: string) =>
  owner.at(shop.url).post('/api/pos-products', { barcode, name: 'AZÚCAR', retail_price: 1, request_id: barcode });

/**
 * The search word leaves out the accent and still finds AZÚCAR. Sorting makes the result
 * independent of the order of the search.
 */
async function barcodes(): Promise<string[]> {
  const { body } = await owner.at(shop.url).get<InquiryRow[]>(`${inquiryPaths.search}?q=azucar&limit=100`);
  return body.map(({ barcode }) => barcode).sort();
}

async function beginNewShop(): Promise<Id> {
  // A random request_id, since this can run twice on the same data and the second time has to give
  // another shop.
  const { body: job } = await setUp<SetupJob>('jobs', { mode: 'native', request_id: `native-${Math.random()}` });
  const path = `${storeHostPaths.setup}jobs/${job.id}`;
  await vi.waitFor(async () => expect((await owner.at(shop.hostUrl).get(path)).body).toMatchObject({ state: 'ready' }));
  const { status, body } = await setUp<SetupFinish>(`jobs/${job.id}/finish`);
  expect(status).toBe(200);
  return body.resource_id;
}

const shops = {
  'the demonstration': async () => {
    await open();
    owner = await shop.signedIn();
    return demoResource;
  },
  'a shop of its own': async () => {
    // Has to stand before open(), and stays until the group ends, so that restarts don't bring the
    // demonstration in either.
    vi.stubEnv('DEMO_SHOP', '0');
    await open();
    owner = shop.stranger();
    await owner.post(corePaths.setup, { username: 'primera', password: 'una-clave-larga', device_key: 'x' });
    return beginNewShop();
  },
};

/**
 * Each of these works on a stopped shop's file. The first keeps the length and clears 4,096 bytes;
 * the others shorten the file or remove it.
 */
const disasters: [string, (path: string) => void][] = [
  ['whose first page is gone', (path) => writeFileSync(path, readFileSync(path).fill(0, 0, 4096))],
  ['that was cut in half', (path) => truncateSync(path, Math.floor(readFileSync(path).length / 2))],
  ['that is empty', (path) => truncateSync(path, 0)],
  ['that is missing', (path) => rmSync(path)],
];

const damaged = expect.stringContaining('商品数据库已损坏，请恢复最近的备份');

describe.each(Object.entries(shops))('%s', (_, begin) => {
  const sound = join(folder, 'sound');
  let resourceId: Id;
  let store: string;

  // Each backup follows one product: the older copy holds 1001, the newer 1001 and 1002, and 1003
  // is in no copy. From what is on sale after a restore, the tests can tell which copy was used.
  beforeAll(async () => {
    rmSync(dataDir, { recursive: true, force: true });
    resourceId = await begin();
    store = join(dataDir, 'stores', `${resourceId}.db`);
    for (const barcode of ['1001', '1002']) {
      await addProduct(barcode);
      expect((await setUp('backup/run')).status).toBe(200);
    }
    await addProduct('1003');
    // Stopped before the folder is duplicated, so that no database is being written meanwhile.
    await shop.stop();
    cpSync(dataDir, sound, { recursive: true });
  });
  // Undoes whatever the test before did, including its restores and the files it set aside.
  beforeEach(() => {
    rmSync(dataDir, { recursive: true });
    cpSync(sound, dataDir, { recursive: true });
  });
  afterEach(() => shop.stop());
  afterAll(() => {
    rmSync(sound, { recursive: true, force: true });
    vi.unstubAllEnvs();
  });

  const copies = (): string[] =>
    readdirSync(join(dataDir, 'backups'))
      .filter((name) => name.endsWith(backupFileExtension))
      .sort();
  const setAside = (): string[] => readdirSync(join(dataDir, 'stores')).filter((name) => name.includes('damaged'));

  test.each(disasters)('with a database %s says so, and has its latest copy back', async (_, spoil) => {
    spoil(store);
    // A missing file leaves nothing to set aside, an empty one leaves an empty text. Latin1 gives
    // one character for each byte, so the comparison below is exact.
    const left = existsSync(store) ? [readFileSync(store, 'latin1')] : [];
    const before = copies();
    await open();
    expect(shop.damagedStore).toBe(store);
    const search = await owner.at(shop.url).get(`${inquiryPaths.search}?q=azucar`);
    expect(search).toMatchObject({ status: 503, body: { detail: damaged } });
    // Only the store is damaged. The accounts lie elsewhere, so the owner can still reach his
    // dashboard.
    expect((await owner.at(shop.url).get(databasePaths.dashboard)).status).toBe(200);
    // A backup of a damaged store is refused and the copies stay as they were, so a bad file can't
    // take the place of a good one.
    expect(await setUp('backup/run')).toMatchObject({ status: 409, body: { detail: damaged } });
    expect(copies()).toEqual(before);

    expect((await setUp('backup/restore')).status).toBe(200);
    expect(await barcodes()).toEqual(['1001', '1002']);
    expect(setAside().map((name) => readFileSync(join(dataDir, 'stores', name), 'latin1'))).toEqual(left);
    // The restored store has to accept new products and backups again, not only be readable.
    expect((await addProduct('1004')).status).toBe(200);
    expect(await setUp('backup/run')).toMatchObject({ status: 200 });
  });

  test('takes the copy before, where the latest is damaged, too', async () => {
    truncateSync(store, 5000);
    // The names end in their place, so the last one in order is the newest copy. With it cut
    // short, only the copy holding 1001 is left.
    truncateSync(join(dataDir, 'backups', copies().at(-1) ?? ''), 5000);
    await open();
    expect((await setUp('backup/restore')).body.message).toContain('最近的备份已损坏');
    expect(await barcodes()).toEqual(['1001']);
  });

  test('begins anew where there is no copy', async () => {
    truncateSync(store, 0);
    rmSync(join(dataDir, 'backups'), { recursive: true });
    await open();
    // The demonstration can be made again from nothing, so it isn't reported as damaged and has
    // products at once.
    if (resourceId === demoResource) {
      expect(shop.damagedStore).toBeUndefined();
      expect((await owner.at(shop.url).get<InquiryRow[]>(`${inquiryPaths.search}?q=a`)).body).not.toEqual([]);
    } else {
      const { status, body } = await setUp<{ detail: string }>('backup/restore');
      // An owner's shop can't be invented: without a copy the answer is 404 and points to opening
      // a new shop.
      expect([status, body.detail]).toEqual([404, expect.stringContaining('新开店')]);
      await beginNewShop();
      expect((await addProduct('1005')).status).toBe(200);
      // Only the new product is found, so the computer now serves the new shop and nothing of the
      // old one shows through.
      expect(await barcodes()).toEqual(['1005']);
    }
  });
});
