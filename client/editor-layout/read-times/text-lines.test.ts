/*
 * Checks the wording and order of the plain panel's lines without drawing a page. Small builders
 * supply a usual request, attempt and snapshot, and the tests override just the fields they are
 * about. Whole lines are compared, so a change in wording or rounding shows up here.
 */
import { expect, test } from 'vitest';
import type { ReadTimingSnapshot, TimedAttempt, TimedRequest } from '../read-times-trace/records';
import { timingLines } from './text-lines';

const request = (details: Partial<TimedRequest> = {}): TimedRequest => ({
  label: '商品销量',
  start: 0,
  duration: 1200,
  failed: false,
  phases: [{ label: '等待响应', duration: 1000 }],
  attempts: [],
  ...details,
});
const attempt = (details: Partial<TimedAttempt> = {}): TimedAttempt => ({
  status: 200,
  duration: 30,
  proxy: {},
  browser_details: { available: false, reason: '' },
  ...details,
});

/**
 * The details are spread last and so win over the defaults. The total of 1234.6 ms is there for
 * the rounding: it has to read 1.235 秒.
 */
function textsOf(details: Partial<ReadTimingSnapshot>): string[] {
  const page = { long_tasks: [], long_task_supported: true, max_timer_delay_ms: 0, hidden_observed: false };
  const usual = { route: 'remote', source: 'database', core_ready: null, save_ready: null, preview: null };
  return timingLines({ ...usual, page, total: 1234.6, complete: false, requests: [], ...details }, '').map(
    ({ text }) => text,
  );
}

test('without requests the milestones, the way and the versions remain', () => {
  expect(textsOf({ preview: 1000 })).toEqual(
    expect.arrayContaining(['编辑页已显示：1.000 秒', '显示后继续读取：进行中']),
  );
  expect(textsOf({})).toEqual(
    expect.arrayContaining(['本次商品读取：1.235 秒', '互联网', '诊断版本：1.28.19 · 应用版本：未取得']),
  );
});

test('what is slowest is marked, when there is something to compare it with', () => {
  // A lone request isn't marked as slowest, yet its phase of 1000 ms is. The 999 ms phase further
  // down goes unmarked.
  const one = textsOf({ requests: [request()] });
  expect(one).toEqual(
    expect.arrayContaining(['商品销量：1.200 秒', '等待响应：1.000 秒 · 最慢阶段', '服务器没有提供分段用时']),
  );
  const two = textsOf({
    route: 'lan',
    requests: [request({ phases: [{ label: '等待响应', duration: 999 }] }), request({ label: '基础商品资料' })],
  });
  expect(two).toEqual(expect.arrayContaining(['商品销量：1.200 秒 · 最耗时请求', '等待响应：0.999 秒']));
  // Both requests took 1200 ms. The mark goes to the first in the given list, while the basic
  // product still moves to the top.
  expect(two.indexOf('商品资料：1.200 秒')).toBeLessThan(two.indexOf('商品销量：1.200 秒 · 最耗时请求'));
  expect(two).not.toContain('服务器没有提供分段用时');
});

test.each([
  [undefined, '任务等待电脑领取：约 3 秒 · 占用最多'],
  [1, '任务等待电脑领取：2.600 秒 · 占用最多'],
])('a wait known with precision %s is shown as such', (queue_ms_precision, text) => {
  // Spreading undefined adds nothing, so in the first case the precision is really absent.
  const server = { queue_ms: 2600, ...(queue_ms_precision && { queue_ms_precision }) };
  expect(textsOf({ requests: [request({ server })] })).toContain(text);
});

test.each([
  [12, '其余等待：0.000 秒'],
  [13, '网页与手机计时范围不一致，未估算其余等待。'],
])('the phone’s %d ms of work leave a rest, or don’t fit', (work_ms, text) => {
  // The attempt took 30 ms. 20 + 12 is 2 ms over and still counts as no rest, while 20 + 13 no
  // longer fits.
  const attempts = [attempt({ proxy: { queue_ms: 20, work_ms } })];
  expect(textsOf({ requests: [request({ attempts })] })).toContain(text);
});
