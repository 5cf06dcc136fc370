/*
 * Drives the set-up of a store computer over real HTTP: backup and restore, import of an uploaded
 * file, native set-up, migration, and the hand-over to another account. The tests share one shop
 * and one data directory and run in order, so later ones count on what earlier ones left, such as
 * the copies in the backup folder and the stores the owner already has. The import and the
 * migration start a job, poll it with `settled` until it leaves `running`, post `finish`, and then
 * open the resulting SQLite file directly to look at its products.
 */
import { readdirSync } from 'node:fs';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { csrfCookie, headers } from '../../contract/core';
import { type Dashboard, databasePaths } from '../../contract/database';
import {
  type SetupCandidate,
  type SetupFinish,
  type SetupJob,
  type SetupStatus,
  setupTokenHeader,
  storeHostPaths,
} from '../../contract/store-host';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { readCopyName } from './kept-copies';

let shop: TestShop;
let owner: Visitor;
beforeAll(async () => {
  shop = await startTestShop();
  owner = (await shop.signedIn()).at(shop.hostUrl);
});
afterAll(() => shop.close());

const setup = storeHostPaths.setup;
/**
 * The token is read from the status on each call, so it comes from whichever server `owner` points
 * at, also after the restart below replaces that visitor.
 */
const token = async (): Promise<Record<string, string>> => ({
  [setupTokenHeader]: (await owner.get<SetupStatus>(`${setup}status`)).body.setup_token,
});

/**
 * `expect.poll` repeats the request until the state is something other than `running`, or fails at
 * Vitest's timeout. It doesn't hand back the polled value, so the job is fetched once more for the
 * caller. The requests go out as `owner`, whoever began the job.
 */
async function settled({ id }: SetupJob): Promise<SetupJob> {
  return expect
    .poll(async () => (await owner.get<SetupJob>(`${setup}jobs/${id}`)).body, { interval: 5 })
    .not.toMatchObject({ state: 'running' })
    .then(async () => (await owner.get<SetupJob>(`${setup}jobs/${id}`)).body);
}

/**
 * Plain `fetch` keeps no cookies, so the session, the CSRF header and the set-up token are put in
 * by hand. No content type is set, because `fetch` has to write it itself with the boundary of the
 * form.
 */
async function upload(bytes: Uint8Array<ArrayBuffer>, requestId: string) {
  const form = new FormData();
  form.set('file', new Blob([bytes]), 'COPIA.VARNOBACKUP');
  form.set('request_id', requestId);
  const reply = await fetch(`${shop.hostUrl}${setup}import`, {
    method: 'POST',
    body: form,
    headers: {
      cookie: [...owner.cookies].map(([name, value]) => `${name}=${value}`).join('; '),
      [headers.csrf]: owner.cookies.get(csrfCookie) ?? '',
      ...(await token()),
    },
  });
  return { status: reply.status, body: (await reply.json()) as SetupJob };
}

const productsOf = (resourceId: string): unknown[] => {
  const db = new BetterSqlite3(`${shop.dataDir}/stores/${resourceId}.db`, { readonly: true });
  // Sorting by barcode lets two results be compared with `toEqual`, whatever order the rows are
  // stored in.
  const rows = db.prepare('SELECT barcode, name, retail_price FROM products ORDER BY barcode').all();
  db.close();
  return rows;
};

test('a backup restores the shop and can be undone, and one that doesn’t say whose it is makes a second one of it', async () => {
  const before = productsOf(demoResource);
  const copy = await owner.send('POST', `${setup}backup/run`, {}, await token());
  expect(copy.status).toBe(200);

  const db = new BetterSqlite3(`${shop.dataDir}/stores/${demoResource}.db`);
  // `gid % 2` is true for odd numbers, so those rows go, and the remaining ones all cost 1.
  db.exec(`UPDATE products SET retail_price = 1; DELETE FROM products WHERE gid % 2`);
  db.close();
  const spoiled = productsOf(demoResource);
  // A restore has to keep what it replaces: the first brings back the copy, the second undoes that
  // and returns the spoiled rows, and the third undoes the undoing.
  for (const expected of [before, spoiled, before]) {
    expect((await owner.post(`${setup}backup/restore`, {}, await token())).status).toBe(200);
    expect(productsOf(demoResource)).toEqual(expected);
  }

  const download = await fetch(`${shop.hostUrl}${setup}backup/download`, {
    method: 'POST',
    headers: {
      cookie: [...owner.cookies].map(([name, value]) => `${name}=${value}`).join('; '),
      [headers.csrf]: owner.cookies.get(csrfCookie) ?? '',
      ...(await token()),
    },
  });
  // better-sqlite3 opens a buffer as a database in memory, so dropping the table leaves the shop's
  // own file alone. Without `shop_identity` the backup no longer says whose it is.
  const older = new BetterSqlite3(Buffer.from(await download.arrayBuffer()));
  older.exec('DROP TABLE shop_identity');
  const started = await upload(new Uint8Array(older.serialize()), 'import-1');
  const job = await settled(started.body);
  expect(job).toMatchObject({ mode: 'import', state: 'ready' });
  expect(job.processed).toBe(job.total);
  const finished = await owner.post<SetupFinish>(`${setup}jobs/${job.id}/finish`, {}, await token());
  expect(productsOf(finished.body.resource_id)).toEqual(before);
  // Finishing the same job again must name the same store, not make a further one.
  expect((await owner.post(`${setup}jobs/${job.id}/finish`, {}, await token())).body).toEqual(finished.body);
});

test('a file that is no backup fails the job and leaves nothing behind', async () => {
  const { body } = await upload(new TextEncoder().encode('no es una base de datos'), 'import-2');
  expect(await settled(body)).toMatchObject({ state: 'failed', error: expect.stringContaining('备份') });
  // A failed job must not stay active, or it would stand in the way of the set-up that the next
  // test begins.
  expect((await owner.get<SetupStatus>(`${setup}status`)).body.active_job).toBeUndefined();
});

test('one set-up at a time: the same request gives the same job, another is refused until it is given up', async () => {
  const start = async (request_id: string) =>
    owner.post<SetupJob>(`${setup}jobs`, { mode: 'native', request_id }, await token());
  const first = await start('native-1');
  // The request id makes a start repeatable: sent again, it finds the job already begun instead of
  // being refused as a second one.
  expect((await start('native-1')).body.id).toBe(first.body.id);
  expect((await start('native-2')).status).toBe(409);
  const other = (await shop.signedIn('NUEVA')).at(shop.hostUrl);
  // The token is sent along here, so the 404 comes from the job being another account's, not from
  // a missing token, which gives 403 as at the end of this test.
  expect((await other.post(`${setup}jobs/${first.body.id}/abandon`, {}, await token())).status).toBe(404);
  await owner.post(`${setup}jobs/${first.body.id}/abandon`, {}, await token());
  expect(await settled(first.body)).toMatchObject({ state: 'cancelled' });
  expect((await owner.post(`${setup}jobs`, { mode: 'native', request_id: 'native-3' })).status).toBe(403);
});

test('an interrupted migration goes on after a restart and then serves the new database', async () => {
  const { body } = await owner.post<{ candidates: SetupCandidate[] }>(`${setup}candidates`, {}, await token());
  const [candidate] = body.candidates;
  const request = { mode: 'migration', request_id: 'migration-1', ...candidate };
  const started = await owner.post<SetupJob>(`${setup}jobs`, request, await token());
  // The job must still be running at this point, or stopping the shop would interrupt nothing.
  expect(started.body.state).toBe('running');
  await shop.stop();
  // Starting on the same data directory lets the new server find the unfinished job. Both
  // variables are replaced, because the helpers and `afterAll` read them when they run.
  shop = await startTestShop({ dataDir: shop.dataDir });
  owner = owner.at(shop.hostUrl);

  const job = await settled(started.body);
  expect(job.state).toBe('ready');
  const { body: finish } = await owner.post<SetupFinish>(`${setup}jobs/${job.id}/finish`, {}, await token());
  const { body: dashboard } = await owner.at(shop.url).get<Dashboard>(databasePaths.dashboard);
  expect(dashboard.stores.map((store) => store.database_resource_id)).toContain(finish.resource_id);
  // The owner has three by now, and chooses among them by their names.
  expect(new Set(dashboard.stores.map(({ name }) => name)).size).toBe(3);
  expect(productsOf(finish.resource_id)).toHaveLength(candidate?.product_count ?? 0);
  // Each shop that gave way to another one can still be found.
  const copied = readdirSync(`${shop.dataDir}/backups`).flatMap((name) => readCopyName(name)?.resourceId ?? []);
  // The demo shop gave way to the imported one, and that one to the migrated one, which makes two.
  // The set is needed because one shop may have several copies, as the demo shop has after the
  // first test.
  expect(new Set(copied).size).toBe(2);
});

test("another account can't take over the computer without its code", async () => {
  const other = (await shop.signedIn('HONGYUN')).at(shop.hostUrl);
  const request = { mode: 'native', request_id: 'takeover' };
  expect((await other.post(`${setup}jobs`, request, await token())).status).toBe(409);
  const ofOther = await Promise.all(
    [other, owner].map(async (visitor) => (await visitor.get<SetupStatus>(`${setup}status`)).body.of_other_account),
  );
  expect(ofOther).toEqual([true, undefined]);

  const pairing = { central_url: shop.url, device_name: 'CAJA 2', rebind: true };
  const { body: code } = await owner.post(storeHostPaths.pairingCode, pairing);
  const claim = { pairing_code: code.pairing_code };
  // The refused claim must not use up the code, since the next line claims with the same one and
  // succeeds.
  expect((await (await shop.signedIn('LINMEI')).post(databasePaths.claimHost, claim)).status).toBe(403);
  expect((await other.at(shop.url).post(databasePaths.claimHost, claim)).status).toBe(200);
  const { body: status } = await shop.stranger().at(shop.hostUrl).get(storeHostPaths.status);
  expect(status).toMatchObject({ bound: true, account_name: '黄鸿运', device_name: 'CAJA 2' });
});

test('a finished set-up that nobody claims gives way to another owner after a day', async () => {
  const former = (await shop.signedIn('HONGYUN')).at(shop.hostUrl);
  const next = (await shop.signedIn('NUEVA')).at(shop.hostUrl);
  const begin = async (visitor: Visitor, request_id: string) =>
    visitor.post<SetupJob>(`${setup}jobs`, { mode: 'native', request_id }, await token());
  const left = (await begin(former, 'left')).body;
  // `settled` would ask as `owner`, but this job belongs to `former`, so it is polled here as that
  // visitor.
  await expect.poll(async () => (await former.get(`${setup}jobs/${left.id}`)).body).toMatchObject({ state: 'ready' });
  // With the binding gone, only the finished but unclaimed job is left to refuse the next owner.
  await former.send('DELETE', databasePaths.hostBinding);
  expect((await begin(next, 'next-1')).status).toBe(409);

  const db = new BetterSqlite3(`${shop.dataDir}/accounts.db`);
  // Makes the job one day and one millisecond older (24 × 3,600,000 + 1), just past the limit,
  // without waiting.
  db.prepare('UPDATE setup_jobs SET created_at = created_at - 86400001 WHERE id = ?').run(left.id);
  db.close();
  expect((await begin(next, 'next-2')).status).toBe(200);
});
