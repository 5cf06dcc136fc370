/*
 * Tries signing in, registering, recovering a password and first setup over HTTP against running
 * test shops. Most tests share one shop, started once, so its accounts, sessions and counted
 * guesses carry over from one test to the next and their order matters. The crowded machine and
 * the empty server each get a shop of their own, which the test closes itself. Where a state
 * cannot be reached by requests, such as an old session, a test opens the account database
 * directly.
 */
import { once } from 'node:events';
import { createServer } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { corePaths, csrfCookie, type User } from '../../contract/core';
import { databasePaths } from '../../contract/database';
import { openAccountDatabase } from '../database/files/schema';
import { startTestShop, type TestShop } from '../shop-under-test';
import { findAccountByName } from './accounts';
import { issueRecoveryCode } from './recovery';

let shop: TestShop;
beforeAll(async () => {
  shop = await startTestShop({ hostPort: 0, demoProducts: 0 });
});
afterAll(() => shop.close());

test('a sign-in gives a new session and a new readable token each time', async () => {
  const visitor = await shop.signedIn();
  const first = visitor.cookies.get(csrfCookie);
  const me = await visitor.get<User>(corePaths.me);
  expect(me.body).toMatchObject({ username: 'demo', role: 'owner', staff_role: 'owner' });

  await visitor.signIn('demo', 'device-demo');
  expect(visitor.cookies.get(csrfCookie)).not.toBe(first);
});

test('a write without the readable token is refused, and a signed-out browser stays out', async () => {
  const visitor = await shop.signedIn();
  // The 200 on the next line shows that the refused sign-out left the session open.
  expect((await visitor.post(corePaths.logout, undefined, { 'X-CSRF-Token': 'guess' })).status).toBe(403);
  expect((await visitor.get(corePaths.me)).status).toBe(200);

  const former = visitor.at(shop.url);
  expect((await visitor.post(corePaths.logout)).body).toEqual({ status: 'logged_out' });
  expect((await former.get(corePaths.me)).status).toBe(401);
});

test('whoever works with his sign-in is never thrown out: once a day its end moves, and both cookies with it', async () => {
  const till = await shop.signedIn('demo', 'old-till');
  const db = openAccountDatabase(`${shop.dataDir}/accounts.db`);
  const dayMs = 86_400_000;
  // Puts the session one day before its end and its last use far in the past, so the next request
  // counts as the first in a long while.
  db.prepare("UPDATE sign_ins SET expires_at = ?, last_used_at = 0 WHERE device_key = 'old-till'").run(
    Date.now() + dayMs,
  );
  const { headers } = await till.get(corePaths.me, { referer: 'https://pos.example.com/app' });
  const ends = db.prepare("SELECT expires_at FROM sign_ins WHERE device_key = 'old-till'").pluck().get();
  // The end moves to 180 days from now; 179 leaves room for the time the test takes. The cookies
  // say the same in seconds: 180 times 86,400 is 15,552,000.
  expect(Number(ends)).toBeGreaterThan(Date.now() + 179 * dayMs);
  const cookies = headers.getSetCookie();
  expect(cookies).toHaveLength(2);
  for (const cookie of cookies) expect(cookie).toMatch(/Max-Age=15552000;.*Secure/);
  // Only the last use is set back this time. The end is still about 180 days away, so no cookie is
  // sent again.
  db.prepare("UPDATE sign_ins SET last_used_at = 0 WHERE device_key = 'old-till'").run();
  db.close();
  expect((await till.get(corePaths.me)).headers.getSetCookie()).toEqual([]);
});

test('guessing a password is stopped without locking other people out', async () => {
  // The number is fetched first, so that the guesses below can aim at one account in two ways.
  const number = (await (await shop.signedIn('CARLOS')).get<User>(corePaths.me)).body.user_number;
  const stranger = shop.stranger();
  // All at once, by name and by number, and at both doors.
  const guesses = await Promise.all(
    Array.from({ length: 20 }, (_, guess) =>
      stranger.at(guess % 3 ? shop.url : shop.hostUrl).signIn(guess % 2 ? 'carlos' : number, 'x', `guess-${guess}`),
    ),
  );
  // Ten guesses go by name and ten by number, seven to hostUrl and thirteen to the other address.
  // Twelve in all are answered, so they share one count: counted apart, ten by name and ten by
  // number would all stay under twelve.
  expect(guesses.filter(({ status }) => status === 400)).toHaveLength(12);
  expect(guesses.filter(({ status }) => status === 429)).toHaveLength(8);
  // The same visitor still gets into another account, so the stop belongs to CARLOS and not yet to
  // the address.
  expect((await stranger.signIn('LINMEI', 'x')).status).toBe(200);
});

test('what nobody answers is a JSON error, also for strangers', async () => {
  const reply = await shop.stranger().get('/api/nothing/here');
  expect(reply.status).toBe(404);
  expect(reply.body).toEqual({ detail: expect.any(String) });
  // A path that exists asks a stranger to sign in, where an unknown one gives 404.
  expect((await shop.stranger().get(databasePaths.dashboard)).status).toBe(401);
});

/**
 * Valid in every field, so that a test can spoil one at a time and know which caused the refusal.
 */
const registration = {
  username: 'lavalle88',
  password: 'yerba-y-mate',
  cuit: '20123456786',
  legal_name: 'Lavalle 88 S.R.L.',
  provincia: 'Córdoba',
  partido: 'Punilla',
  address_detail: 'San Martín 120',
  wechat_id: '',
  phone_number: '',
};

test('a registered owner signs in with the number that he was given', async () => {
  const stranger = shop.stranger();
  const free = await stranger.get(`${corePaths.usernames}lavalle88`);
  expect(free.body).toMatchObject({ available: true });
  const { body } = await stranger.post<{ username: string; user_number: string }>(corePaths.register, registration);
  // The name went in as 'lavalle88' and comes back in capitals; the later question for 'Lavalle88'
  // finds the same account.
  expect(body).toEqual({ username: 'LAVALLE88', user_number: expect.stringMatching(/^\d{6}$/) });
  expect((await stranger.get(`${corePaths.usernames}Lavalle88`)).body).toMatchObject({
    available: false,
    occupied: true,
  });
  expect((await stranger.post(corePaths.register, registration)).status).toBe(409);
  expect((await stranger.signIn(body.user_number, 'x', registration.password)).status).toBe(200);
});

test.each([
  ['username', '1234'],
  ['username', '张'],
  ['password', 'corta'],
  ['password', 'otro88-2026'],
  ['cuit', '20123456785'],
  ['provincia', 'Montevideo'],
  ['phone_number', '123'],
])('registration refuses %s %s and names the field', async (field, value) => {
  // The tested field comes last and so replaces the valid one, the username included.
  // 'otro88-2026' is long enough and fails only because it contains OTRO88.
  const reply = await shop.stranger().post(corePaths.register, { ...registration, username: 'OTRO88', [field]: value });
  expect(reply).toMatchObject({ status: 400, body: { field } });
});

test('a recovery code sets a new password once and ends every open session', async () => {
  const visitor = await shop.signedIn('NUEVA');
  const db = openAccountDatabase(`${shop.dataDir}/accounts.db`);
  const code = issueRecoveryCode(db, findAccountByName(db, 'NUEVA')?.id ?? '', Date.now());
  db.close();

  // The code is typed in small letters with spaces, as 'abcd efgh jklm' for 'ABCD-EFGH-JKLM'. It
  // must be brought back to its issued form before hashing, or the fingerprint would not match.
  const request = {
    identifier: 'nueva',
    recovery_code: code.toLowerCase().replaceAll('-', ' '),
    new_password: 'otra-clave-2026',
  };
  expect((await shop.stranger().post(corePaths.recoverPassword, request)).status).toBe(200);
  expect((await visitor.get(corePaths.me)).status).toBe(401);
  expect((await shop.stranger().signIn('NUEVA', 'x', 'otra-clave-2026')).status).toBe(200);
  // The same request fails now, because the first use deleted the code.
  expect((await shop.stranger().post(corePaths.recoverPassword, request)).status).toBe(400);
});

test("the store's computer signs a person in through the product's login page", async () => {
  const computer = shop.stranger().at(shop.hostUrl.replace('localhost', '127.0.0.1'));
  const start = await computer.get(corePaths.desktopStart);
  const login = new URL(start.headers.get('location') ?? '');
  expect(login.origin + login.pathname).toBe(`${shop.url}/login`);
  const { state, challenge, port } = Object.fromEntries(login.searchParams);

  const owner = await shop.signedIn();
  const request = { state, challenge, port: Number(port) };
  // Each call has the owner authorize the same request again and returns the path that leads back
  // to the computer.
  const answer = async (): Promise<string> => {
    const { body } = await owner.post<{ redirect_url: string }>(corePaths.desktopAuthorize, request);
    const back = new URL(body.redirect_url);
    expect(back.origin).toBe(computer.url);
    return back.pathname + back.search;
  };

  const another = shop.stranger().at(computer.url);
  await another.get(corePaths.desktopStart);
  // Another browser with a start of its own cannot use an answer meant for this computer. The test
  // then asks for a fresh one, which works once and gives 400 the second time.
  expect((await another.get(await answer())).status).toBe(400);
  const path = await answer();
  expect((await computer.get(path)).headers.get('location')).toBe('/app');
  expect((await computer.get<User>(corePaths.me)).body).toMatchObject({ username: 'demo', is_store_computer: true });
  expect((await computer.get(path)).status).toBe(400);
  expect((await owner.post(corePaths.desktopAuthorize, { ...request, port: 8080 })).status).toBe(400);
});

test('beside eleven other shops on one machine a person comes back to his own', async () => {
  // Takes ports 3001 to 3011.
  const others = Array.from({ length: 11 }, (_, index) => createServer().listen(3001 + index, 'localhost'));
  // A port that another program has already will do as well.
  await Promise.allSettled(others.map((other) => once(other, 'listening')));
  const crowded = await startTestShop({ hostPort: 0, demoProducts: 0 });
  // That program may have ended since, and left its port to this shop.
  const computer = crowded.hostUrl.replace('localhost', '127.0.0.1');
  const start = await crowded.stranger().at(computer).get(corePaths.desktopStart);
  const { state, challenge, port } = Object.fromEntries(new URL(start.headers.get('location') ?? '').searchParams);
  const request = { state, challenge, port: Number(port) };
  const owner = await crowded.signedIn();
  const { body } = await owner.post<{ redirect_url: string }>(corePaths.desktopAuthorize, request);
  expect(new URL(body.redirect_url).origin).toBe(computer);
  await crowded.close();
  for (const other of others) other.close();
});

test('the first visitor of an empty server sets it up, and no one after him', async () => {
  process.env.DEMO_SHOP = '0';
  const empty = await startTestShop({ demoProducts: 0 });
  // The setting is needed only while the empty shop starts, and removing it keeps it from shops
  // started later.
  delete process.env.DEMO_SHOP;
  const visitor = empty.stranger();
  expect((await visitor.get(corePaths.authStatus)).body).toMatchObject({ has_accounts: false, setup_allowed: true });
  const request = { username: 'primera', password: 'una-clave-larga', device_key: 'x' };
  expect((await visitor.post(corePaths.setup, request)).status).toBe(200);
  expect((await visitor.get<User>(corePaths.me)).body).toMatchObject({ username: 'primera', developer_access: true });
  expect((await empty.stranger().post(corePaths.setup, { ...request, username: 'segunda' })).status).toBe(403);
  await empty.close();
});

// The last one: nobody else signs in from here for ten minutes.
test("who guesses in the shop's own network locks nobody out at his own till", async () => {
  // Signing in once with the right password makes this till a known device for LINMEI; signing out
  // does not undo that.
  const till = await shop.signedIn('LINMEI', 'till');
  await till.post(corePaths.logout);
  const guesser = shop.stranger();
  // Forty different names, so no single account collects the guesses and only the address can be
  // what is stopped.
  await Promise.all(Array.from({ length: 40 }, (_, name) => guesser.signIn(`nadie-${name}`, 'x')));
  // Refused although the password is right, as the till shows by getting in with the same one.
  expect((await guesser.signIn('LINMEI', 'new-phone')).status).toBe(429);
  expect((await till.signIn('LINMEI', 'till')).status).toBe(200);
});
