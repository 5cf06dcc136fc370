/*
 * Drives whole readings in a page environment, first on a trace with a clock set by hand and then
 * through the tracker with the real one. The tests move the clock between calls and compare the
 * snapshots, so the expected durations are differences between those moves. They also pin down
 * what is refused: foreign requests, malformed figures and calls that come after the end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ReadTimingAttempt } from '../services';
import { createReadTrace, type ReadTrace } from './trace';
import { createTracker } from './tracker';

const product = '/api/pos-products/77';
let now = 0;
let trace: ReadTrace;
/**
 * The plain address carries no mark, so a sending made with these defaults gets no trace_id of its
 * own.
 */
const attempt = (details: Partial<ReadTimingAttempt> = {}): ReadTimingAttempt => ({
  url: product,
  status: 200,
  duration: 30,
  startedAt: now,
  fulfilledAt: now + 30,
  ...details,
});

beforeEach(() => {
  // Starts away from 0 to show that recorded times count from the beginning of the reading, not
  // from the clock's own zero.
  now = 1000;
  trace = createReadTrace('77', 'lan', () => now);
});
// Some tests never finish their reading, so the page monitor is stopped here for all of them.
afterEach(() => trace.stop());

test('a reading is complete once it is finished and its last request has ended', () => {
  const [core, sales] = [trace.request(`${product}/editor-context?generation=1`), trace.request(`${product}/sales`)];
  now += 40;
  trace.markPreview();
  core?.phase('等待响应');
  now += 10;
  // The second call, at 50, changes nothing: the preview stays at 40.
  trace.markPreview();
  core?.end(true);
  // Ignored as well, so the failure told by the first end stands.
  core?.end();
  trace.finish('phone');
  // Finished, but the sales request is still running, so the total is simply the time until now.
  expect(trace.snapshot()).toMatchObject({ complete: false, total: 50, preview: 40, source: 'phone' });
  now += 25;
  sales?.end();
  // The last request ended at 75 and fixed the total; these further 100 ms no longer count.
  now += 100;
  expect(trace.snapshot()).toMatchObject({ complete: true, total: 75, route: 'lan' });
  expect(trace.snapshot().requests).toMatchObject([
    {
      label: '核心商品核对',
      duration: 50,
      failed: true,
      phases: [
        { label: '准备请求与授权', duration: 40 },
        { label: '等待响应', duration: 10 },
      ],
    },
    { label: '商品销量', duration: 75, failed: false },
  ]);
  // A complete reading takes no more requests, not even for its own product.
  expect(trace.request(product)).toBeNull();
});

test('only reads of this product and of what it needs are timed', () => {
  const timed = [
    trace.request(product),
    trace.request('/api/pos-product-metadata'),
    trace.request(product, { method: 'post' }),
    trace.request('/api/pos-products/770'),
    trace.request(`${product}/photo`),
    trace.request('/api/pos-products/constructor'),
  ];
  // Refused in turn: a write, a product whose barcode merely begins with 77, an unknown part of
  // the product, and a path named like an inherited property.
  expect(timed.map((request) => request !== null)).toEqual([true, true, false, false, false, false]);
});

test('a sending keeps what the server and the phone said of it, and nothing that makes no sense', () => {
  const request = trace.request(product);
  const url = request?.browserUrl(product) ?? '';
  expect(url).toMatch(/^http.+\/api\/pos-products\/77\?_varno_read_trace=[\w-]{8,80}$/);
  request?.attempt(attempt({ url, traceId: 'short', serverTiming: 'total_ms=12.5', proxy: 'queue_ms=5; work_ms=20' }));
  request?.attempt(attempt({ status: 7, serverTiming: 'total_ms=12ms', serverVersion: '1.28', budgetWait: -1 }));
  // One millisecond above the limit, so only two sendings are recorded.
  request?.attempt(attempt({ duration: 300_001 }));
  request?.server({
    node_version: '1.2.3',
    queue_ms: 2600,
    query_ms: 4,
    claim: { node_sent_at: 'soon', node_poll_ms: 3 },
  });
  const [record] = trace.snapshot().requests;
  expect(record?.attempts).toMatchObject([
    {
      status: 200,
      server_ms: 12.5,
      proxy: { queue_ms: 5 },
      trace_id: new URL(url).searchParams.get('_varno_read_trace'),
    },
    { status: 0, proxy: {} },
  ]);
  expect(record?.attempts?.[0]?.proxy).toEqual({ queue_ms: 5 });
  // The version has two parts instead of three, the server time has a unit, and the wait is
  // negative; each leaves its key out altogether.
  expect(Object.keys(record?.attempts?.[1] ?? {})).toEqual(['status', 'duration', 'proxy', 'browser_details']);
  expect(record).toMatchObject({
    node_version: '1.2.3',
    server: { queue_ms: 2600 },
    claim: { durations: { node_poll_ms: 3 }, moments: {} },
  });
});

test('a measured step passes its failure on', async () => {
  const failure = new Error('x');
  // The very same error object must come through, not a wrapped one.
  await expect(trace.measure('应用核对资料', () => Promise.reject(failure))).rejects.toBe(failure);
  expect(trace.snapshot().requests).toMatchObject([{ label: '应用核对资料', failed: true }]);
});

test('the tracker counts every request of the page, and never mixes two products', () => {
  const forgotten = vi.fn();
  const tracker = createTracker(forgotten);
  const before = tracker.request('/api/pos-suppliers');
  const save = tracker.request(product, { method: 'PATCH' });
  tracker.begin('77', 'lan');
  const read = tracker.request(product);
  // Asking for the address is what notes the parallel requests. The two begun before the reading
  // count; the request itself doesn't.
  read.browserUrl?.(product);
  expect(tracker.capture()?.snapshot().requests[0]?.parallel_api).toMatchObject([
    { kind: '供应商读取', count: 1 },
    { kind: '保存或提交', count: 1 },
  ]);
  tracker.begin('78', 'lan');
  // These end after product 78 has opened, yet its reading stays empty, since each timing writes
  // only to the trace it came from.
  for (const request of [before, save, read]) request.end();
  expect(tracker.capture()?.snapshot().requests).toEqual([]);
  tracker.reset();
  // Three calls: one for each begin, which resets first, and one for the reset itself.
  expect([tracker.capture(), forgotten.mock.calls.length]).toEqual([null, 3]);
});
