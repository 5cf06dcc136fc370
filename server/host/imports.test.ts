/*
 * Brings backup files into running shops and checks which shop the computer serves afterwards and
 * what its tills are told. The demonstration's backup is read once at the start, and the tests
 * import it as it is or with its shop identity changed in memory. An import goes through bring(),
 * which uploads and waits, and takes effect only with finish(). The tests share one shop and one
 * till and depend on their order: the second replaces the demonstration and then puts it back,
 * which the third relies on.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { checkoutPaths, shopReplaced } from '../../contract/checkout';
import { corePaths, headers } from '../../contract/core';
import { type DatabaseAccessData, databasePaths } from '../../contract/database';
import {
  type SetupFinish,
  type SetupJob,
  type SetupStatus,
  setupTokenHeader,
  storeHostPaths,
} from '../../contract/store-host';
import { receiptOf, soldLine, TestTill } from '../checkout/till-under-test';
import { demoResource } from '../demo';
import { demoPassword, startTestShop, type TestShop, type Visitor } from '../shop-under-test';

const shopName = '永兴超市 Av. Rivadavia 4820';
const otherShop = 'hongyun-avellaneda-3115';

let shop: TestShop;
let owner: Visitor;
let till: TestTill;
/** As it lies on the stick. */
let backup: Buffer<ArrayBuffer>;

/** The set-up page of a store's computer. */
async function setUp<Body>(visitor: Visitor, url: string, path: string, body: object = {}): Promise<Body> {
  // The token is fetched anew for each order, from the same address that the order goes to. A
  // status other than 200 fails the test here, so callers get only the body.
  const atComputer = visitor.at(url);
  const { setup_token } = (await atComputer.get<SetupStatus>(`${storeHostPaths.setup}status`)).body;
  const reply = await atComputer.post<Body>(storeHostPaths.setup + path, body, { [setupTokenHeader]: setup_token });
  expect(reply.status).toBe(200);
  return reply.body;
}

/**
 * Waits until the job has left 'running', for at most 20 seconds. That may also be a failure, so a
 * caller that needs 'ready' has to check the state itself.
 */
async function whenReady(visitor: Visitor, url: string, { id }: SetupJob): Promise<SetupJob> {
  const read = async () => (await visitor.at(url).get<SetupJob>(`${storeHostPaths.setup}jobs/${id}`)).body;
  await expect.poll(read, { interval: 5, timeout: 20_000 }).not.toMatchObject({ state: 'running' });
  return read();
}

async function bring(file: Buffer<ArrayBuffer>, visitor = owner, url = shop.hostUrl): Promise<SetupJob> {
  const form = new FormData();
  // The name tells nothing about the shop, so whose data these are can't be learnt from it. The
  // fresh request_id below keeps two imports of the same file apart.
  form.set('file', new Blob([file]), 'otro nombre.varnobackup');
  form.set('request_id', crypto.randomUUID());
  return whenReady(visitor, url, await setUp(visitor, url, 'import', form));
}

/**
 * Call it only with a job that whenReady() or bring() has answered. Until then the computer goes
 * on serving the shop it had.
 */
const finish = ({ id }: SetupJob, visitor = owner, url = shop.hostUrl): Promise<SetupFinish> =>
  setUp(visitor, url, `jobs/${id}/finish`);

/** The same shop's data, as if they were somebody else's or from before files said whose they are. */
function withShop(change: string): Buffer<ArrayBuffer> {
  // Opened from a buffer, the database lives in memory. Buffer.from copies the bytes, so a change
  // here can't reach the backup that the other tests use. It has to be serialized before it is
  // closed.
  const db = new BetterSqlite3(Buffer.from(backup));
  db.exec(change);
  const file = db.serialize();
  db.close();
  return Buffer.from(file);
}

const ofDemoShop = { [headers.databaseResource]: demoResource };

/**
 * This only uploads the receipt. Entering it in the shop's books is a second step, till.post with
 * the id answered here, and the tests let the shop change between the two.
 */
const sell = async () => {
  const receipt = receiptOf([soldLine('', 10_000)]);
  expect((await till.upload(receipt)).status).toBe(200);
  return receipt.client_receipt_id;
};
const askToPay = () =>
  till.visitor.get<{ code?: string; detail?: string }>(`${checkoutPaths.paymentPolicy}lease`, ofDemoShop);

// The till enters before the copy is made. The folder can hold other copies as well, so the file
// is picked by the shop's id at the start of its name.
beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
  till = await TestTill.open(shop);
  expect((await till.enter()).status).toBe(200);
  await setUp(owner, shop.hostUrl, 'backup/run');
  const folder = join(shop.dataDir, 'backups');
  const name = readdirSync(folder).find((file) => file.startsWith(demoResource)) ?? '';
  backup = readFileSync(join(folder, name));
});
afterAll(() => shop.close());

test('a shop’s own backup is put back into it: its tills go on, and nobody is asked', async () => {
  const sold = await sell();
  expect(await till.post(sold)).toMatchObject({ body: { posting_status: 'posted' } });
  const job = await bring(backup);
  expect(job).toMatchObject({ state: 'ready' });
  expect(job.tills_left).toBeUndefined();
  expect(await finish(job)).toMatchObject({ resource_id: demoResource });
  // It was sold after the copy, and the till sends it again.
  expect((await till.post(sold)).status).toBe(404);
  expect((await till.post(await sell())).body.posting_status).toBe('posted');
});

// Goes there and back: a new shop takes over the computer, the till is refused by the name of the
// new one, and the old shop's backup then lets it take money again.
test('once the computer serves another shop, a till of the former one hears which before it takes money', async () => {
  const job = await setUp<SetupJob>(owner, shop.hostUrl, 'jobs', { mode: 'native', request_id: 'native' });
  const { resource_id } = await finish(await whenReady(owner, shop.hostUrl, job));
  expect(resource_id).not.toBe(demoResource);
  const named = expect.stringContaining('“陈永兴的商店”');
  expect(await askToPay()).toMatchObject({ status: 409, body: { code: shopReplaced, detail: named } });
  expect((await till.context()).cashier_availability.blocked_reason).toEqual(named);
  const { resources } = (await owner.get<DatabaseAccessData>(databasePaths.access)).body;
  // The order of the list isn't part of the promise, only that the former shop carries the notice
  // and the present one doesn't.
  expect(resources.map(({ id, replaced }) => [id, replaced])).toEqual(
    expect.arrayContaining([
      [demoResource, named],
      [resource_id, undefined],
    ]),
  );

  // What it had sold by then is kept, and entered once its shop is back.
  const sold = await sell();
  // The upload in sell() got its 200 although another shop is served. Only the posting is refused,
  // with 503 and not 404, because the receipt is known and has to wait.
  expect(await till.visitor.post(`${checkoutPaths.receipts}/${sold}/post`, undefined, ofDemoShop)).toMatchObject({
    status: 503,
    body: { detail: named },
  });
  const back = await bring(backup);
  // The file names the demonstration's id, so it comes back as itself and not as a new shop. The
  // tills left behind would be those of the shop that is present now.
  expect(back.tills_left).toEqual({ present_shop: '陈永兴的商店', as_new_shop: false });
  expect(await finish(back)).toMatchObject({ resource_id: demoResource });
  expect((await askToPay()).status).toBe(200);
});

test.each([
  ['that belongs to somebody else', `UPDATE shop_identity SET resource_id = '${otherShop}'`],
  ['that is no name for a file', `UPDATE shop_identity SET resource_id = '../stores/${otherShop}'`],
  ['that the file doesn’t tell', 'DROP TABLE shop_identity'],
])('a file of a shop %s becomes a new shop, after its owner has read so', async (_, change) => {
  // All three changes leave the products alone and touch only the identity. An id that would lead
  // out of the folder counts as little as none at all.
  const job = await bring(withShop(change));
  expect(job.tills_left).toEqual({ present_shop: shopName, as_new_shop: true });
  // Giving the job up leaves the present shop in place, so its till can take money at once and the
  // next case finds the same start.
  await setUp(owner, shop.hostUrl, `jobs/${job.id}/abandon`);
  expect((await askToPay()).status).toBe(200);
});

test('at a new computer the shop keeps its id', async () => {
  process.env.DEMO_SHOP = '0';
  // The variable is needed only while this server starts. It is removed even if the start fails,
  // as other shops in this process would read it too.
  const computer = await startTestShop({ demoProducts: 0 }).finally(() => delete process.env.DEMO_SHOP);
  try {
    const newcomer = computer.stranger();
    await newcomer.post(corePaths.setup, { username: 'ana', password: demoPassword, device_key: 'new' });
    const job = await bring(backup, newcomer, computer.hostUrl);
    expect(job.tills_left).toBeUndefined();
    expect(await finish(job, newcomer, computer.hostUrl)).toMatchObject({ resource_id: demoResource });
    const { resources } = (await newcomer.get<DatabaseAccessData>(databasePaths.access)).body;
    // This computer began with no demonstration products, so the 60 can only have come out of the
    // backup.
    expect(resources).toMatchObject([{ id: demoResource, is_owner: true, product_count: 60, connection_online: true }]);
  } finally {
    await computer.close();
  }
});
