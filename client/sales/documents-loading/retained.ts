import { $ } from '../../core/dom';
import { answersHold } from '../../core/sessions/product-place';
import { renderSalesDailyTrendPlaceholder } from '../daily-trend/chart';

/** The figures and the curve stay on the page until there are new ones, as long as they belong to the same shop. */

interface RetainedResults {
  readonly stats: boolean;
  readonly chart: boolean;
}

export const statsArea = (): HTMLElement | null => $('#salesDocumentsStats');
export const chartArea = (): HTMLElement | null => $('#salesDailyTrend');

export const retainedTexts = {
  running: '正在更新，当前显示上次结果',
  interrupted: '更新未完成，当前显示上次结果',
  partly: '部分数据未更新，保留上次结果',
} as const;

/** Says that what is shown is older than what was asked for; an empty text takes it back. */
export function showRetainedStatus(text: string): void {
  const status = $('#salesRetainedStatus');
  if (!status) return;
  status.textContent = text;
  status.classList.toggle('hidden', !text);
}

/** Takes away what belongs to another shop, and tells what is left. */
export function retainResults(scope: string): RetainedResults {
  const [stats, chart] = [statsArea(), chartArea()];
  const isRetained = (area: HTMLElement | null): boolean =>
    area?.dataset.reportScope !== undefined && answersHold(area.dataset.reportScope, scope);
  const retained = { stats: isRetained(stats), chart: isRetained(chart) };
  if (!retained.stats && stats?.dataset.reportScope !== undefined) {
    stats.replaceChildren();
    delete stats.dataset.reportScope;
  }
  if (!retained.chart) {
    delete chart?.dataset.reportScope;
    renderSalesDailyTrendPlaceholder();
  }
  if (!retained.stats && !retained.chart) showRetainedStatus('');
  return retained;
}
