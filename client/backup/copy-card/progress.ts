/*
 * Turns a backup report into the texts and the percentage of the card. The percentage is worked
 * out first, since the label depends on whether it is known; the label and the count then take the
 * first case that fits, so the order of their checks matters. Nothing is kept between calls.
 */
import { count } from '../../ui/numbers/amounts';
import type { ProductBackupReport } from '../copying/services';

/** What the card says while products are being copied, and after it could not be finished. */
interface ProgressView {
  /** Null while nobody knows. */
  percent: number | null;
  label: string;
  count: string;
  /** All that is to come, where that is known. */
  countTitle: string;
}

const waiting: Partial<Record<NonNullable<ProductBackupReport['phase']>, string>> = {
  metadata: '网络不稳定，正在重新读取分类和单位',
  page: '网络不稳定，正在重新读取商品',
};

function percentOf({ state, progress }: ProductBackupReport): number | null {
  if (progress === undefined || !Number.isFinite(progress)) return null;
  // Holds the value between 0 and 99 until the state is complete: a running report of 120 gives
  // 99, one of -5 gives 0.
  return Math.min(state === 'complete' ? 100 : 99, Math.max(0, progress));
}

function labelOf(report: ProductBackupReport, percent: number | null, isPhoneCard: boolean): string {
  const { state, error, phase, retry_attempt: retry, processed_events: processed = 0 } = report;
  if (state === 'failed') return `这次没有备份完：${error}`;
  if (state === 'complete') return '商品已备份';
  if (phase && retry) return `${waiting[phase]}（第 ${retry} 次）…`;
  // The phone card leaves the percentage out of the label, so 40 processed events without a known
  // percentage already count as copying there, while elsewhere the label still speaks of
  // preparing.
  if (percent === null && !(isPhoneCard && processed > 0)) {
    return phase === 'rebuild' ? '正在重新备份全部商品…' : '正在准备商品备份…';
  }
  return isPhoneCard || percent === null ? '正在备份商品' : `正在备份商品 ${percent}%`;
}

function countOf(report: ProductBackupReport, isPhoneCard: boolean): string {
  const { state, processed_events: processed = 0, total_events: total, item_count: items } = report;
  if (!processed) return state === 'failed' ? '' : '正在核对有没有变化';
  if (isPhoneCard) return `已处理 ${count(processed)} 条`;
  if (state === 'complete') return `${count(items ?? 0)} 种商品`;
  return total === undefined ? count(processed) : `${count(processed)} / ${count(total)}`;
}

/** On the phone's own card the percentage stands on the bar. */
export function progressView(report: ProductBackupReport, isPhoneCard: boolean): ProgressView {
  const { processed_events: processed = 0, total_events: total } = report;
  const percent = percentOf(report);
  return {
    percent,
    label: labelOf(report, percent, isPhoneCard),
    count: countOf(report, isPhoneCard),
    countTitle: total === undefined ? '' : `${count(processed)} / ${count(total)}`,
  };
}
