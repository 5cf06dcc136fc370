/*
 * Runs a whole test shop and reads its event streams over HTTP, as a page would. The tests follow
 * a stream through its life: what it hears first, what it hears while open, and how it ends when a
 * sign-in or a right is gone. Some write changes straight into the store's file, which puts them
 * in the table without announcing them; others save through the API, which also sets off the
 * telling. Events are awaited one by one, so their order is tested too.
 */
import { once } from 'node:events';
import { request } from 'node:http';
import { afterEach, expect, test } from 'vitest';
import { corePaths } from '../../contract/core';
import { type DatabaseAccessData, databasePaths } from '../../contract/database';
import { demoResource } from '../demo';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { newestChange, prepareChanges, writeChange } from './changes';
import { openDatabase } from './files/schema';

let shop: TestShop;
// Closes whatever shop holds, so every test has to start its own first.
afterEach(() => shop.close());

/** The events as they arrive, each as its lines without the comments. */
async function* events(visitor: Visitor, query: string, extra: Record<string, string> = {}): AsyncGenerator<string> {
  const cookie = [...visitor.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
  const reply = await fetch(`${visitor.url}${corePaths.resources}${demoResource}/events?${query}`, {
    headers: { cookie, ...extra },
  });
  let text = '';
  for await (const part of reply.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    text += part;
    // Events end with a blank line, and a network chunk can stop anywhere. The last piece,
    // unfinished or empty, waits for the next chunk: after "id: 3\nda" nothing is yielded yet.
    const complete = text.split('\n\n');
    text = complete.pop() ?? '';
    // Heartbeats are comment lines that begin with a colon. Let through, they would turn up
    // between the expected events.
    for (const event of complete) if (!event.startsWith(':')) yield event;
  }
}

/**
 * A finished generator gives undefined, so 'closed' means that the server has ended the stream.
 */
const next = async (stream: AsyncGenerator<string>): Promise<string> => (await stream.next()).value ?? 'closed';

test('missed changes come before the newest number, and a new page begins with the present', async () => {
  shop = await startTestShop({ demoProducts: 0 });
  const owner = await shop.signedIn();
  await owner.get(databasePaths.dashboard);
  const db = openDatabase(`${shop.dataDir}/stores/${demoResource}.db`);
  prepareChanges(db);
  const [first = 0, second = 0, third = 0] = ['1', '2', '3'].map((barcode) => {
    writeChange(db, { kind: 'product', barcode, mutation: { request_id: 'r' } });
    return newestChange(db);
  });
  db.close();

  // The number given is one already seen: after the first change, only the second and third are
  // missed.
  const missed = events(owner, `after=${first}`);
  expect(await next(missed)).toMatch(new RegExp(`^id: ${second}\nevent: database-change\ndata: .*"barcode":"2"`));
  expect(await next(missed)).toMatch(new RegExp(`^id: ${third}\n`));
  expect(await next(missed)).toBe(`id: ${third}\nevent: database-ready\ndata: {"event_id":${third}}`);

  // The header wins over both query values. Without that, live=1 would start at the newest number
  // and the third change would be lost.
  const resumed = events(owner, 'after=0&live=1', { 'last-event-id': String(second) });
  expect(await next(resumed)).toMatch(new RegExp(`^id: ${third}\n`));
  const fresh = events(owner, 'after=0&live=1');
  expect(await next(fresh)).toMatch(new RegExp(`^id: ${third}\nevent: database-ready`));
  // Returning from the generator leaves its loop over the reply, which cancels the body and lets
  // go of the connection.
  for (const stream of [missed, resumed, fresh]) void stream.return(undefined);
});

test('who has missed very much hears what kinds of things have changed', async () => {
  shop = await startTestShop({ demoProducts: 0 });
  const owner = await shop.signedIn();
  await owner.get(databasePaths.dashboard);
  const db = openDatabase(`${shop.dataDir}/stores/${demoResource}.db`);
  // 2501 rows are more than the 2000 that are told singly, so the reply falls back to one event
  // for each kind. The transaction spares a commit for each row.
  db.transaction(() => {
    for (let barcode = 1; barcode <= 2500; barcode += 1)
      writeChange(db, { kind: 'product', barcode: String(barcode), mutation: { request_id: 'r' } });
    writeChange(db, { kind: 'units', mutation: { request_id: 'r' } });
  })();
  const newest = newestChange(db);
  db.close();
  const missed = events(owner, 'after=0');
  // The units change was written last and has the newest id, so the last product change is the one
  // before it. Barcode and request id are dropped, since the event stands for many changes.
  expect(await next(missed)).toBe(
    `id: ${newest - 1}\nevent: database-change\ndata: {"kind":"product","mutation":{"request_id":""}}`,
  );
  expect(await next(missed)).toMatch(new RegExp(`^id: ${newest}\n.*\n.*"units"`));
  expect(await next(missed)).toMatch(/event: database-ready/);
  void missed.return(undefined);
});

test('a change is told to every stream once, and to none whose sign-in has ended', async () => {
  shop = await startTestShop();
  const [owner, manager] = [await shop.signedIn(), await shop.signedIn('LINMEI')];
  const [own, other] = [events(owner, 'after=0&live=1'), events(manager, 'after=0&live=1')];
  // With live=1 a change saved before the stream begins would be taken as known and never arrive.
  // Once this event is read, the stream is listening.
  for (const opened of [own, other]) expect(await next(opened)).toMatch(/event: database-ready/);
  // The header and the body carry different request ids. The event is expected to hold the
  // header's, cut from 5000 characters to exactly 100.
  const save = (barcode: string) =>
    owner.post(
      '/api/pos-products',
      { barcode, name: 'NUEVO', retail_price: 1, request_id: barcode },
      { 'X-Lumatra-Request-Id': 'x'.repeat(5000) },
    );
  await save('501');
  for (const stream of [own, other])
    expect(await next(stream)).toMatch(/"barcode":"501","mutation":\{"request_id":"x{100}"\}/);
  await manager.post(corePaths.logout);
  await save('502');
  // Had 501 been told twice, its second copy would come here instead of 502.
  expect(await next(own)).toMatch(/"barcode":"502"/);
  // Sign-ins are looked up before each telling, so the change after the logout ends this stream
  // instead of reaching it.
  expect(await next(other)).toBe('closed');
  void own.return(undefined);
});

test('a device hears at once that its rights were changed or withdrawn, and its owner that they were', async () => {
  shop = await startTestShop({ demoProducts: 0 });
  const [owner, manager] = [await shop.signedIn(), await shop.signedIn('LINMEI')];
  const [stream, ownStream] = [events(manager, 'after=0'), events(owner, 'after=0')];
  for (const opened of [stream, ownStream]) expect(await next(opened)).toMatch(/event: database-ready/);
  const { body } = await owner.get<DatabaseAccessData>(databasePaths.access);
  const grant = body.grants.find(({ username }) => username === 'LINMEI');
  const path = `${databasePaths.grants}/${grant?.id}`;
  await owner.send('PUT', path, { approve: true, edit_permissions_only: true, lan_read: true });
  expect(await next(stream)).toMatch(/^event: access-changed/);
  expect(await next(ownStream)).toMatch(/^event: access-changed/);
  // The grant was read before the PUT, so this is the version that a page hidden during the change
  // would still hold.
  const back = events(manager, `after=0&rights=${grant?.id}-${grant?.grant_version}`);
  expect(await next(back)).toMatch(/event: database-ready/);
  expect(await next(back), 'a page that comes back').toContain(`{"rights":"${grant?.id}-2"}`);
  void back.return(undefined);
  await owner.send('DELETE', path);
  expect(await next(stream)).toMatch(/^event: access-revoked/);
  expect(await next(stream)).toBe('closed');
  // Lost access is told as an event in a normal stream, not as an error status, so the page learns
  // that it must clear what it shows.
  expect(await next(events(manager, 'after=0')), 'a page that comes later').toMatch(/^event: access-revoked/);
  void ownStream.return(undefined);
});

test('a device that reads nothing more and loses its rights holds nobody up', async () => {
  shop = await startTestShop();
  const [owner, manager] = [await shop.signedIn(), await shop.signedIn('LINMEI')];
  const cookie = [...manager.cookies].map((pair) => pair.join('=')).join('; ');
  // A plain request instead of fetch, because its reply can be paused to play a device that stops
  // reading.
  const asleep = request(`${shop.url}${corePaths.resources}${demoResource}/events?live=1`, {
    headers: { cookie },
  }).end();
  // The reply's first bytes are sent in the same run of the handler that starts listening, so the
  // rows written below count as new for this stream.
  const [reply] = await once(asleep, 'response');
  reply.pause();
  // More than fits between server and device.
  const db = openDatabase(`${shop.dataDir}/stores/${demoResource}.db`);
  // Thirty changes of a million characters each. Nothing announces them, so they are sent only
  // when the first save below does.
  for (let part = 0; part < 30; part += 1)
    writeChange(db, { kind: 'product', mutation: { request_id: 'x'.repeat(1_000_000) } });
  db.close();

  // Opened after the big rows, with live=1: its own last number makes it skip them, though both
  // streams share one audience and are handed the same changes.
  const stream = events(owner, 'live=1');
  expect(await next(stream)).toMatch(/event: database-ready/);
  const save = async (barcode: string) => {
    await owner.post('/api/pos-products', { barcode, name: 'NUEVO', retail_price: 1, request_id: barcode });
    expect(await next(stream)).toContain(`"barcode":"${barcode}"`);
  };
  await save('501');
  const { body } = await owner.get<DatabaseAccessData>(databasePaths.access);
  // Ends the sleeping stream while its buffer is still full, so it can't close yet.
  await owner.send(
    'DELETE',
    `${databasePaths.grants}/${body.grants.find(({ username }) => username === 'LINMEI')?.id}`,
  );
  // Has to be read here, or the next save would find this event in place of its own.
  expect(await next(stream)).toMatch(/^event: access-changed/);
  // Each save waits for its event, so these are separate tellings. If the ended stream were still
  // listening, they would write to it after its end.
  for (const barcode of ['502', '503', '504']) await save(barcode);
  void stream.return(undefined);
  // A paused reply never reaches its end, so its socket is closed by hand.
  asleep.destroy();
});
