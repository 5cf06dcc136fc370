/*
 * Sends feedback over HTTP to a running test shop and compares the answers with what then lies in
 * its feedback folder. The tests share one shop and, unless they sign in somebody else, one
 * account, so reports pile up from test to test. The first test expects its own report to be the
 * only one and therefore has to run before the others that send.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { request as httpRequest } from 'node:http';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { csrfCookie, headers } from '../../contract/core';
import { type FeedbackMessage, type FeedbackReceipt, releasePaths } from '../../contract/release';
import { Attempts } from '../core/attempts';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';

let shop: TestShop;
let demo: Visitor;
beforeAll(async () => {
  shop = await startTestShop();
  demo = await shop.signedIn();
});
afterAll(() => shop.close());

/** A file that begins like this and goes on with whatever comes. */
const file = (start: string, length = 100): Buffer =>
  Buffer.concat([Buffer.from(start, 'latin1'), Buffer.alloc(length, 'x')]);
const jpeg = file('\xff\xd8\xff\xe0');
/**
 * Bytes 4 to 7 name the part and 8 to 11 the brand, which is where file-kinds.ts looks; the filler
 * after them is never examined there.
 */
const heic = file('\0\0\0\x18ftypheic');
const mp4 = file('\0\0\0\x18ftypisom');
const base64 = (content: Buffer): string => content.toString('base64');

/**
 * Each call draws a new request_id, so a test that sends something twice must keep the message and
 * not build it again.
 */
const feedback = (changes: Partial<FeedbackMessage> = {}): FeedbackMessage => ({
  contact: '微信: laochen',
  content: '打印的标签是空白的',
  images: [],
  client: { platform: 'ANDROID', version: '1.33.0' },
  request_id: randomUUID(),
  ...changes,
});
/**
 * Takes any message, so that malformed ones can be sent too.
 */
const send = (message: unknown, visitor = demo) => visitor.post<FeedbackReceipt>(releasePaths.feedback, message);
const lookUp = async (requestId: string, visitor = demo) =>
  (await visitor.get(releasePaths.feedbackByRequest + requestId)).body;
const folder = (): string => join(shop.dataDir, 'feedback');
/**
 * Leaves out the folder for what is still on its way, which isn't a report.
 */
const kept = (): string[] => readdirSync(folder()).filter((name) => name !== 'arriving');

test('what somebody reports lies there once, with its files as they were sent, however often it comes', async () => {
  // As Base64 these 30 MiB become 40, still below the 64 MiB that the route accepts. The brand
  // "qt" makes it a .mov.
  const film = file('\0\0\0\x14ftypqt  ', 30 * 1024 * 1024);
  const message = feedback({ images: [jpeg, heic].map(base64), video: base64(film) });
  const answers = await Promise.all([send(message), send(message)]);
  // The default would only be evaluated if there were no first answer, so nothing is sent here;
  // the third sending is the one below.
  const [{ body: receipt } = await send(message)] = answers;
  expect(answers).toMatchObject([{ status: 200, body: receipt }, { body: receipt }]);
  expect(await send(message)).toMatchObject({ body: { id: receipt.id, status: 'received' } });
  expect(kept()).toEqual([receipt.id]);
  expect(readdirSync(join(folder(), 'arriving'))).toEqual([]);

  const read = (name: string): Buffer => readFileSync(join(folder(), receipt.id, name));
  expect(JSON.parse(String(read('feedback.json')))).toMatchObject({
    account: { username: 'demo' },
    contact: '微信: laochen',
    content: '打印的标签是空白的',
    client: { platform: 'ANDROID', version: '1.33.0' },
    files: ['photo-1.jpg', 'photo-2.heic', 'video.mov'],
  });
  expect([read('photo-1.jpg').equals(jpeg), read('photo-2.heic').equals(heic), read('video.mov').equals(film)]).toEqual(
    [true, true, true],
  );
});

test('a request is found by who sent it, and is another one for everybody else', async () => {
  const message = feedback();
  expect(await lookUp(message.request_id)).toEqual({ found: false });
  const { body: receipt } = await send(message);
  expect(await lookUp(message.request_id)).toEqual({ found: true, ...receipt });
  const other = await shop.signedIn('LINMEI');
  expect(await lookUp(message.request_id, other)).toEqual({ found: false });
  // The id is a hash of account and request together, so the same request_id from another account
  // gets a folder of its own.
  expect((await send(message, other)).body.id).not.toBe(receipt.id);
  expect(await send(message, shop.stranger())).toMatchObject({ status: 401 });
});

// The disguised files fail on their first bytes. The HEIC photo does begin with ftyp, as a film
// can, but filmEnding turns away whatever photoEnding recognises.
test.each<[string, unknown]>([
  ['a page that is called a photo', feedback({ images: [base64(file('<html><script>'))] })],
  ['a photo that is called a film', feedback({ video: base64(heic) })],
  ['a program that is called a film', feedback({ video: base64(file('MZ\x90\0')) })],
  ['a film among the photos', feedback({ images: [base64(mp4)] })],
  ['six photos', feedback({ images: Array(6).fill(base64(jpeg)) })],
  ['no words', feedback({ content: ' ' })],
  ['a way out of the folder', feedback({ request_id: '../../accounts.db' })],
  ['a list', []],
])('%s is refused for good, and nothing of it stays', async (_, message) => {
  // Earlier tests have left reports, so the folder is compared with its former state and not with
  // an empty one.
  const before = kept();
  expect(await send(message)).toMatchObject({ status: 400 });
  expect([kept(), readdirSync(join(folder(), 'arriving'))]).toEqual([before, []]);
});

test('of what was cut off on its way nothing stays, and it can be sent again', async () => {
  const message = feedback({ images: [base64(jpeg)] });
  const text = JSON.stringify(message);
  // A plain request, because it has to break off halfway: it announces the full length but writes
  // only the first 100 characters, so the server keeps waiting for the rest.
  const half = httpRequest(shop.url + releasePaths.feedback, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'content-length': Buffer.byteLength(text),
      cookie: demo.cookie,
      [headers.csrf]: demo.cookies.get(csrfCookie) ?? '',
    },
  });
  half.write(text.slice(0, 100));
  // The connection may only be cut once the server has made its folder; otherwise the test could
  // pass without anything having arrived.
  await vi.waitFor(() => expect(readdirSync(join(folder(), 'arriving'))).toHaveLength(1));
  half.destroy();
  // Destroying a request that has no answer yet emits an error, which would end the process if
  // nobody listened for it.
  await once(half, 'error');
  // The server notices the break and cleans up in its own time, hence the polling.
  await vi.waitFor(() => expect(readdirSync(join(folder(), 'arriving'))).toEqual([]));
  expect(await lookUp(message.request_id)).toEqual({ found: false });
  expect(await send(message)).toMatchObject({ status: 200 });
});

test('more than anybody has to say in a day is refused, but not what has arrived already', async () => {
  // An account of its own, since the limit is counted for each sender and the other tests have
  // used up some of demo's.
  const other = await shop.signedIn('CARLOS');
  // The spy lets the real method run; it only records the counter and the arguments it was called
  // with.
  const count = vi.spyOn(Attempts.prototype, 'begin');
  onTestFinished(() => count.mockRestore());
  const first = feedback();
  expect((await send(first, other)).status).toBe(200);
  // Eighteen more, counted without the work of receiving them.
  const [counter] = count.mock.contexts;
  const [sender = '', time = 0] = count.mock.calls[0] ?? [];
  // One real report and these make 19, so the next is the twentieth and passes, and the one after
  // it gets 429.
  for (let more = 18; more > 0; more--) Attempts.prototype.begin.call(counter, sender, time);
  expect((await send(feedback(), other)).status).toBe(200);
  expect(await send(feedback(), other)).toMatchObject({ status: 429 });
  // Passes in spite of the full count, because a report whose folder exists is answered without
  // being counted.
  expect(await send(first, other)).toMatchObject({ status: 200 });
});
