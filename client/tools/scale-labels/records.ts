/*
 * Reads the figures and one page of labels together, and draws them only if no newer reading has
 * begun and the shop is the same. `page` is the page asked for: turnPage moves it, toFirstPage
 * resets it, and a reading that finds it beyond the end lowers it and starts again. Whatever the
 * list shows, be it labels, a reason for their absence, a failure or bones, goes through drawList,
 * which leaves an unchanged list alone.
 */
import {
  type ScaleLabelPage,
  type ScaleLabelRow,
  type ScaleTrackingSummary,
  scaleLabelPaths,
  scaleLabelsOnPage,
} from '../../../contract/scale-labels';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { count } from '../../ui/numbers/amounts';
import { formatMinor, formatScaleTime } from '../scale-labels-page/formats';
import { scaleApiRequest } from '../scale-labels-page/request';
import { mayScale, scalePage } from '../scale-labels-page/state';
import { joined, stateTag, unknownProduct, wholeDays } from '../scale-labels-page/words';
import { showOverdue } from './badge';
import { momentsOf, syncDateLimits } from './filter-dates';
import { hasFilters, takeFilters } from './filters';
import { showStatistics } from './statistics';

/** The list of labels with its figures and pages. */

let page = 1;
let loads = 0;

export function toFirstPage(): void {
  page = 1;
}

function recordsQuery(): string {
  const { start, end, ...others } = takeFilters();
  // Days that weren't chosen leave no `start` or `end` in the query, whereas the other filters are
  // sent even when empty.
  return String(new URLSearchParams({ ...others, ...momentsOf(start, end), page: String(page) }));
}

export async function loadScaleRecords(): Promise<void> {
  // Comes before `loads` is raised: days that don't fit ask nothing, and a reading already on its
  // way stays the newest.
  const problem = syncDateLimits();
  if (problem) throw new Error(problem);
  loads += 1;
  // Held only after `loads` was raised, so that this reading counts as the newest until another
  // begins.
  const isNewest = holdCurrent(() => loads);
  const isSameShop = holdCurrent(() => scalePage.config?.store_id);
  const answers = await Promise.all([
    scaleApiRequest<ScaleTrackingSummary>(scaleLabelPaths.summary),
    scaleApiRequest<ScaleLabelPage>(`?${recordsQuery()}`),
  ]).catch((error: unknown) => {
    // A newer reading may have been answered long ago.
    if (isNewest() || !isSameShop()) throw error;
  });
  // Answers are missing where an overtaken reading has failed, which is nobody's concern any more.
  if (!answers || !isNewest() || !isSameShop()) return;
  const [summary, labels] = answers;
  // At least 1, so that an empty list has a first page and `page` never drops to 0.
  const lastPage = Math.max(1, Math.ceil(labels.total / scaleLabelsOnPage));
  if (page > lastPage) {
    // Labels have been sold or voided meanwhile
    page = lastPage;
    // If page 3 was asked for and the labels now fill two, page 2 is read. This repeats only while
    // the end keeps moving down.
    return loadScaleRecords();
  }
  showStatistics(summary);
  showOverdue(summary);
  showRecords(labels);
}

/** Stays on the old page where the new one can't be read. */
export async function turnPage(step: number): Promise<void> {
  const before = page;
  // Moved before the reading, because recordsQuery and the check for the last page take the number
  // from here.
  page += step;
  const feedback = window.VarnoPageFeedback;
  try {
    if (feedback) await feedback.run($('#scalePageLine'), loadScaleRecords);
    else await loadScaleRecords();
  } catch (error) {
    page = before;
    throw error;
  }
}

function recordRow(label: ScaleLabelRow): Markup {
  const { id, status, product_name, barcode, created_at, amount_minor, needs_review, age_seconds } = label;
  return html`<li><button class="scale-record ${status}" type="button" data-scale-id="${id}">
    <span class="scale-what"><b class="two-lines">${product_name || unknownProduct}</b><small>${barcode} · <span class="scale-time">${formatScaleTime(created_at)}</span></small></span>
    <span class="scale-standing">${stateTag(status)}<small>${joined(needs_review && '待复核', wholeDays(age_seconds))}</small></span>
    <b class="scale-amount">${formatMinor(amount_minor)}</b>
  </button></li>`;
}

const key = (id: string, text: string): Markup =>
  html`<button class="key" type="button" data-scale-key="${id}">${text}</button>`;

/** Why nothing is listed, and what to do about it. */
function emptyList(): Markup {
  // The causes are asked in order: setup, permission, filters. Missing settings count as not set
  // up, and filters are blamed only where labels could be seen.
  if (!scalePage.config?.configured) {
    const explanation = '设置好以后，扫描过的标签都列在这里。';
    return mayScale('manage')
      ? blank(
          'blank',
          '先让系统认识本店的标签',
          '准备一张秤上打出来的标签，拍一张或输入条码，一次就好。',
          key('setup', '开始设置'),
        )
      : blank('blank', '还没有标签', explanation, key('again', '重新读取'));
  }
  if (!mayScale('read')) {
    return blank(
      'blank',
      '您不能查看本店的标签',
      '请店主在这一页的“设置”里为您开通查看权限。',
      key('again', '重新读取'),
    );
  }
  if (hasFilters()) return blank('blank', '没有符合条件的标签。', '换一个条件，或者查看全部。', key('all', '查看全部'));
  return blank('blank', '没有符合条件的标签。', '扫描第一批标签后，每一张都列在这里。', key('again', '重新读取'));
}

let drawn = '';
let isRead = false;
/** Whether labels are shown, or that there are none. */
export const isListRead = (): boolean => isRead;

/** The list is read anew every few seconds: what hasn't changed isn't drawn, so that a press on it isn't lost. */
export function drawList(markup: Markup): void {
  const list = $('#scaleList');
  // A list that was emptied by other means is drawn even if the markup is the same.
  if (!list || (drawn === markup.text && list.childElementCount)) return;
  // Taken before drawing, which removes the focused row. Its id finds the new row again; if that
  // label is no longer listed, nothing gets the focus.
  const focused = list.contains(document.activeElement) && $('#scaleList :focus')?.dataset.scaleId;
  setHtml(list, markup);
  drawn = markup.text;
  if (focused) $(`#scaleList [data-scale-id="${CSS.escape(focused)}"]`)?.focus({ preventScroll: true });
}

function showRecords({ items, page: shown, total }: ScaleLabelPage): void {
  isRead = true;
  drawList(items.length ? html`<ul class="card">${items.map(recordRow)}</ul>` : emptyList());
  const pages = $('#scalePages');
  if (pages) pages.hidden = total === 0;
  const line = $('#scalePageLine');
  if (line) line.textContent = `第 ${shown} 页，共 ${count(total)} 张`;
  const [previous, next] = [$<HTMLButtonElement>('#scalePrev'), $<HTMLButtonElement>('#scaleNext')];
  if (previous) previous.disabled = page === 1;
  // Also holds for a total of 0, so an empty list offers no next page.
  if (next) next.disabled = page * scaleLabelsOnPage >= total;
}

/**
 * Leaves `isRead` as it is: a failure right after showListReading still counts as a list that
 * wasn't read.
 */
export function showListFailure(): void {
  drawList(
    blank(
      'failed',
      '没有读到标签',
      '',
      html`<button class="key" type="button" data-scale-key="again">${rawHtml(icon('refresh', 'small'))}重新读取</button>`,
    ),
  );
}

const boneRow = html`<li class="scale-record" aria-hidden="true"><span class="scale-what"><b><i class="bone" style="width:60%"></i></b><small><i class="bone" style="width:80%"></i></small></span><span class="scale-standing"><i class="bone" style="width:72px"></i></span><b class="scale-amount"><i class="bone" style="width:72px"></i></b></li>`;

export function showListReading(): void {
  // What was shown belongs to the past from here on; only showRecords sets this again.
  isRead = false;
  drawList(html`<ul class="card" aria-label="正在读取">${Array(6).fill(boneRow)}</ul>`);
  const pages = $('#scalePages');
  if (pages) pages.hidden = true;
}
