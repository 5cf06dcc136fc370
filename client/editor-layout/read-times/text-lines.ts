/*
 * Turns a snapshot into an ordered list of lines without touching the page. timingLines puts
 * milestones, route, versions, page figures and comparisons first, then the lines that
 * requestLines gives for the requests. The flags on a line leave its place and look to the code
 * that draws it.
 */
import { type ReadTimingSnapshot, usualSource } from '../read-times-trace/records';
import { basicProduct, extendedDetails } from '../read-times-trace/request-names';
import { salesDelay, formatTimingSeconds as seconds, slowestRequest } from './figures';
import { routeName } from './labels';
import { requestLines } from './text-request';

/** One line of the plain panel. Details are folded away. */
export interface TimingLine {
  text: string;
  /**
   * Such lines are gathered in one fold below the others, so a detail doesn't stay beside the line
   * it follows in the list.
   */
  isDetail?: boolean;
  isStrong?: boolean;
  /** 0 to 5 */
  indent?: number;
}

/**
 * The sort is stable, so requests of equal rank keep the order they had in the snapshot.
 */
const order = (label: string): number => (label === basicProduct ? 0 : label === extendedDetails ? 2 : 1);

function milestoneLines({ core_ready, save_ready, preview, total, complete }: ReadTimingSnapshot): TimingLine[] {
  const lines: string[] = [];
  // Compared with null, so a milestone at 0 ms still counts as reached.
  if (core_ready !== null) lines.push(`核心资料已核对：${seconds(core_ready)}`);
  if (save_ready !== null) lines.push(`已具备安全提交条件：${seconds(save_ready)}`);
  if (preview === null) lines.push(`本次商品读取：${seconds(total)}`);
  else {
    // With a preview at 1000 and a total of 3500 this gives 2.500 秒, once reading is complete.
    const rest = complete ? seconds(Math.max(0, total - preview)) : '进行中';
    lines.push(`编辑页已显示：${seconds(preview)}`, `显示后继续读取：${rest}`);
  }
  return lines.map((text) => ({ text, isStrong: true }));
}

function pageLines({ page }: ReadTimingSnapshot): TimingLine[] {
  const hidden = page.hidden_observed ? ' · 期间页面到过后台' : '';
  const delay = { text: `网页定时最大延迟：${seconds(page.max_timer_delay_ms)}${hidden}` };
  if (!page.long_task_supported) return [delay, { text: '网页主线程：这个浏览器不能记录较长任务' }];
  // The count covers the whole list, but no more than five tasks are written out: of 8, the first
  // 5.
  return [
    delay,
    { text: `网页主线程：记录到 ${page.long_tasks.length} 个较长任务（最多保留20个）` },
    ...page.long_tasks.slice(0, 5).map(({ start, duration }) => ({
      text: `较长任务：开始于 ${seconds(start)}，用时 ${seconds(duration)}`,
      isDetail: true,
    })),
  ];
}

function comparisonLines({ requests }: ReadTimingSnapshot): TimingLine[] {
  const lines: TimingLine[] = [];
  const delay = salesDelay(requests);
  if (delay !== null) {
    const text = `销量相对商品核对发起网络请求：${delay < 0 ? '早' : '晚'} ${seconds(Math.abs(delay))}`;
    lines.push({ text, isDetail: true });
  }
  // A request without a duration has no end to compare, so it is left out.
  const spans = requests.flatMap(({ start, duration }) =>
    duration === null ? [] : [{ start, end: start + duration }],
  );
  // Looks at each pair once. 0–1000 and 900–1500 overlap; 0–1000 and 1000–1500 merely touch and
  // don't count.
  const overlaps = spans.some((one, index) =>
    spans.slice(index + 1).some((other) => one.start < other.end && other.start < one.end),
  );
  if (overlaps) lines.push({ text: '部分请求同时进行，各项用时不能直接相加。' });
  return lines;
}

/** `appVersion` is empty when it isn't known. */
export function timingLines(snapshot: ReadTimingSnapshot, appVersion: string): TimingLine[] {
  const { route, source, requests } = snapshot;
  const sorted = [...requests].sort((one, other) => order(one.label) - order(other.label));
  const slowest = slowestRequest(requests);
  // The readable view reads the versions back out of the version line by a pattern, so its labels,
  // colons and dot can't be changed here alone.
  const lines = [
    ...milestoneLines(snapshot),
    { text: routeName(route) + (source === usualSource ? '' : ` · ${source}`) },
    { text: `诊断版本：1.28.19 · 应用版本：${appVersion || '未取得'}` },
    { text: '时间从开始读取这件商品算起。' },
    ...pageLines(snapshot),
    ...comparisonLines(snapshot),
    { text: '各项请求：' },
    ...sorted.flatMap((request) => requestLines(request, route, request === slowest)),
  ];
  if (requests.length === 0) lines.push({ text: '没有记录到网络请求' });
  // Keeps the fold from opening on nothing.
  if (!lines.some((line) => 'isDetail' in line && line.isDetail)) lines.push({ text: '没有更多细节', isDetail: true });
  return lines;
}
