/*
 * Adds one request to the readable panel as nested titled sections: its span, its phases, the
 * attempts to send it, the server's share, the waits before sending and the claim of the task by
 * the shop's computer. addRequest calls the helpers in that order and they append to the section
 * they are given, so the order of calls is the order on the page. Where a group of figures is
 * missing, its section is left out or a note says so. No state is kept from one request to the
 * next.
 */
import type { TimedAttempt, TimedRequest } from '../read-times-trace/records';
import { addTimingMetrics, addTimingNote, addTimingRow, addTimingSection } from './blocks';
import {
  gigabytes,
  isEmpty,
  parallelCount,
  remainderOf,
  restOf,
  formatTimingSeconds as seconds,
  slowPhase,
  timeOfDay,
  wholeSeconds,
} from './figures';
import {
  awaitsReply,
  browserDetailLabels,
  browserLabels,
  budgetWaitLabel,
  claimLabels,
  claimRemainder,
  type Labels,
  momentLabels,
  networkShare,
  proxyLabels,
  remainingWait,
  serverLabels,
  serverTimeLabel,
  stageLabels,
  versionLabels,
} from './labels';

/** One request in the readable view: what it took, step by step, and who says so. */

const readableTimingLabels: Readonly<Record<string, string>> = {
  基础商品资料: '商品资料',
  核心商品核对: '核对商品资料',
  分类与单位: '分类和单位',
  扩展资料与历史记录: '附加资料和历史记录',
  应用核对资料: '显示核对后的资料',
};
/**
 * Labels without an entry pass through unchanged. The kinds of parallel requests in addWaits go
 * through here too.
 */
const readable = (label: string): string => readableTimingLabels[label] ?? label;
/**
 * Marks the two times in addProxySection that are worked out from other readings instead of
 * measured.
 */
const about = (ms: number): string => `约 ${seconds(ms)}`;

/**
 * The node_identity_wait_ms given here wins over an entry of that name in serverLabels. queue_ms
 * is taken out because addServerBreakdown writes that row itself, according to its precision; left
 * in, it would appear twice.
 */
const readableServerLabels: Labels = [
  ...Object.entries({ ...serverLabels, node_identity_wait_ms: '电脑内部等待身份核验' }).filter(
    ([name]) => name !== 'queue_ms',
  ),
];

export function addRequest(parent: Element, request: TimedRequest, route: string, isSlowest: boolean): void {
  const { label, start, duration, failed } = request;
  // A null duration means there is no result yet, so neither a time nor an end can be given. With
  // a start of 200 and a duration of 1200 the title says 1.200 秒 and the row below runs from 0.200
  // 秒 to 1.400 秒.
  const title = `${readable(label)} · ${duration === null ? '还没有结果' : seconds(duration)}`;
  const section = addTimingSection(parent, title + (failed ? ' · 未成功' : '') + (isSlowest ? ' · 最耗时' : ''));
  const end = duration === null ? '还没有结束' : seconds(start + duration);
  addTimingRow(section, '从开始读取算起', `${seconds(start)} 至 ${end}`);
  addPhases(section, request);
  addAttemptSections(section, request.attempts ?? []);
  addServerBreakdown(section, request, route);
  addWaits(section, request);
  addClaimSection(section, request);
}

function addPhases(parent: Element, request: TimedRequest): void {
  const section = addTimingSection(parent, '分步耗时（已包含在本项内）');
  const slow = slowPhase(request);
  // A request can be prepared more than once, so the preparations are numbered in the order of the
  // phases: the second becomes 第 2 次准备请求.
  let preparations = 0;
  for (const phase of request.phases) {
    let label = phase.label;
    if (label === '准备请求与授权') {
      preparations += 1;
      label = `第 ${preparations} 次准备请求`;
    } else if (label === '检查读取授权') label = '检查是否有读取权限';
    else if (awaitsReply(label)) label = '等待回复';
    // The comparison is on the phase object, not on its label, which may have been rewritten above
    // and may occur twice.
    addTimingRow(section, phase === slow ? `${label} · 最慢的一步` : label, seconds(phase.duration));
  }
  if (request.phases.length === 0) addTimingNote(section, '没有分步记录。');
}

function statusText(status: number): string {
  // Status 0 stands for an attempt without a reply. Otherwise 204 gives 成功（状态 204） and 304 gives
  // 未成功（状态 304）.
  if (!status) return '连接未完成';
  return `${status >= 200 && status <= 299 ? '成功' : '未成功'}（状态 ${status}）`;
}

function addAttemptSections(parent: Element, attempts: readonly TimedAttempt[]): void {
  for (const [index, attempt] of attempts.entries()) {
    const { browser, browser_details: details } = attempt;
    const section = addTimingSection(parent, `第 ${index + 1} 次发送 · ${statusText(attempt.status)}`);
    addTimingRow(section, '发出至收到回复头', seconds(attempt.duration), true);
    addTimingMetrics(section, { wait: attempt.budget_wait_ms }, [['wait', budgetWaitLabel]]);
    if (attempt.trace_id) addTimingNote(section, `记录编号：${attempt.trace_id}`);
    if (attempt.server_version) addTimingRow(section, versionLabels.server, attempt.server_version);
    addTimingMetrics(section, { server: attempt.server_ms }, [['server', serverTimeLabel]]);
    if (browser) addTimingMetrics(section, browser, browserLabels);
    else {
      // A reason can be read just when the details are unavailable, so that is tested first.
      // Without one, the fallback tells the reader not to take the gap for 0 seconds.
      const reason = (!details.available && details.reason) || '未提供，不能按 0 秒计算';
      addTimingNote(section, `浏览器用时：${reason}`);
    }
    // Independent of the branch above: details can be there while the main browser times are
    // missing.
    if (details.available) addTimingMetrics(section, details.times, browserDetailLabels);
    if (!isEmpty(attempt.proxy)) addProxySection(section, attempt);
  }
}

function addProxySection(parent: Element, attempt: TimedAttempt): void {
  const { proxy, server_ms } = attempt;
  const section = addTimingSection(parent, '手机内部');
  addTimingNote(section, '这些时间已包含在本次发送内。');
  addTimingMetrics(section, proxy, Object.entries(proxyLabels));
  if (proxy.upstreams !== undefined) addTimingRow(section, '连接服务器', `${proxy.upstreams} 个`);
  if (proxy.upstream_extra_count !== undefined) addTimingRow(section, '重新连接', `${proxy.upstream_extra_count} 个`);
  // Worked out from the phone's wait for the server and the server's own time. A null leaves the
  // row out.
  const network = remainderOf(proxy.upstream_ms, server_ms);
  if (network !== null) addTimingRow(section, networkShare, about(network));
  // Three outcomes: null means the clocks of page and phone don't fit together and gets a note,
  // undefined adds nothing, and a number gets a row, even if it is 0.
  const rest = restOf(attempt);
  if (rest === null) addTimingNote(section, '网页和手机的计时对不上，没有估算其余等待。');
  else if (rest !== undefined) addTimingRow(section, remainingWait, about(rest));
}

function addServerBreakdown(parent: Element, request: TimedRequest, route: string): void {
  const { server, editor_stages, host_load, node_version, attempts = [], phases } = request;
  if (isEmpty(server) && isEmpty(editor_stages) && isEmpty(host_load) && !node_version) {
    // The note makes sense only for a request that went out, which an attempt or a phase of
    // waiting for the reply shows. On routes other than remote the section is left out without a
    // word.
    const wasSent = attempts.length > 0 || phases.some(({ label }) => awaitsReply(label));
    if (route === 'remote' && wasSent) addTimingNote(parent, '服务器没有提供分段用时。');
    return;
  }
  const section = addTimingSection(parent, '服务器和店内电脑');
  addTimingNote(section, '这些时间已包含在等待回复内，有些互相包含，不能相加。');
  addTimingMetrics(section, server, readableServerLabels);
  if (server?.queue_ms !== undefined) {
    // A precision other than 1, or none, makes the wait a rough one: 2600 ms then reads 约 3 秒
    // instead of 2.600 秒, and the note below explains why.
    const isExact = server.queue_ms_precision === 1;
    const shown = isExact ? seconds(server.queue_ms) : wholeSeconds(server.queue_ms);
    addTimingRow(section, serverLabels.queue_ms ?? '', shown);
    if (!isExact) addTimingNote(section, '领取等待只精确到秒。');
  }
  addTimingMetrics(section, editor_stages, stageLabels);
  if (node_version) addTimingRow(section, versionLabels.node, node_version);
  if (host_load) addHostLoad(section, host_load);
}

function addHostLoad(section: Element, load: NonNullable<TimedRequest['host_load']>): void {
  const { cpu_percent: cpu, available_mb: free, memory_percent: used } = load;
  // Tested against undefined, so an idle CPU still gets its row, as 0.0%.
  if (cpu !== undefined) addTimingRow(section, '电脑 CPU 平均占用', `${cpu.toFixed(1)}%`);
  if (free !== undefined) addTimingRow(section, '电脑可用内存', `${gigabytes(free)} GB`);
  if (used !== undefined) addTimingRow(section, '电脑内存已用', `${used}%`);
  addTimingNote(section, '电脑负载是读取前后的情况，不一定是变慢的原因。');
}

function addWaits(parent: Element, request: TimedRequest): void {
  const { fetch_start, start, parallel_api } = request;
  if (fetch_start === undefined && !parallel_api) return;
  const section = addTimingSection(parent, '发出请求之前');
  if (fetch_start !== undefined) {
    // A fetch_start of 180 with a start of 200 gives 0, not a negative time.
    addTimingRow(section, '从准备到发出', seconds(Math.max(0, fetch_start - start)));
  }
  // An empty list is truthy and goes on to the count and the closing note; a missing list ends the
  // section here.
  if (!parallel_api) return;
  addTimingRow(section, '当时还有其他请求', `${parallelCount(request)} 个`);
  for (const { kind, count, age_ms } of parallel_api) {
    addTimingRow(section, `${readable(kind)} · ${count}`, `最长已等待 ${seconds(age_ms)}`);
  }
  addTimingNote(section, '这里只统计网页请求，不能据此判断全部连接或服务器负载。');
}

function addClaimSection(parent: Element, { claim }: TimedRequest): void {
  if (!claim || (isEmpty(claim.durations) && isEmpty(claim.moments))) return;
  const { durations, moments } = claim;
  const section = addTimingSection(parent, '店内电脑领取任务');
  addTimingNote(section, '这段连接可能早于打开商品，与本次读取时间分开看。');
  addTimingMetrics(section, durations, claimLabels);
  // Both figures belong to the same poll, so what they leave over gets a row of its own, unless it
  // is null.
  const rest = remainderOf(durations.node_poll_ms, durations.server_handler_ms);
  if (rest !== null) addTimingRow(section, claimRemainder, seconds(rest));
  // The hint comes once, ahead of the moments it applies to: 15:00 in the rows is 12:00 in
  // Argentina.
  if (!isEmpty(moments)) addTimingNote(section, '以下时刻是世界时，比阿根廷时间快 3 小时。');
  // momentLabels sets the order of the rows, whatever order the moments arrived in.
  for (const [name, label] of momentLabels) {
    const moment = moments[name];
    if (moment) addTimingRow(section, label, timeOfDay(moment));
  }
}
