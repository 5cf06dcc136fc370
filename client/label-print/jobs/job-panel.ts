/*
 * Draws the panel of the current print job: a heading with its state, then its products or sheets
 * with the keys for confirming and reprinting. renderJob reads job and batch from the shared page
 * and replaces the whole content of #lpJob. Ticks are drawn from the answers in paper-choice, so
 * they survive a new drawing, while numbers typed into the fields don't. The data attributes
 * written here are what job-keys looks for, so both have to change together.
 */
import type { LabelPrintItem, LabelPrintJob, PrintStatus } from '../../../contract/label-print';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { isPhoneJob } from '../jobs-steps/phone';
import { awaitingPaper, inFlight, isUnsynchronised, statusLabel } from '../jobs-steps/statuses';
import { hasPhonePage } from '../workbench-state/layout';
import { page } from '../workbench-state/page';
import { batchGroups } from './batch-groups';
import { isOpenItem, isOut, undecidedCount } from './paper-choice';
import { foldArrow, missingFromKey, paperTick } from './paper-tick';
import { sheets } from './sheets';

function confirmation({ item_id, copies, confirmed_copies }: LabelPrintItem): Markup {
  // The count is the running total of the job, so it can't go below what is confirmed: with 3 of 5
  // confirmed the field runs from 3 to 5, with none from 1 to 5.
  const least = Math.max(1, confirmed_copies);
  return html`<label>本任务累计已出纸
      <input class="box" type="number" min="${least}" max="${copies}" value="${least}" data-lp-count></label>
    <button class="key dense" type="button" data-lp-confirm-item="${item_id}">确认</button>`;
}

/**
 * The number of reprints stands by itself, from 1 to 100, whatever the product was ordered with.
 */
const reprint = ({ item_id }: LabelPrintItem, job: LabelPrintJob): Markup =>
  html`<label>补打张数
      <input class="box" type="number" min="1" max="100" value="1" data-lp-reprint-count></label>
    <button class="key dense" type="button" data-lp-reprint-item="${item_id}">${isPhoneJob(job) ? '补打' : '预览补打任务'}</button>`;

function itemOf(item: LabelPrintItem, job: LabelPrintJob): Markup {
  const { pages, products } = job;
  const { item_id, barcode, status, copies, confirmed_copies } = item;
  // An empty name falls back to the barcode too, not just a product that isn't found.
  const name = products.find((product) => product.barcode === barcode)?.name || barcode;
  // Paper may exist or surely does; without that there is nothing to tick or confirm, and only the
  // reprint is offered.
  const isOnPaper = awaitingPaper.has(status) || status === 'CONFIRMED_PRINTED';
  const head = html`<b class="one-line" title="${name}">${name}</b><span>${confirmed_copies} / ${copies}</span>
    <small>${labelOf(status, job)}</small>`;
  // With sheets the decisions are made by place on the sheet, and labels that are merely rendered
  // have no paper yet. In both cases the line is just a head without keys.
  if (pages || status === 'RENDERED') return html`<li class="lp-item"><p class="lp-item-head">${head}</p></li>`;
  // The key for everything missing from here on needs an open product and a job with more than one
  // of them.
  const isOpen = isOpenItem(item);
  return html`<li class="lp-item">
    ${isOnPaper && paperTick({ id: item_id, name, isOpen, isOut: isOut(job, item_id) })}
    <details><summary class="lp-item-head">${head}${foldArrow}</summary>
      <div class="lp-item-steps">${isOnPaper && confirmation(item)}${reprint(item, job)}${
        isOpen && products.length > 1 && missingFromKey(item_id, '从这件起都没有出纸')
      }</div></details>
  </li>`;
}

/** A job whose answer was lost may be out by now. */
const labelOf = (status: PrintStatus, { problem }: LabelPrintJob): string =>
  problem && inFlight.has(status) ? '结果还不清楚' : statusLabel(status);

/**
 * Sign and colour for the whole job. The first match wins, and a status that is in neither set
 * ends up with the plain printer sign.
 */
function mark(job: LabelPrintJob): Markup {
  const { status } = job;
  const [tone, sign]: [string, IconName] =
    status === 'CONFIRMED_PRINTED'
      ? ['ok', 'check']
      : status === 'FAILED_BEFORE_SUBMIT'
        ? ['bad', 'warn']
        : awaitingPaper.has(status) || inFlight.has(status)
          ? ['wait', 'history']
          : ['plain', 'print'];
  return html`<span class="state ${tone}">${rawHtml(icon(sign))}${labelOf(status, job)}</span>`;
}

/**
 * The notes appear independently of each other. The key for ticking everything comes from two
 * undecided labels on; a single one is quicker to tick itself.
 */
function heading(job: LabelPrintJob): Markup {
  const { items, profile, problem, dispatch_status, earlier_may_come } = job;
  return html`<header class="lp-job-head">
    <h2>本次打印 ${items.length} 件</h2>${mark(job)}
    <p class="one-line">${profile.queue_name}${dispatch_status === 'WAITING_FOR_HOST' && '：门店电脑还没有接收'}</p>
    ${problem && html`<p class="lp-problem">${problem}</p>`}
    ${earlier_may_come && html`<p>上次打印的价签没能撤回，也可能出纸；同一商品请用新的一张。</p>`}
    ${isUnsynchronised(job) && (isPhoneJob(job) ? html`<p>出纸结果已记在手机上，等待同步。</p>` : html`<p class="lp-problem">出纸结果还没有同步，请刷新状态。</p>`)}
    ${undecidedCount(job) > 1 && html`<button class="key dense" type="button" data-lp-all-out>全部勾选</button>`}
  </header>`;
}

function lines(job: LabelPrintJob): Markup | null {
  // While somebody looks at the labels themselves, their names stand there.
  if (page.continuedJob === job.id && !hasPhonePage()) return null;
  // In a job with sheets the products are folded away below them, as mere names and counts.
  const { pages, products } = job;
  const items = html`<ul class="lp-items">${job.items.map((item) => itemOf(item, job))}</ul>`;
  if (!pages) return items;
  return html`${sheets(pages, job)}
    <details class="lp-products"><summary class="lp-item-head">商品 ${products.length} 件${foldArrow}</summary>${items}</details>`;
}

/** The job with all that can be done for its products or its sheets; nothing without a job. */
export function renderJob(): void {
  const { job, batch } = page;
  // A batch with a single group needs no list. Without a job the panel is emptied.
  const groups = job && batch && batch.groups.length > 1 && batchGroups(batch, job.id);
  setHtml($('#lpJob'), html`${job && html`${groups}${heading(job)}${lines(job)}`}`);
}
