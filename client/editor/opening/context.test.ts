/*
 * Checks how EditorContext keeps, refuses and drops what it reads, against a fake server, clock
 * and scope. Each test gives contextOf a function that answers requests; most answers echo the
 * generation found in the path, since a reply with another one is refused. Tests change
 * place.scope and place.now to move to another scope or time, and count the calls of read to tell
 * a kept answer from a new request.
 */
import { expect, test, vi } from 'vitest';
import type { ApiOptions } from '../../core/requests/options';
import { EditorContext } from './context';

const barcode = '7790000000017';
const reply = (generation: string, changes: object = {}) => ({
  protocol: 1,
  generation,
  barcode,
  product: { barcode, gid: 7 },
  details: { version: 0 },
  resource: 'shop',
  status: { state: 'ready' },
  purchase_context: { state: 'denied', purchase: null },
  physical_binding_generation: 'b1',
  ...changes,
});
const refusal = (status: number, code = '') => Object.assign(new Error('refused'), { status, code });
const tokenOf = (path: string): string => new URLSearchParams(path.split('?')[1]).get('generation') ?? '';

function contextOf(answer: (path: string, options?: ApiOptions) => unknown) {
  const place = { scope: 'shop|1', now: 0 };
  const read = vi.fn(async (path: string, options?: ApiOptions) => answer(path, options));
  // The round trip through JSON hands over a fresh copy, as a real response would, so a test can't
  // pass by sharing objects with the context.
  const api = async <T>(path: string, options?: ApiOptions): Promise<T> =>
    JSON.parse(JSON.stringify(await read(path, options)));
  const context = new EditorContext(
    api,
    () => place.scope,
    () => place.now,
  );
  return { context, place, read };
}

test('a reply is kept for its own product and scope', async () => {
  const { context, place } = contextOf((path) => reply(tokenOf(path)));
  await context.load(barcode, { resourceId: 'shop' });
  expect(context.peek(barcode)?.product.gid).toBe(7);
  expect(context.peek('123')).toBeNull();
  // The reply came with a denied purchase part: the product itself is readable, while asking for
  // its purchase throws at once instead of returning null.
  expect(() => context.purchase(barcode)).toThrow(expect.objectContaining({ status: 403 }));
  place.scope = 'shop|2';
  expect(context.peek(barcode)).toBeNull();
});

test.each([
  ['another opening', { generation: 'g99' }, 409],
  ['another product', { product: { barcode: '1', gid: 7 } }, 409],
  ['another database', { resource: 'other' }, 409],
  ['details without a version', { details: {} }, 409],
  ['a database that is away', { status: { state: 'unavailable' } }, 503],
])('a reply of %s is refused', async (_, changes, status) => {
  const { context } = contextOf((path) => reply(tokenOf(path), changes));
  await expect(context.load(barcode, { resourceId: 'shop' })).rejects.toMatchObject({ status });
  expect(context.peek(barcode)).toBeNull();
});

test('a late reply never takes the place of a newer one', async () => {
  let finishFirst = (_: unknown): void => {};
  const answers: unknown[] = [new Promise((done) => (finishFirst = done))];
  // The first request takes the promise that is still open; the list is then empty, so the second
  // is answered at once under g2.
  const { context } = contextOf((path) => answers.shift() ?? reply(tokenOf(path)));
  const first = context.load(barcode);
  await context.load(barcode);
  finishFirst(reply('g1', { product: { barcode, gid: 1 } }));
  await expect(first).rejects.toThrow('当前商品或数据库已切换');
  expect(context.peek(barcode)?.product.gid).toBe(7);
});

test('who needs the product beside the editor neither overtakes its read nor fails when he is overtaken', async () => {
  const waiting: (() => void)[] = [];
  const { context, read } = contextOf((path) => new Promise((done) => waiting.push(() => done(reply(tokenOf(path))))));
  const answer = () => vi.waitFor(() => (waiting.shift() ?? expect.fail('Nothing was asked.'))());
  // Nothing is being read yet, so this starts its own read as g1. The load below overtakes it as
  // g2, and the later whenRead waits for that one.
  const beside = context.whenRead(barcode);
  await vi.waitFor(() => expect(read).toHaveBeenCalledOnce());
  const first = context.load(barcode);
  const later = context.whenRead(barcode);
  // The first answer ends g1, which is stale by now, so its caller goes back to waiting. The
  // second ends g2, whose reply then serves all three callers: two requests in total.
  await answer();
  await answer();
  const known = await first;
  expect([await beside, await later]).toEqual([known, known]);
  expect(read).toHaveBeenCalledTimes(2);

  // The editor's own read has failed: that says nothing of the next one.
  const aborted = new AbortController();
  const failed = context.load(barcode, { signal: aborted.signal });
  const after = context.whenRead(barcode);
  aborted.abort();
  // The request is answered although its signal was aborted; the context itself has to turn the
  // reply away.
  await answer();
  await expect(failed).rejects.toThrow('当前商品或数据库已切换');
  await answer();
  expect(await after).toMatchObject({ barcode });
});

test('an old database host allows the separate reads until the next opening', async () => {
  const { context } = contextOf((path) => {
    if (tokenOf(path) === 'g1') throw refusal(426, 'EDITOR_CONTEXT_UNSUPPORTED');
    return reply(tokenOf(path));
  });
  // The first load bears the token g1 and is refused as unsupported, which gives null instead of
  // an error. The permission holds for this barcode and generation 1 only; the next load becomes
  // g2 and ends it.
  expect(await context.load(barcode)).toBeNull();
  expect([context.legacyAllowed(barcode), context.legacyAllowed('123'), context.legacyEpoch(barcode)]).toEqual([
    true,
    false,
    1,
  ]);
  await context.load(barcode);
  expect(context.legacyAllowed(barcode)).toBe(false);
});

test('supplier choices are read once a minute, and nothing read under a revoked right is served again', async () => {
  const page = { protocol: 1, resource: 'shop', items: [], has_more: false, physical_binding_generation: 'b1' };
  let isDenied = false;
  const { context, place, read } = contextOf(() => {
    if (isDenied) throw refusal(403);
    return page;
  });
  for (let number = 0; number < 20; number += 1) await context.choices(barcode, { q: String(number) });
  // Served from what is kept, which also makes page 0 the one used last and leaves page 1 as the
  // oldest.
  await context.choices(barcode, { q: '0' });
  expect(read).toHaveBeenCalledTimes(20);
  // The twenty-first page drops the one that was used longest ago.
  await context.choices(barcode, { q: '20' });
  await context.choices(barcode, { q: '0' });
  await context.choices(barcode, { q: '1' });
  // Page 20 was request 21 and pushed out page 1, page 0 was still kept, and page 1 had to be read
  // again as request 22.
  expect(read).toHaveBeenCalledTimes(22);
  place.now = 60_000;
  isDenied = true;
  await expect(context.choices(barcode, { q: '0' })).rejects.toMatchObject({ status: 403 });
  // With the clock set back, page 1 would be fresh enough to serve. It is asked for again because
  // the refusal before emptied all kept pages.
  place.now = 0;
  await expect(context.choices(barcode, { q: '1' })).rejects.toMatchObject({ status: 403 });
});
