/*
 * Writes one request as lines for the plain panel. requestLines lists title, start and waits, then
 * the phases, and puts the server's figures and the attempts under the phase of waiting for the
 * response. Indents from 1 to 5 show which time lies within which, while finer figures are flagged
 * as details and end up in the fold. The helpers return new arrays and share no state, so the
 * order in which they are spread is the order of the lines.
 */
import type { TimedAttempt, TimedRequest } from '../read-times-trace/records';
import { basicProduct, metadata } from '../read-times-trace/request-names';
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
  browserDetailLabels,
  browserLabels,
  budgetWaitLabel,
  claimLabels,
  claimRemainder,
  momentLabels,
  networkShare,
  proxyLabels,
  remainingWait,
  serverLabels,
  serverTimeLabel,
  stageLabels,
  versionLabels,
} from './labels';
import type { TimingLine } from './text-lines';

const shortNames: Readonly<Record<string, string>> = { [basicProduct]: '商品资料', [metadata]: '分类单位' };
/**
 * Just two labels are shortened here; others are shown as recorded.
 */
const nameOf = ({ label }: TimedRequest): string => shortNames[label] ?? label;

/**
 * Takes the indent first, so that at(3) can be handed to figureLines as the function that makes
 * its lines.
 */
const at =
  (indent: number) =>
  (text: string): TimingLine => ({ text, indent });
/**
 * Also handed to figureLines as it is; called with the text alone, it gives an indent of 0.
 */
const detail = (text: string, indent = 0): TimingLine => ({ text, indent, isDetail: true });

/** A line for each figure that was told. */
function figureLines(
  figures: Partial<Record<string, number>> | undefined,
  labels: Iterable<readonly [string, string]>,
  line: (text: string) => TimingLine,
): TimingLine[] {
  // The labels set the order and the choice of lines. A figure of 0 gets its line, and a missing
  // one gets none.
  return [...labels].flatMap(([name, label]) => {
    const value = figures?.[name];
    return value === undefined ? [] : [line(`${label}：${seconds(value)}`)];
  });
}

/**
 * Picks labels in the order of the names given, which becomes the order of the lines. A name
 * without a label stands for itself.
 */
const labelsOf = (labels: Readonly<Record<string, string>>, ...names: string[]) =>
  names.map((name) => [name, labels[name] ?? name] as const);

export function requestLines(request: TimedRequest, route: string, isSlowest: boolean): TimingLine[] {
  const name = nameOf(request);
  const { duration, failed, start, phases, server, attempts = [] } = request;
  const title = `${name}：${duration === null ? '进行中' : seconds(duration)}`;
  const slow = slowPhase(request);
  const lines: TimingLine[] = [
    { text: title + (failed ? ' · 未成功' : '') + (isSlowest ? ' · 最耗时请求' : ''), isStrong: true },
    { text: `开始于：${seconds(start)}` },
    ...waitLines(request, name),
  ];
  for (const phase of phases) {
    lines.push(at(1)(`${phase.label}：${seconds(phase.duration)}${phase === slow ? ' · 最慢阶段' : ''}`));
    // The lines below explain where the waiting went, so the other phases skip them. Matching the
    // start of the label lets a longer one through as well.
    if (!phase.label.startsWith('等待响应')) continue;
    lines.push(...serverLines(request, route));
    lines.push(...attempts.flatMap((attempt, index) => attemptLines(attempt, index + 1)));
  }
  const hasWait = phases.some(({ label }) => label.startsWith('等待响应'));
  // Server figures without such a phase would be lost, so they get a heading of their own.
  if (!hasWait && !isEmpty(server)) lines.push(at(1)('服务器用时'), ...serverLines(request, route));
  return [...lines, ...claimLines(request, name)];
}

function waitLines(request: TimedRequest, name: string): TimingLine[] {
  const { fetch_start, start, parallel_api } = request;
  const lines: TimingLine[] = [];
  if (fetch_start !== undefined) {
    // A fetch_start before the start is shown as 0, not as a negative time.
    lines.push(detail(`${name}从准备到发出请求：${seconds(Math.max(0, fetch_start - start))}`));
  }
  // A missing list ends here, while an empty one still gets the count and the closing remark.
  if (!parallel_api) return lines;
  return [
    ...lines,
    detail(`${name}发出时还有其他请求：${parallelCount(request)} 个`),
    ...parallel_api.map(({ kind, count, age_ms }) => detail(`${kind}：${count} 个，最长已等待 ${seconds(age_ms)}`, 1)),
    detail('仅统计网页API调用；不代表全部浏览器连接或服务器执行时间。'),
  ];
}

function attemptLines(attempt: TimedAttempt, number: number): TimingLine[] {
  const { status, duration, proxy, browser, browser_details: details } = attempt;
  // The wait comes before the line of its attempt and at the same indent, as a step of its own;
  // what follows the attempt is mostly set deeper.
  const lines: TimingLine[] = [
    ...figureLines({ wait: attempt.budget_wait_ms }, [['wait', budgetWaitLabel]], at(2)),
    at(2)(`第 ${number} 次发送：${seconds(duration)} · ${status ? `状态 ${status}` : '没有收到回复'}`),
  ];
  if (attempt.trace_id) lines.push(at(2)(`记录编号：${attempt.trace_id}`));
  if (attempt.server_version) lines.push(at(3)(`${versionLabels.server}：${attempt.server_version}`));
  lines.push(...figureLines({ server: attempt.server_ms }, [['server', serverTimeLabel]], at(3)));
  if (browser) lines.push(...figureLines(browser, browserLabels, at(3)));
  else lines.push(at(3)(`没有浏览器用时：${(!details.available && details.reason) || '未提供'}`));
  if (details.available) lines.push(...figureLines(details.times, browserDetailLabels, detail));
  return [...lines, ...proxyLines(attempt, proxy)];
}

function proxyLines(attempt: TimedAttempt, proxy: TimedAttempt['proxy']): TimingLine[] {
  // The indents follow the nesting: queue and work at 3, the wait for the server at 4, and
  // connecting, headers and body at 5.
  const lines = [
    ...figureLines(proxy, labelsOf(proxyLabels, 'queue_ms', 'work_ms'), at(3)),
    ...figureLines(proxy, labelsOf(proxyLabels, 'upstream_ms'), at(4)),
    ...figureLines(proxy, labelsOf(proxyLabels, 'connect_ms', 'headers_ms', 'body_ms'), at(5)),
  ];
  if (proxy.upstreams !== undefined) {
    lines.push(detail(`手机连接服务器 ${proxy.upstreams} 次，其中重新连接 ${proxy.upstream_extra_count ?? '未提供'}`));
  }
  // Set at 4, level with upstream_ms, from which it is worked out together with the server's time.
  // A null gives no line.
  const network = remainderOf(proxy.upstream_ms, attempt.server_ms);
  if (network !== null) lines.push(at(4)(`${networkShare}：${seconds(network)}`));
  // An attempt of 30 ms with 20 in the queue and 12 of work leaves 0.000 秒. With 13 of work the
  // result is null and the line says that the clocks don't fit; undefined gives no line.
  const rest = restOf(attempt);
  if (rest === null) lines.push(at(3)('网页与手机计时范围不一致，未估算其余等待。'));
  else if (rest !== undefined) lines.push(at(3)(`${remainingWait}：${seconds(rest)}`));
  return lines;
}

function serverLines({ server = {}, editor_stages, node_version, host_load }: TimedRequest, route: string) {
  // Without server figures the function ends here, so stages, version and load aren't listed
  // either.
  if (isEmpty(server)) return route === 'remote' ? [at(2)('服务器没有提供分段用时')] : [];
  const lines = figureLines(server, labelsOf(serverLabels, 'server_pre_dispatch_ms', 'central_roundtrip_ms'), at(2));
  const parts = labelsOf(serverLabels, 'queue_ms', 'node_batch_wait_ms', 'node_operation_ms');
  // Missing parts count as 0, so the maximum is a number even if none of the three was told.
  const largest = Math.max(...parts.map(([name]) => server[name] ?? 0));
  // Below 1000 ms no part is marked. With a queue of 2600 and an operation of 400 the queue gets
  // the mark; if two are equal, the earlier in parts does.
  const marked = largest >= 1000 ? parts.find(([name]) => server[name] === largest) : undefined;
  for (const part of parts) {
    const [name, label] = part;
    const value = server[name];
    if (value === undefined) continue;
    // Unless its precision is 1, the queue time is shown in whole seconds: 2600 ms reads 约 3 秒.
    const isRough = name === 'queue_ms' && server.queue_ms_precision !== 1;
    const text = `${label}：${isRough ? wholeSeconds(value) : seconds(value)}${part === marked ? ' · 占用最多' : ''}`;
    // These parts belong to the central round trip and are set under its line; when that is
    // missing they move out one step.
    lines.push(at(server.central_roundtrip_ms === undefined ? 2 : 3)(text));
  }
  // The first label is written out here in place of one from serverLabels; the other two are
  // looked up.
  const inside = [
    ['node_identity_wait_ms', '电脑等待身份锁'] as const,
    ...labelsOf(serverLabels, 'node_authorization_ms', 'node_handler_ms'),
  ];
  lines.push(...figureLines(server, inside, at(4)));
  // One stage gets a wording of its own for this panel; the others keep theirs, and the order
  // doesn't change.
  const stages = stageLabels.map(([name, label]) =>
    name === 'connection_open_ms' ? ([name, '打开商品库连接'] as const) : ([name, label] as const),
  );
  lines.push(...figureLines(editor_stages, stages, detail));
  if (node_version) lines.push(at(2)(`${versionLabels.node}：${node_version}`));
  return [...lines, ...loadLines(host_load)];
}

function loadLines({ cpu_percent, available_mb, memory_percent }: TimedRequest['host_load'] = {}): TimingLine[] {
  const lines: TimingLine[] = [];
  if (cpu_percent !== undefined) lines.push(at(2)(`电脑 CPU 平均占用：${cpu_percent.toFixed(1)}%`));
  if (available_mb === undefined) return lines;
  // The used share is added to the line for free memory, so without available_mb it isn't shown.
  const used = memory_percent === undefined ? '' : ` · 已用 ${memory_percent}%`;
  return [...lines, at(2)(`电脑可用内存：${gigabytes(available_mb)} GB${used}`)];
}

function claimLines({ claim }: TimedRequest, name: string): TimingLine[] {
  if (!claim || (isEmpty(claim.durations) && isEmpty(claim.moments))) return [];
  const { durations, moments } = claim;
  // Worked out from the computer's poll and the server's part in handling it. A null leaves the
  // line out below.
  const rest = remainderOf(durations.node_poll_ms, durations.server_handler_ms);
  // Moments without a value are dropped first, so the heading for them appears only if at least
  // one is left.
  const told = momentLabels.flatMap(([key, label]) => {
    const moment = moments[key];
    return moment ? [detail(`${label}：${timeOfDay(moment)}`, 1)] : [];
  });
  // The title is strong as well as a detail, so it stands out within the fold, where this whole
  // block goes.
  return [
    { ...detail(`${name} · 电脑领取任务`), isStrong: true },
    detail('这段连接可能早于打开商品，与本次读取时间分开看。'),
    ...figureLines(durations, claimLabels, detail),
    ...(rest === null ? [] : [detail(`${claimRemainder}：${seconds(rest)}`)]),
    ...(told.length ? [detail('各个时刻（世界时）：'), ...told] : []),
  ];
}
