/*
 * Checks three small helpers with hand-set clocks and a made-up browser record, so that every
 * expected figure can be worked out from the numbers in the test.
 */
import { expect, test } from 'vitest';
import { createActivityTracker } from './api-activity';
import { browserDetails, browserTiming } from './browser-timing';
import { createTripleTap } from './triple-tap';

test('requests that never end are forgotten, and so are the oldest of very many', () => {
  let now = 0;
  const activity = createActivityTracker(() => now, 2);
  const first = activity.begin('/api/pos-products/1/sales');
  now = 10;
  activity.begin('/api/account');
  expect(activity.snapshot(first.id)).toEqual([{ kind: '其他请求', count: 1, age_ms: 0 }]);
  // The limit is 2, so this third request pushes out the oldest, the sales request begun at 0.
  activity.begin('/api/backup/changes');
  expect(activity.snapshot().map(({ kind }) => kind)).toEqual(['其他请求', '手机备份']);
  // Both remaining requests began at 10 and are now 300,001 ms old, just past five minutes.
  now = 300_011;
  activity.begin('/api/account', { method: 'POST' });
  expect(activity.snapshot()).toEqual([{ kind: '保存或提交', count: 1, age_ms: 0 }]);
});

test('only a record of this very sending tells the browser’s times', () => {
  const entry = {
    startTime: 101,
    fetchStart: 101,
    domainLookupStart: 0,
    domainLookupEnd: 0,
    connectStart: 102,
    secureConnectionStart: 104,
    connectEnd: 109,
    requestStart: 110,
    responseStart: 130,
    responseEnd: 140,
  };
  // Sent at 100, request out at 110, first reply at 130, callback at 135: hence 10, 20 and 5.
  expect(browserTiming(entry, 100, 135)).toEqual({ before_send_ms: 10, headers_ms: 20, callback_ms: 5 });
  expect(browserDetails(entry, 100, 145)).toEqual({
    available: true,
    times: { tcp_ms: 2, tls_ms: 5, body_ms: 10, after_body_ms: 5, socket_wait_ms: 1 },
  });
  // A record beginning at 101 is too far from a sending at 50 to be its own.
  expect(browserTiming(entry, 50, 135)).toEqual({});
  expect(browserTiming({ ...entry, requestStart: 0 }, 100, 135)).toEqual({});
});

test('three taps count when they come within two seconds', () => {
  let now = 0;
  const isThird = createTripleTap(() => now);
  const tapAt = (time: number): boolean => {
    now = time;
    return isThird();
  };
  // At 2501 the taps at 0 and 500 are both older than 2000 ms, so counting restarts there and 2700
  // is the third. That yes empties the list, so 2900 is only the second again.
  expect([0, 500, 2501, 2600, 2700, 2800, 2900].map(tapAt)).toEqual([false, false, false, false, true, false, false]);
});
