/*
 * Loses accounts.db in various ways and checks how the owner gets back in. Where a sound copy of
 * the accounts exists, the next start puts it back by itself and everybody signs in anew. Where
 * none exists, a first account is made again and the shop is claimed from its file, its copy or a
 * stick. Each test builds its own shop through openShop(), stops it, spoils the folder and starts
 * again on what is left; the variable shop stands for whichever server runs at that moment.
 */
import {
  copyFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { corePaths, type User } from '../../contract/core';
import { type Dashboard, type DatabaseAccessSession, databasePaths } from '../../contract/database';
import {
  type SetupFinish,
  type SetupJob,
  type SetupStatus,
  setupTokenHeader,
  storeHostPaths,
} from '../../contract/store-host';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

/**
 * The stick's file lies here, beside the data folder and not in it, so it survives when a test or
 * the clean-up removes all the data.
 */
const folder = mkdtempSync(join(tmpdir(), 'lost-accounts-'));
const [dataDir, clientDir] = [join(folder, 'data'), join(folder, 'client')];
const accounts = join(dataDir, 'accounts.db');
const password = 'una-clave-larga';
let shop: TestShop;

beforeEach(() => {
  // Without the demonstration the server starts with no account, which firstAccount() needs.
  process.env.DEMO_SHOP = '0';
});
afterEach(async () => {
  delete process.env.DEMO_SHOP;
  // The server has to let go of its files before the folder is removed.
  await shop.stop();
  rmSync(dataDir, { recursive: true });
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

async function start(): Promise<void> {
  shop = await startTestShop({ dataDir, clientDir });
}

/** What the set-up page at the computer itself sends. */
async function setUp<Body>(visitor: Visitor, path: string, order = {}): Promise<Body> {
  const atComputer = visitor.at(shop.hostUrl);
  const { body } = await atComputer.get<SetupStatus>(`${storeHostPaths.setup}status`);
  const reply = await atComputer.post<Body>(storeHostPaths.setup + path, order, {
    [setupTokenHeader]: body.setup_token,
  });
  expect(reply.status).toBe(200);
  return reply.body;
}

/**
 * Works only while there are no accounts: once there is one, the same request gets 403, as the
 * first test checks.
 */
async function firstAccount(username: string): Promise<Visitor> {
  const owner = shop.stranger();
  const request = { username, password, device_key: `device-${username}` };
  expect((await owner.post(corePaths.setup, request)).status).toBe(200);
  return owner;
}

/** Answers the shop that the computer serves then. */
async function followJob(owner: Visitor, { id }: SetupJob): Promise<string> {
  await expect
    .poll(async () => (await owner.at(shop.hostUrl).get<SetupJob>(`${storeHostPaths.setup}jobs/${id}`)).body.state)
    .toBe('ready');
  return (await setUp<SetupFinish>(owner, `jobs/${id}/finish`)).resource_id;
}

/** A shop with one product, its owner at his till. */
async function openShop(): Promise<{ owner: Visitor; shopId: string }> {
  // The account comes first, then the set-up job that makes its shop, and only then is there
  // somewhere to put a product.
  await start();
  const owner = await firstAccount('ana');
  const shopId = await followJob(owner, await setUp<SetupJob>(owner, 'jobs', { mode: 'native', request_id: 'first' }));
  const product = { barcode: '555', name: 'AZÚCAR', retail_price: 1, request_id: 'sugar' };
  expect((await owner.post('/api/pos-products', product)).status).toBe(200);
  return { owner, shopId };
}

const leaseOf = async (visitor: Visitor, resource_id: string) =>
  (await visitor.post<DatabaseAccessSession>(databasePaths.sessions, { resource_id, remote: true })).body.offline_lease;

/**
 * Overwrites a part given in fractions of the length. In a file of 100,000 bytes, 0 to 0.01 spoils
 * the first 1,000 bytes, and 0.5 alone spoils the second half. Rounding outwards keeps even a tiny
 * part from being empty.
 */
const damage = (from: number, until = 1): void => {
  const file = readFileSync(accounts);
  writeFileSync(accounts, file.fill(7, Math.floor(file.length * from), Math.ceil(file.length * until)));
};

test.each<[string, () => void]>([
  ['is gone', () => rmSync(accounts)],
  ['is empty', () => writeFileSync(accounts, '')],
  ['has lost its first page', () => damage(0, 0.01)],
  ['was cut in half', () => writeFileSync(accounts, readFileSync(accounts).subarray(0, statSync(accounts).size / 2))],
  ['can’t be read further back', () => damage(0.5)],
])('when accounts.db %s, its last sound copy takes its place, and no session comes back with it', async (_, lose) => {
  const { owner: before, shopId } = await openShop();
  // Nobody has asked for a copy yet: the set-up has made one.
  const lease = await leaseOf(before, shopId);
  // Exactly one copy, and nobody but its owner has rights to it: a mode of 600 leaves 0 under this
  // mask, while 644 would leave 044.
  expect(accountsCopies().map((path) => statSync(path).mode & 0o077)).toEqual([0]);
  await shop.stop();
  // Its name makes it the newest copy, but it is no database. The start has to pass over it and
  // take the one before.
  writeFileSync(join(dataDir, 'backups', `accounts.${Date.now() + 1}.db`), 'a copy that was damaged too');
  lose();
  // False only when the file is gone. An empty file gives an empty buffer, which counts as true,
  // so it too is expected to be set aside.
  const rest = existsSync(accounts) && readFileSync(accounts);

  await start();
  expect(shop.accountsNote).toContain('Everybody signs in anew');
  // What was left of the old file is kept byte for byte under another name and not overwritten by
  // the copy.
  const kept = readdirSync(dataDir).filter((name) => /^accounts\.damaged-1\.db$/.test(name));
  expect(kept.map((name) => readFileSync(join(dataDir, name)))).toEqual(rest === false ? [] : [rest]);
  // The same visitor with the session from before, now at the new server's address. The account is
  // back, but that session isn't.
  const owner = before.at(shop.url);
  expect((await owner.get(corePaths.me)).status).toBe(401);
  // The accounts are there again, so nobody can make himself the first one.
  expect((await shop.stranger().post(corePaths.setup, { username: 'otra', password, device_key: 'x' })).status).toBe(
    403,
  );

  // A password changed after the copy was made is unknown to it, so the refusal tells the owner to
  // use the one from that time.
  const { body: refusal } = await owner.signIn('ana', 'device-ana', 'the-password-since-then');
  expect(refusal).toMatchObject({ detail: expect.stringContaining('请用那时的用户名和密码') });
  expect((await owner.signIn('ana', 'device-ana', password)).status).toBe(200);
  // The dashboard repeats the notice until the owner confirms that he has read it.
  const told = async () => (await owner.get<Dashboard>(databasePaths.dashboard)).body.accounts_put_back;
  expect(await told()).toContain('已换回');
  await owner.post(databasePaths.accountsPutBack);
  expect(await told()).toBeUndefined();
  expect((await owner.get('/api/pos-products/555')).status).toBe(200);
  // The user and the signing key are those of before. The permission version differs, which tells
  // a new lease from one handed out before the loss.
  const renewed = await leaseOf(owner, shopId);
  expect(renewed).toMatchObject({ user_id: lease?.user_id, signing_key_id: lease?.signing_key_id });
  expect(renewed?.permission_version).not.toBe(lease?.permission_version);

  // A second start finds sound accounts, so it restores nothing, and the session made since then
  // still holds.
  await shop.stop();
  await start();
  expect(shop.accountsNote).toBe('');
  expect((await owner.at(shop.url).get<User>(corePaths.me)).body).toMatchObject({ username: 'ana' });
});

const accountsCopies = (): string[] =>
  readdirSync(join(dataDir, 'backups'))
    .filter((name) => name.startsWith('accounts.'))
    .map((name) => join(dataDir, 'backups', name));

/**
 * Finds a copy by the shop's id at the start of its name, which leaves out the copies of the
 * accounts in the same folder.
 */
const copyOf = (shopId: string): string =>
  join(dataDir, 'backups', readdirSync(join(dataDir, 'backups')).find((name) => name.startsWith(shopId)) ?? '');

async function importFromStick(owner: Visitor): Promise<void> {
  const form = new FormData();
  form.set('request_id', 'stick');
  form.set('file', new Blob([readFileSync(join(folder, 'stick.varnobackup'))]), 'stick.varnobackup');
  await followJob(owner, await setUp<SetupJob>(owner, 'import', form));
}

/** What is left of the shop, and how its owner gets it back. */
const remains: Record<
  string,
  [lose: (shopId: string) => void, takeBack: (owner: Visitor, shopId: string) => Promise<unknown>]
> = {
  'its own file': [() => {}, takeOver],
  'its copy': [(shopId) => rmSync(join(dataDir, 'stores', `${shopId}.db`)), takeOver],
  'a stick, at a new computer': [() => rmSync(dataDir, { recursive: true }), importFromStick],
};

/**
 * The shop is offered with its one product, whether that was counted in its own file or in a copy.
 */
async function takeOver(owner: Visitor, resource_id: string): Promise<void> {
  const { body } = await owner.at(shop.hostUrl).get<SetupStatus>(`${storeHostPaths.setup}status`);
  expect(body.earlier_shops).toMatchObject([{ resource_id, product_count: 1 }]);
  // The header makes the request look as if it had come through a proxy. The route then answers
  // 404, as if it weren't there, and only the order from the computer itself goes through.
  const fromOutside = { 'x-forwarded-for': '203.0.113.9' };
  expect((await owner.post(`${storeHostPaths.setup}earlier-shop`, { resource_id }, fromOutside)).status).toBe(404);
  await setUp(owner, 'earlier-shop', { resource_id });
}

test.each(Object.entries(remains))(
  'without accounts the first day begins again, and the old shop comes back from %s, with its owner as its devices know him',
  async (_, [lose, takeBack]) => {
    const { owner: before, shopId } = await openShop();
    const lease = await leaseOf(before, shopId);
    // Asks for a copy of the shop, as two of the three ways back need one.
    await setUp(before, 'backup/run');
    await shop.stop();
    // Has to happen before lose(), which in one case removes the whole data folder.
    copyFileSync(copyOf(shopId), join(folder, 'stick.varnobackup'));
    // With these gone and the accounts file unreadable, there is nothing that the next start could
    // put back.
    for (const path of accountsCopies()) rmSync(path);
    writeFileSync(accounts, 'no es una base de datos');
    lose(shopId);
    await start();
    // True for the first two cases. A new computer has no old shop lying on it, so there is no
    // note to show and nothing to guard.
    const isHere = existsSync(join(dataDir, 'backups'));
    expect(shop.accountsNote.includes('/database-setup')).toBe(isHere);
    const fromOutside = { 'x-forwarded-for': '203.0.113.9' };
    const request = { username: 'ana', password, device_key: 'x' };
    // While an ownerless shop lies here, nobody may make an account from outside, or he could
    // claim it. For the new computer the list is empty.
    for (const path of isHere ? [corePaths.setup, corePaths.register] : [])
      expect((await shop.stranger().post(path, request, fromOutside)).status).toBe(403);

    const owner = await firstAccount('ana');
    // The new account owns nothing until the shop is taken back, even though it has the old name.
    expect((await owner.get<Dashboard>(databasePaths.dashboard)).body.resource_id).toBeNull();
    await takeBack(owner, shopId);
    expect((await owner.get<Dashboard>(databasePaths.dashboard)).body.resource_id).toBe(shopId);
    expect((await owner.get('/api/pos-products/555')).status).toBe(200);
    // The same user_id comes back although the accounts began anew, so devices recognise their
    // owner. The signing key was lost with the accounts and is a different one.
    const { user_id, signing_key_id } = (await leaseOf(owner, shopId)) ?? {};
    expect([user_id, signing_key_id === lease?.signing_key_id]).toEqual([lease?.user_id, false]);
  },
);
