/*
 * Reads the runs of the present shop and writes them as list entries. A placeholder stands in the
 * list while a shop's runs are first read, when there are none and when a first read fails. Once
 * this shop's runs are listed, they stay during a further read and after a failed one.
 */
import { purchasePaths, type ResultRun } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { readFor } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { blank } from '../../ui/look/blank';
import { count } from '../../ui/numbers/amounts';
import { presentShop } from '../present-shop';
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

/**
 * Numbers the calls, so that an older one can tell that a newer one has begun.
 */
let loads = 0;
/** Whose runs are listed; null before any were read. */
let listed: Id | null = null;

const instead = (text: Markup): Markup => html`<li class="pa-history-none">${text}</li>`;

export async function loadRuns(): Promise<void> {
  const load = ++loads;
  const list = $('#runList');
  // Compared anew at each call: the shop may change during the read, and the answer in the catch
  // can differ from the one before it.
  const isKnown = (): boolean => listed === presentShop();
  if (!isKnown()) setHtml(list, instead(html`正在读取…`));
  const ask = () => services.api<ResultRun[]>(purchasePaths.crawlerRuns);
  try {
    const runs = await readFor(presentShop, ask, () => load === loads);
    // No result leaves the list and its owner as they were. An empty array passes here and gets
    // the "nothing yet" text below.
    if (!runs) return;
    listed = presentShop();
    const nothing = blank('blank', '还没有采集过价格', '在“采集”里选一个供应商，开始第一次采集。');
    setHtml(list, runs.length > 0 ? html`${runs.map(entry)}` : instead(nothing));
  } catch (error) {
    if (!isKnown()) setHtml(list, instead(blank('failed', '没有读到运行记录', '请检查网络，再点“刷新记录”。')));
    // The caller learns of the failure even when the old entries stay and the list shows no sign
    // of it.
    throw error;
  }
}
