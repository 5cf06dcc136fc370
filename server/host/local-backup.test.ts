/*
 * Switches off the database of a running shop and reads its products from the computer's own copy
 * instead. The shop starts with 50 products, and the owner speaks to the host's address
 * throughout. The first test turns the database off and on again by a test control; the second
 * asks for the copy as people who don't own it.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { backupPaths, type DatabaseBackupPage, type DatabaseBackupSnapshot } from '../../contract/backup';
import { databasePaths } from '../../contract/database';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { testPaths } from '../test-controls';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  // Set before the shop starts, because the first test needs the control that switches the
  // database off.
  vi.stubEnv('TEST_CONTROLS', '1');
  shop = await startTestShop({ demoProducts: 50 });
  owner = (await shop.signedIn()).at(shop.hostUrl);
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await shop.close();
});

const snapshot = (visitor = owner) =>
  visitor.get<DatabaseBackupSnapshot>(backupPaths.snapshots + encodeURIComponent(demoResource));

/**
 * With a limit of 30, the 50 products make one page of 30 and a second of 20.
 */
const page = (snapshotId: string, offset: number) =>
  owner.get<DatabaseBackupPage>(
    `${backupPaths.products}?resource_id=${demoResource}&snapshot_id=${snapshotId}&offset=${offset}&limit=30`,
  );

test("the store's computer hands out its copy while its database doesn't answer", async () => {
  const barcode = '555';
  // Added after the copy was made at the start, so it must be missing below and the count stays
  // 50.
  await owner.post('/api/pos-products', { barcode, name: 'NUEVO', retail_price: 1, request_id: 'new' });
  await owner.post(testPaths.host, { database: false });
  expect((await owner.get(`/api/pos-products/${barcode}`)).status).toBe(503);
  const connection = await owner.get(databasePaths.connections + demoResource);
  expect(connection.body).toEqual({ resource_id: demoResource, connected: false });

  const { body: copy } = await snapshot();
  expect(copy).toMatchObject({ resourceId: demoResource, complete: true, itemCount: 50 });
  const first = await page(copy.snapshotId, 0);
  const second = await page(copy.snapshotId, first.body.next_offset);
  const barcodes = [...first.body.items, ...second.body.items].map((row) => row.barcode);
  // The set drops repeated barcodes, so a row that came on both pages, or on neither, would make
  // it smaller than 50.
  expect(new Set(barcodes).size).toBe(copy.itemCount);
  expect(barcodes).not.toContain(barcode);
  expect(second.body).toMatchObject({ has_more: false, item_count: copy.itemCount });
  // Pages of a snapshot that isn't the one kept here are refused, so a reader can't mix two
  // copies.
  expect((await page('another', 0)).status).toBe(409);
  // The shop is shared, so the database has to answer again for the next test.
  await owner.post(testPaths.host, { database: true });
});

test('nobody but the owner of the database may read its copy', async () => {
  // A signed-in stranger is told 403; without a session it is 401.
  expect((await snapshot((await shop.signedIn('HONGYUN')).at(shop.hostUrl))).status).toBe(403);
  expect((await snapshot(shop.stranger().at(shop.hostUrl))).status).toBe(401);
});
