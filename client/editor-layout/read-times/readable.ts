/*
 * Empties the panel it is given and fills it from a snapshot: milestones, requests, the state of
 * the page, versions and finally the keys. Whatever is still needed of the old content has to be
 * taken out beforehand: render picks up the old refresh button, and the versions come in as an
 * argument. Copying reads the finished rows back from the panel, so the copied text follows what
 * is on display.
 */
import { type ReadTimingSnapshot, usualSource } from '../read-times-trace/records';
import { addTimingNote, addTimingRow, addTimingSection } from './blocks';
import { isTimingValue, salesDelay, formatTimingSeconds as seconds, slowestRequest } from './figures';
import { routeName } from './labels';
import { addRequest } from './readable-request';
import { copyText, refreshCaption } from './text-panel';

/** The reading times as titled sections. It takes over whatever panel it is given. */

export interface TimingVersions {
  diagnosticVersion?: string;
  appVersion?: string;
}

function addMilestones(panel: Element, { preview, core_ready, save_ready, total, complete }: ReadTimingSnapshot): void {
  const milestones: [string, number | null][] = [
    ['编辑页显示', preview],
    ['核心资料核对完', core_ready],
    ['可以安全保存', save_ready],
    ['全部读取完', complete ? total : null],
  ];
  // Milestones not reached yet drop out. The others are sorted by time, so they can appear in
  // another order than in the list above.
  const reached = milestones.filter((entry): entry is [string, number] => isTimingValue(entry[1]));
  for (const [label, time] of reached.sort(([, one], [, other]) => one - other)) {
    addTimingRow(panel, label, seconds(time), true);
  }
  if (!complete) addTimingNote(panel, '还在读取，点“刷新”看最新结果。');
  else if (preview !== null) {
    // A preview at 1000 and a total of 3500 give 2.500 秒. The clamp keeps a preview later than the
    // total from giving a negative time.
    addTimingNote(panel, `编辑页显示后，又读取了 ${seconds(Math.max(0, total - preview))}。`);
  }
  // With no milestone to show, the total is the one time left to give.
  if (reached.length === 0) addTimingRow(panel, '已经用时', seconds(total));
}

function addRequests(panel: Element, { requests, route }: ReadTimingSnapshot): void {
  const section = addTimingSection(panel, '各项请求');
  addTimingNote(section, '请求会同时进行，各项用时不能相加。');
  // Sorting a copy leaves the snapshot as it was. The copy holds the same objects, which the
  // comparison with slowest relies on.
  const sorted = [...requests].sort((one, other) => one.start - other.start);
  const slowest = slowestRequest(sorted);
  for (const request of sorted) addRequest(section, request, route, request === slowest);
  if (requests.length === 0) addTimingNote(section, '没有记录到请求。');
  const delay = salesDelay(requests);
  // Zero has its own sentence, as neither 早 nor 晚 would fit. A delay of -300 reads 早 0.300 秒, and
  // null adds no note.
  if (delay === 0) addTimingNote(section, '销量和商品核对同时发出。');
  else if (delay !== null) {
    addTimingNote(section, `销量比商品核对${delay < 0 ? '早' : '晚'} ${seconds(Math.abs(delay))} 发出。`);
  }
}

function addPage(panel: Element, { page }: ReadTimingSnapshot): void {
  const section = addTimingSection(panel, '网页是否繁忙');
  addTimingNote(section, '页面监测约 30 秒，可能包含读取结束后的情况。');
  addTimingRow(section, '网页最长停顿', seconds(page.max_timer_delay_ms));
  if (page.hidden_observed) addTimingNote(section, '期间页面到过后台，用时可能偏长。');
  // Without support an empty list proves nothing, so a count of 0 would mislead.
  if (!page.long_task_supported) {
    addTimingNote(section, '这个浏览器不能记录较长的任务。');
    return;
  }
  addTimingRow(section, '较长的任务', `${page.long_tasks.length} 个`);
  for (const { start, duration } of [...page.long_tasks].sort((one, other) => one.start - other.start)) {
    addTimingRow(section, `开始于 ${seconds(start)}`, `用时 ${seconds(duration)}`);
  }
}

function addKeys(panel: HTMLElement, refresh: HTMLElement | undefined): void {
  const bar = document.createElement('div');
  bar.className = 'read-times-keys';
  const add = (caption: string, press: (key: HTMLElement) => void): void => {
    const key = document.createElement('button');
    Object.assign(key, { type: 'button', className: 'key', textContent: caption });
    key.addEventListener('click', () => press(key));
    bar.append(key);
  };
  // The old button has left the document, but click() still runs its listener. That removes this
  // panel by its id and draws a new plain one with the latest figures.
  if (refresh) add('刷新', () => refresh.click());
  add('复制全部记录', (key) => void copyText(allTimingRecords(panel), key));
  add('收起', () => panel.remove());
  panel.append(bar);
}

function allTimingRecords(panel: Element): string {
  // Matches come in document order. An item with child elements becomes one line, its parts joined
  // by a wide space. The keys have none of these classes and stay out of the copy.
  const items = [...panel.querySelectorAll('.read-times-row, .read-times-note, .read-times-title')];
  return items
    .map((item) => (item.children.length ? [...item.children] : [item]).map((part) => part.textContent).join('\u3000'))
    .join('\n');
}

export function render(panel: HTMLElement, snapshot: ReadTimingSnapshot, versions: TimingVersions = {}): void {
  // Has to come before replaceChildren, which takes the button out of the panel.
  const refresh = [...panel.querySelectorAll('button')].find((key) => key.textContent === refreshCaption);
  panel.replaceChildren();
  panel.dataset.readable = 'true';
  panel.classList.add('read-times');
  addTimingRow(panel, '打开商品用时', routeName(snapshot.route), true);
  addTimingNote(panel, '时间都从开始读取这件商品算起。');
  addMilestones(panel, snapshot);
  const { source } = snapshot;
  // The usual source goes unmentioned, and a source other than phone is shown as it came.
  if (source && source !== usualSource) {
    addTimingNote(panel, source === 'phone' ? '显示的是手机里保存的商品资料。' : source);
  }
  addRequests(panel, snapshot);
  addPage(panel, snapshot);
  const section = addTimingSection(panel, '版本');
  addTimingRow(section, '诊断版本', versions.diagnosticVersion ?? '未取得');
  addTimingRow(section, '应用版本', versions.appVersion ?? '未取得');
  addKeys(panel, refresh);
}
