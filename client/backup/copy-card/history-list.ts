/*
 * Builds the markup of past backup runs in a container that the caller hands over. `render`
 * chooses between closed, empty and filled; for a filled list `rowOf` makes one item per record,
 * in the order given, with the help of the formatters. Nothing is remembered between calls, so the
 * caller passes the records and flags each time.
 */
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { deviceTime } from '../../ui/dates/values';
import { icon } from '../../ui/look/icons';
import { count } from '../../ui/numbers/amounts';
import type { BackupAttemptRecord, BackupHistoryModule } from '../copying/services';

const modes: Record<BackupAttemptRecord['mode'], string> = {
  full: '完整备份',
  incremental: '差异同步',
  resume: '接着备份',
  rebuild: '重建备份',
};

/**
 * Units are decimal: 1500 gives '1.5 KB'. The unit is chosen before rounding, so 999999 reads
 * '1000.0 KB'. What isn't a number counts as 0.
 */
export function formatBytes(value: unknown): string {
  const bytes = Number(value) || 0;
  if (bytes >= 1_000_000) return `${(bytes / 1_000_000).toFixed(2)} MB`;
  if (bytes >= 1000) return `${(bytes / 1000).toFixed(1)} KB`;
  return `${bytes} B`;
}

/**
 * Negative or unreadable durations become 0. From a minute on fractions are dropped: 125000 gives
 * '2 分 5 秒'.
 */
export function formatDuration(milliseconds: unknown): string {
  const seconds = Math.max(0, Number(milliseconds) || 0) / 1000;
  if (seconds < 60) return `${seconds.toFixed(1)} 秒`;
  return `${Math.floor(seconds / 60)} 分 ${Math.floor(seconds % 60)} 秒`;
}

function startTime(startedAt: number): string {
  const time = new Date(startedAt);
  return Number.isNaN(time.getTime()) ? '时间不明' : deviceTime(time).replace('T', ' ');
}

function summaryOf({ mode, upserts, deletes, status }: BackupAttemptRecord): string {
  const changes = `${modes[mode] ?? '商品备份'} · ${count(upserts)} 条商品资料`;
  // Deletions are told first of all, so '没有变化' appears just for a successful run with neither
  // products nor deletions. A failed run with nothing to count makes no such claim.
  if (deletes) return `${changes}，删除 ${count(deletes)} 条`;
  return status === 'success' && !upserts ? `${changes}，没有变化` : changes;
}

function rowOf(record: BackupAttemptRecord): Markup {
  const { started_at, duration_ms, response_bytes, trigger, status, categories, units, item_count, error } = record;
  const isSuccess = status === 'success';
  const outcome = isSuccess ? ` · 共 ${count(item_count ?? 0)} 件` : ' · 本次任务未完成';
  // Values such as the error go in as text; the icon is markup and therefore needs `rawHtml`. An
  // empty error leaves its paragraph out.
  return html`<li class="backup-history-row">
    <div class="backup-history-top">
      <time>${startTime(started_at)}</time>
      <span class="state ${isSuccess ? 'ok' : 'bad'} backup-history-state ${status}">
        ${rawHtml(icon(isSuccess ? 'check' : 'close'))}${isSuccess ? '成功' : '未完成'}
      </span>
    </div>
    <div class="backup-history-metrics">
      <span>耗时 ${formatDuration(duration_ms)}</span><span>数据 ${formatBytes(response_bytes)}</span>
      <span>${trigger === 'manual' ? '手动' : '自动'}</span>
    </div>
    <p class="backup-history-summary">${summaryOf(record)}</p>
    <p class="backup-history-detail">分类 ${categories} · 单位 ${units}${outcome}</p>
    ${error && html`<p class="backup-history-error">${error}</p>`}
  </li>`;
}

export const render: BackupHistoryModule['render'] = (
  container,
  records,
  { visible = false, storageFailed = false } = {},
) => {
  if (!container) return;
  container.hidden = !visible;
  // Closing also empties the container, so that no old rows stay in the page behind the `hidden`
  // attribute.
  if (!visible) {
    container.replaceChildren();
    return;
  }
  const list = html`<ol class="backup-history-list" tabindex="0" aria-label="最近的备份">${records.map(rowOf)}</ol>
    <p class="backup-history-note">这些记录只保存在这部手机上。</p>`;
  // The 30 in the heading is fixed text. Nothing is cut here, so the records have to come already
  // limited.
  setHtml(
    container,
    html`<div class="backup-history-heading"><b>本机备份记录</b><small>最近 30 次</small></div>
      ${storageFailed && html`<p class="backup-history-note">手机空间不足或记录无法保存，本次备份结果不受影响。</p>`}
      ${records.length ? list : html`<p class="backup-history-empty">还没有备份记录。</p>`}`,
  );
};
