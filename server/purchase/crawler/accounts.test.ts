/*
 * Tries the crawler routes over HTTP against one running test shop. The tests share that shop and
 * the owner's sign-in, so what one saves is still there for the next. Their order therefore
 * matters: the first needs vital and nini without an account, and the last uses up the owner's
 * password attempts. Two tests go past the routes and read or change the files in the shop's data
 * folder.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import BetterSqlite3 from 'better-sqlite3';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { crawlerPaths } from '../../../contract/crawlers';
import { type Dashboard, databasePaths } from '../../../contract/database';
import { demoResource } from '../../demo';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';

let shop: TestShop;
let owner: Visitor;

beforeAll(async () => {
  shop = await startTestShop();
  owner = await shop.signedIn();
});
afterAll(() => shop.close());

/**
 * The spaces and the Chinese character make the round trip through sealing and opening cover more
 * than plain ASCII.
 */
const password = 'Mate-amargo 77 茶';
const login = { login_identifier: 'demo', login_password: 'prueba-4820' };
const at = (supplier: string, part: string): string => `${crawlerPaths.crawlers}/${supplier}/${part}`;
const save = (supplier: string, body: object) => owner.send('PUT', at(supplier, 'credentials'), body);
/**
 * By default the owner reveals with the right login; a test that wants a refusal passes another
 * body or another visitor.
 */
const reveal = (supplier: string, body: object = login, by = owner) => by.post(at(supplier, 'password-reveal'), body);

test('a stored password stays when only the account is saved again, and only the reveal shows it', async () => {
  // Nothing is stored for vital yet, so there is no old password to fall back on and the save is
  // refused.
  const first = await save('vital', { email: 'ana@super.test' });
  expect(first).toMatchObject({ status: 400, body: { field: 'password' } });
  await save('vital', { email: 'ana@super.test', password });
  const credential = { configured: true, identifier: 'luz@super.test', has_password: true };
  // An empty password counts as none typed: the identifier changes from ana to luz and the sealed
  // password stays.
  expect((await save('vital', { email: 'luz@super.test', password: '' })).body).toEqual(credential);
  expect((await owner.get(at('vital', 'credentials'))).body).toEqual(credential);
  const { body } = await owner.get<Dashboard>(databasePaths.dashboard);
  expect(body.crawler_credentials).toMatchObject({ vital: credential, nini: { configured: false, identifier: '' } });
  // The same text as in the save before last, which shows that the empty one did not replace it.
  expect((await reveal('vital')).body).toEqual({ password, visible_seconds: 30 });
  expect((await reveal('nini')).status).toBe(404);
});

test('no file on the disk has a password in the clear', async () => {
  await save('nini', { username: 'super-ana', password });
  const files = readdirSync(shop.dataDir, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile());
  const found = (text: string): number =>
    files.filter(({ parentPath, name }) => readFileSync(join(parentPath, name)).includes(text)).length;
  // The identifier is the control: it is stored as plain text, so finding it proves that the
  // account has reached the files searched. Only then does a count of 0 for the password mean
  // anything.
  expect([found('super-ana') > 0, found(password)]).toEqual([true, 0]);
});

test('a sealed password that was moved to another account opens for nobody', async () => {
  await save('tokin', { username: 'ana', password });
  const store = new BetterSqlite3(join(shop.dataDir, 'stores', `${demoResource}.db`));
  // Copies the sealed text unchanged and alters only the supplier beside it, straight in the
  // store's file.
  store.exec(`INSERT INTO wholesaler_accounts SELECT 'mondelez', identifier, sealed_password FROM wholesaler_accounts
    WHERE supplier = 'tokin'`);
  store.close();
  // The original still opens, so the refusal for the copy comes from the supplier it now stands
  // under.
  expect((await reveal('tokin')).body).toMatchObject({ password });
  expect((await reveal('mondelez')).status).toBe(404);
  const { body } = await owner.get(at('mondelez', 'credentials'));
  // A password that does not open is reported as none, though the row has one.
  expect(body).toEqual({ configured: false, identifier: 'ana', has_password: false });
});

test('the contact keeps what is left empty, and needs all of it once', async () => {
  const contact = { name: 'Ana Lin', tax_id: '27-30111222-4', phone: '11 5555 0000', email: 'ana@super.test' };
  const send = (body: object) => owner.send('PUT', crawlerPaths.crawlerContact, body);
  // No contact is stored at this point, so the empty phone has nothing to fall back on.
  expect(await send({ ...contact, phone: '' })).toMatchObject({ status: 400, body: { field: 'phone' } });
  await send(contact);
  const changed = { ...contact, phone: '11 4444 0000', configured: true };
  // Three parts come back from the stored contact, and only the phone is new.
  expect((await send({ name: '', tax_id: '', phone: '11 4444 0000', email: '' })).body).toEqual(changed);
  expect((await owner.get<Dashboard>(databasePaths.dashboard)).body.crawler_contact).toEqual(changed);
});

test.each<[string, object, object]>([
  ['vital', { email: 'ana@super.test', password }, { success: true, message: expect.stringContaining('演示数据') }],
  ['vital', { email: 'ana@super.test', password: 'incorrecta' }, { success: false, needs_attention: false }],
  ['serenissima', { email: 'ana@super.test', password }, { success: false, needs_attention: true }],
])('a login at %s is tried with what is stored: %j', async (supplier, account, result) => {
  // Each row saves its own password first, so the second row's refused one replaces what the first
  // left at vital.
  await save(supplier, account);
  expect((await owner.post(at(supplier, 'login-test'))).body).toMatchObject(result);
});

test('the logic goes out without accounts', async () => {
  await save('vital', { email: 'secreta@super.test', password });
  const reply = await owner.request('GET', at('vital', 'logic'));
  expect(reply.headers.get('content-disposition')).toBe('attachment; filename="crawl-logic-vital.json"');
  const text = await reply.text();
  expect(JSON.parse(text)).toMatchObject({ supplier: 'vital', schedules: [] });
  // Looks for a piece of the identifier and a piece of the password just saved.
  expect(text).not.toMatch(/secreta|Mate/);
  expect((await owner.get(at('nobody', 'logic'))).status).toBe(404);
});

test('staff have no part in it', async () => {
  const manager = await shop.signedIn('LINMEI');
  // The manager's own valid login, so that the 403 comes from the role and not from a wrong
  // password.
  const own = { login_identifier: 'LINMEI', login_password: 'prueba-4820' };
  expect((await reveal('vital', own, manager)).status).toBe(403);
  expect((await manager.get(at('vital', 'credentials'))).status).toBe(403);
  expect((await manager.get<Dashboard>(databasePaths.dashboard)).body).not.toHaveProperty('crawler_credentials');
});

// Last: it leaves the owner without attempts.
test('only the login of whoever is signed in reveals a password, and guessing it ends soon', async () => {
  await save('vital', { email: 'ana@super.test', password });
  // LINMEI has this same password, as the test above shows, so this is a valid login, but of
  // another account than the one signed in.
  expect((await reveal('vital', { ...login, login_identifier: 'LINMEI' })).status).toBe(403);
  const guesses = await Promise.all(
    Array.from({ length: 30 }, (_, index) => reveal('vital', { ...login, login_password: `prueba-${index}` })),
  );
  const statuses = guesses.map(({ status }) => status);
  // Some guesses were compared and refused with 403; the others were turned away with 429.
  expect(new Set(statuses)).toEqual(new Set([403, 429]));
  expect(statuses.filter((status) => status === 403).length).toBeLessThan(25);
  // Once the attempts are used up, even the right password is turned away.
  expect((await reveal('vital')).status).toBe(429);
});
