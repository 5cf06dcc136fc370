import { purchasePaths, type ResultRun } from '../../../contract/purchase';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { blank } from '../../ui/look/blank';
import { count } from '../../ui/numbers/amounts';
import { stateTag } from '../run-states';
import { nameOfRun } from './runs';

/** Every reading of a wholesaler's prices, also those that failed. */

function entry(run: ResultRun): Markup {
  return html`<li>
    ${stateTag(run.status)}
    <b>${nameOfRun(run)}</b>
    <time>${displayInquiryUpdateDate(run.started_at)}</time>
    <span>已读 ${count(run.processed_count)}/${count(run.total_count)} · 待复核 ${count(run.review_count)} · 未匹配 ${count(run.unmatched_count)}</span>
    ${run.message && html`<p>${run.message}</p>`}
    ${run.error && html`<p class="error">${run.error}</p>`}
  </li>`;
}

export async function loadRuns(): Promise<void> {
  const runs = await services.api<ResultRun[]>(purchasePaths.crawlerRuns);
  const nothing = html`<li class="pa-history-none">${blank('blank', '还没有采集过价格', '在“采集”里选一个供应商，开始第一次采集。')}</li>`;
  setHtml($('#runList'), runs.length > 0 ? html`${runs.map(entry)}` : nothing);
}
