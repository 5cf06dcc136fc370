/*
 * Adds a foldable block to the storage report that audits the cached releases on demand and shows
 * or copies the outcome. A click asks the page's workers for their status, turns the answers into
 * the conditions of the audit, and draws the report it returns. That report is kept in the module
 * for the copy button and is dropped when a new run starts. Progress and failures go to the
 * block's own status line.
 */
import type { CacheAuditStatus } from '../../../contract/release';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { count } from '../../ui/numbers/amounts';
import { type AuditGroup, audit, type CacheAuditEntry, type CacheAuditReport, type CacheCleanup } from './audit';
import { askCacheAuditStatus, workersOfPage } from './workers';

/**
 * What is drawn and copied: the audit's findings with the workers' answers beside them, so that a
 * copied report also shows what the conclusions rest on.
 */
type ShownReport = CacheAuditReport & { workers: Omit<CacheAuditStatus, 'type'>[]; appVersion: string };

const cleanupTexts: Record<CacheCleanup, string> = {
  active: '正在使用或更新准备中：保留',
  rollback: '上一个能用的版本，新版出错时退回：保留',
  candidate: '已有更新的版本：可以清理',
  protected: '未满足清理条件：保留',
};

const markup = html`<summary><span>离线程序缓存</span></summary>
  <p class="storage-note">核对这台设备保存了哪些版本的界面程序。只查看，不删除。</p>
  <button class="key" type="button" data-audit="start">开始只读核实</button>
  <p class="storage-status" data-audit="status" role="status"></p>
  <div data-audit="results"></div>
  <button class="key" type="button" data-audit="copy" hidden>复制核实结果</button>`;

/**
 * Set before the first await and cleared in `finally`, so two runs never write to the same status
 * line and results.
 */
let isRunning = false;
let report: ShownReport | null = null;

/**
 * Searched for afresh on each call and only inside the block, so it finds nothing until
 * `mountCacheAudit` has inserted the block.
 */
const part = <T extends HTMLElement = HTMLElement>(name: string): T | null =>
  $<T>(`#offlineCacheAudit [data-audit="${name}"]`);
const tell = (text: string): void => part('status')?.replaceChildren(text);

/**
 * Steps of 1024: 1023 gives "1023 B", 1536 gives "1.50 KB" and 1048576 gives "1.00 MB". A missing
 * size is said to be unverified and never shown as 0.
 */
function formatAuditSize(bytes: number | null | undefined): string {
  if (bytes === null || bytes === undefined || !Number.isFinite(bytes)) return '大小未核实';
  if (bytes >= 1024 ** 2) return `${(bytes / 1024 ** 2).toFixed(2)} MB`;
  return bytes >= 1024 ? `${(bytes / 1024).toFixed(2)} KB` : `${Math.round(bytes)} B`;
}

/** Into the storage report, before its closing note. */
export function mountCacheAudit(): void {
  const container = $('.storage-body');
  // The id guards against a second block when the report is mounted again.
  if (!container || $('#offlineCacheAudit')) return;
  const block = document.createElement('details');
  block.id = 'offlineCacheAudit';
  block.className = 'storage-category';
  setHtml(block, markup);
  // Without such a note the query gives null, and `insertBefore` then appends the block at the
  // end.
  container.insertBefore(block, container.querySelector(':scope > .storage-note'));
  // Only after the insertion, because `part` looks in the document.
  part('start')?.addEventListener('click', () => void startAudit());
  part('copy')?.addEventListener('click', () => void copyReport());
}

async function startAudit(): Promise<void> {
  if (isRunning) return;
  isRunning = true;
  // The old result goes before anything is awaited; if this run fails, `copyReport` has nothing
  // outdated to copy.
  report = null;
  const [start, copy] = [part<HTMLButtonElement>('start'), part('copy')];
  if (start) start.disabled = true;
  if (copy) copy.hidden = true;
  part('results')?.replaceChildren();
  tell('正在核对当前网页版本…');
  try {
    report = await auditThisDevice();
    tell(`核实完成：${count(report.caches.length)} 份缓存，共 ${count(report.examined)} 条资源。`);
    setHtml(part('results'), drawReport(report));
    if (copy) copy.hidden = false;
  } catch (error) {
    tell(errorMessage(error) || '没有核实完成，请重试。');
  } finally {
    isRunning = false;
    if (start) {
      start.disabled = false;
      start.textContent = '重新核实';
    }
  }
}

async function auditThisDevice(): Promise<ShownReport> {
  const container = navigator.serviceWorker;
  // Thrown rather than returned, so that the catch in `startAudit` puts it in the status line like
  // any other failure.
  if (!('caches' in window) || !container) throw new Error('这个浏览器不保存离线程序。');
  const workers = await workersOfPage(container);
  // All are asked at once, so silent workers share one time limit instead of adding theirs up. A
  // silent one gives null and doesn't reject the whole.
  const answers = await Promise.all(workers.map(askCacheAuditStatus));
  const statuses = answers.filter((status) => status !== null);
  // `answers` keeps the order of `workers`, which is why the index is taken there and not in the
  // filtered `statuses`. If another worker took control in the meantime and isn't in the list, the
  // index is -1, `current` is undefined and the present release counts as unproven.
  const current = container.controller && answers[workers.indexOf(container.controller)];
  // A version in the user agent, say 1.32.48, protects `lumatra-shell-web-1.32.48` even when no
  // worker names that cache.
  const appVersion = /VarnoAndroid\/([\d.]+)/.exec(navigator.userAgent)?.[1];
  const found = await audit({
    cacheStorage: caches,
    origin: location.origin,
    protectedNames: [
      ...statuses.map(({ cacheName }) => cacheName),
      ...(appVersion ? [`lumatra-shell-web-${appVersion}`] : []),
    ],
    verifiedRollbackNames: current?.rollbackCache ? [current.rollbackCache] : [],
    workersVerified: workers.length > 0 && statuses.length === workers.length,
    provenCurrent: current?.complete === true,
    singleClient: statuses.length > 0 && statuses.every(({ clientCount }) => clientCount === 1),
    onProgress: (examined) => tell(`正在核对，已查看 ${count(examined)} 条资源…`),
  });
  return {
    ...found,
    workers: statuses.map(({ version, cacheName, complete, clientCount, rollbackCache }) => {
      // Fields are picked by name, so whatever else a worker's answer carries stays out of the
      // copied report.
      return { version, cacheName, complete, clientCount, rollbackCache };
    }),
    appVersion: appVersion ?? '网页',
  };
}

function drawReport(shown: ShownReport): Markup {
  const { provenCurrent, workersVerified, singleClient, verifiedRollback } = shown;
  // The same four conditions without which `markCleanup` makes nothing a candidate; the note
  // explains why old releases are then kept.
  const isProven = provenCurrent && workersVerified && singleClient && verifiedRollback;
  return html`<p class="storage-note">${shown.scope}</p>
    ${shown.caches.length === 0 && html`<p class="storage-note">这台设备还没有保存离线程序。</p>`}
    ${!isProven && html`<p class="storage-note">当前版本、其他打开的页面或可退回的版本还没有全部核实，旧版本先保留。</p>`}
    ${shown.caches.map(drawCache)}`;
}

function drawCache({ version, count: number, bytes, cleanup, groups }: CacheAuditEntry): Markup {
  // Must stay the same text as `unknownVersion` in the audit, or the heading would read as if it
  // were a version number.
  const name = version === '未知' ? '版本未知' : `版本 ${version}`;
  return html`<details class="storage-part">
    <summary><span>${name}<small>${count(number)} 条资源</small></span><b class="storage-size">${formatAuditSize(bytes)}</b></summary>
    <p class="storage-note">${cleanupTexts[cleanup]}</p>
    ${groups.map(drawGroup)}
  </details>`;
}

/**
 * With an unread file in the group, `bytes` is the sum of the others only, so the summary says
 * that sizes are missing instead of showing too small a figure.
 */
function drawGroup({ label, count: number, bytes, unknownSize, largest }: AuditGroup): Markup {
  return html`<details class="storage-part">
    <summary><span>${label} · ${count(number)} 条 · ${unknownSize ? '部分大小未核实' : formatAuditSize(bytes)}</span></summary>
    ${largest.map(
      (file) =>
        html`<p class="storage-audited-file"><b>${file.label} · ${formatAuditSize(file.bytes)}</b><span>${file.path}</span></p>`,
    )}
  </details>`;
}

async function copyReport(): Promise<void> {
  if (!report) return;
  const text = JSON.stringify(report, null, 2);
  try {
    await navigator.clipboard.writeText(text);
    tell('核实结果已复制。');
  } catch {
    // The clipboard can be refused by the browser; the text is then laid out, already selected,
    // for copying by hand.
    const field = document.createElement('textarea');
    field.className = 'box storage-audit-text';
    field.readOnly = true;
    field.ariaLabel = '核实结果';
    field.value = text;
    // Takes away the field of an earlier failed attempt, so that they don't pile up.
    part('results')?.querySelector('textarea')?.remove();
    part('results')?.append(field);
    field.select();
    tell('没有复制成功，请从下面的文字框里复制。');
  }
}
