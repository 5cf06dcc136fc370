/*
 * Draws a row of figure buttons with dashes in them, then fills in the numbers of each summary
 * without building the buttons anew. One table of keys and labels drives both passes, and
 * `data-scale-stat` ties a button to its key, so `drawStatistics` has to run before
 * `showStatistics` finds anything to fill. Two status lines tell how far sales are compared, from
 * the summary's sources and the page's configuration.
 */
import type { ScaleTrackingSummary } from '../../../contract/scale-labels';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { withoutVendorNames } from '../../core/values/vendor-names';
import { shortDayAndTime } from '../../ui/dates/buenos-aires-time';
import { count } from '../../ui/numbers/amounts';
import { scalePage } from '../scale-labels-page/state';
import { isCountedBy, type StatisticKey } from './filters';

/**
 * The order here is the order of the buttons. Each key is also read from the summary as
 * `summary[key]`, so a new one needs a number there.
 */
const figures: readonly (readonly [StatisticKey | 'exceptions', string])[] = [
  ['total', '全部标签'],
  ['unsold', '未销售'],
  ['today_sold', '今日已销售'],
  ['overdue', '超期未销售'],
  ['voided', '已作废'],
  ['exceptions', '待核对'],
];

const statistic = (key: string) => $(`#scaleStats [data-scale-stat="${key}"]`);

/** The keys are there before their figures, and stay while these change. */
export function drawStatistics(): void {
  for (const line of ['scaleSync', 'scaleLiveStatus']) setOptionalTextContent(line, '');
  setHtml(
    $('#scaleStats'),
    html`${figures.map(([key, label]) => html`<button type="button" data-scale-stat="${key}"><span>${label}</span><b>—</b></button>`)}`,
  );
}

export function showStatistics(summary: ScaleTrackingSummary): void {
  for (const [key] of figures) {
    const button = statistic(key);
    const figure = button?.querySelector('b');
    if (figure) figure.textContent = count(summary[key]);
    button?.classList.toggle('some', summary[key] > 0);
    // `exceptions` is left out because it is no key that `isCountedBy` takes; its button gets no
    // pressed state.
    if (key !== 'exceptions') button?.setAttribute('aria-pressed', String(isCountedBy(key)));
  }
  setOptionalTextContent('scaleExceptionCount', count(summary.exceptions));
  showSync(summary);
}

const lastSuccess = (source?: ScaleTrackingSummary['sources'][number]): string =>
  source?.last_success ? shortDayAndTime(new Date(source.last_success)) : '—';

function syncText({ sources }: ScaleTrackingSummary): string {
  if (scalePage.config?.sync_mode === 'off') return '扫码登记已接入 · 销售同步尚未接入，暂不自动核销。';
  // The names on both sides go by position. A source that the summary lacks is undefined, and
  // `lastSuccess` then shows a dash for it.
  const [tills, pos] = ['checkout', 'pos'].map((name) => sources.find(({ source }) => source === name));
  const texts = [
    `最近核对：收银台 ${lastSuccess(tills)}，收银系统 ${lastSuccess(pos)}`,
    withoutVendorNames(pos?.error ?? ''),
    !pos && '收银系统尚未采集，不能据此认定未结账',
    scalePage.config?.sync_mode === 'preview' && '目前只对照销售，不自动核销',
  ];
  // Drops the empty and `false` entries, so no separator is left dangling: with a `pos` source
  // without an error, and a mode other than preview, only the first text remains.
  return texts.filter(Boolean).join(' · ');
}

function showSync(summary: ScaleTrackingSummary): void {
  setOptionalTextContent('scaleSync', syncText(summary));
  const isOff = scalePage.config?.sync_mode === 'off';
  setOptionalTextContent('scaleLiveStatus', isOff ? '自动更新中（只登记，不核销）' : '自动更新中');
}
