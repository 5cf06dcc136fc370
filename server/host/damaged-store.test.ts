/*
 * Starts a real shop on a folder that outlives each server, spoils files in it between two starts,
 * and follows what the set-up routes answer. The first test takes a backup, damages the store and
 * its product copy, restores and goes on selling from the same folder. The second test runs on
 * what the first left behind and makes the jobs table refuse updates. Both go through start(),
 * which signs the owner in and reads a set-up token for that run of the server.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, expect, test, vi } from 'vitest';
import { type InquiryRow, inquiryPaths } from '../../contract/inquiry';
import { type SetupStatus, setupTokenHeader, storeHostPaths } from '../../contract/store-host';
import { demoResource } from '../demo';
import { startTestShop } from '../shop-under-test';

const dataDir = mkdtempSync(join(tmpdir(), 'damaged-'));
afterAll(() => rmSync(dataDir, { recursive: true }));
const log = vi.spyOn(console, 'error').mockReturnValue();

/** As a worn-out disk leaves it: the beginning can be read and the rest can't. */
function damage(path: string, from: number): void {
  // The length stays the same. With 10,000 bytes and 0.2, bytes 0 to 1,999 survive and the other
  // 8,000 become 7; with 0 nothing survives.
  const file = readFileSync(path);
  writeFileSync(path, file.fill(7, Math.floor(file.length * from)));
}

async function start() {
  const shop = await startTestShop({ dataDir });
  const owner = await shop.signedIn();
  const atStore = owner.at(shop.hostUrl);
  // One token serves all the set-up orders of this start, so a restart needs a new start() and not
  // just a new request.
  const { body } = await atStore.get<SetupStatus>(`${storeHostPaths.setup}status`);
  return {
    stop: shop.stop,
    owner,
    setUp: (path: string, order = {}) =>
      atStore.post(storeHostPaths.setup + path, order, { [setupTokenHeader]: body.setup_token }),
    products: async () => (await owner.get<InquiryRow[]>(`${inquiryPaths.search}?q=a&limit=100`)).body,
  };
}

test('a damaged shop has its products back from the last backup, and goes on', async () => {
  const whole = await start();
  const before = await whole.products();
  expect((await whole.setUp('backup/run')).status).toBe(200);
  await whole.stop();
  damage(join(dataDir, 'stores', `${demoResource}.db`), 0.2);
  damage(join(dataDir, 'product-copies', `${demoResource}.db`), 0);

  const damaged = await start();
  // The reply isn't looked at: what a search gives from a file in this state is not what this test
  // is about.
  await damaged.products();
  expect((await damaged.setUp('backup/run')).status).toBe(409);
  expect(await damaged.setUp('backup/restore')).toMatchObject({
    status: 200,
    body: { message: expect.stringContaining('已损坏') },
  });
  expect(await damaged.products()).toEqual(before);
  const product = { barcode: '555', name: 'AZÚCAR', retail_price: 1, request_id: 'after-the-damage' };
  expect((await damaged.owner.post('/api/pos-products', product)).status).toBe(200);
  expect(await damaged.products()).toContainEqual(expect.objectContaining({ barcode: '555' }));
  // It is whole again, and what it was restored from is still there.
  expect(await damaged.setUp('backup/restore')).toMatchObject({
    status: 200,
    body: { message: expect.stringContaining('换回') },
  });
  // 555 was added after the copy was made, so a second restore has to lose it again.
  expect(await damaged.products()).toEqual(before);
  await damaged.stop();
});

test('a set-up that fails where not even that can be noted leaves the server at work', async () => {
  const shop = await start();
  const accounts = new BetterSqlite3(join(dataDir, 'accounts.db'));
  // Only updates abort. A job can still be inserted, but neither its progress nor its failure can
  // be written down.
  accounts.exec(`CREATE TRIGGER no_room BEFORE UPDATE ON setup_jobs BEGIN SELECT RAISE(ABORT, 'no room'); END`);
  accounts.close();
  // The spy is shared with the test above, whose messages would otherwise count towards the two
  // expected here.
  log.mockClear();
  expect((await shop.setUp('jobs', { mode: 'native', request_id: 'no-room' })).status).toBe(200);
  await expect.poll(() => log.mock.calls.length).toBe(2);
  expect(await shop.products()).not.toHaveLength(0);
  await shop.stop();
});
