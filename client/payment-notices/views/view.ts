/*
 * Draws the whole console from the snapshot in `mpConsole`, and is meant to be called again
 * whenever that changes. The header, dates, currencies and figures come first, then the content of
 * the current view. The order matters, because drawing the currencies may change the current one,
 * which figures and charts read. Parts that may hold the keyboard are drawn inside `keepFocus`,
 * and an open breakdown is redrawn with the figures.
 */
import type { MPRecordsSnapshot } from '../../../contract/payment-notices';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { minorMoney } from '../console-state/formats';
import { chosenValue, isSummaryMode } from '../console-state/place';
import { type MPView, mpConsole } from '../console-state/state';
import { renderAccountHeader } from './account-header';
import { breakdownHtml, dailyChartHtml } from './breakdowns';
import { openDetailDialog, redrawDetailDialog } from './dialog';
import { keepFocus } from './focus';
import { renderRecordRows } from './records';

/**
 * Only the views that `listHtml` draws have a title; settings and reconciling are handed to
 * services.
 */
const titles: Partial<Record<MPView, string>> = { console: '最新流水', records: '全部流水', rates: '手续费与净额' };

/** Draws what was read last. */
export function renderView(): void {
  // Must come before `view` is read, so that summary mode draws the console whatever was chosen
  // before.
  if (isSummaryMode()) mpConsole.view = 'console';
  const { snapshot, view } = mpConsole;
  // The tabs are marked even while there is no snapshot to draw.
  markView();
  if (!snapshot) return;
  renderAccountHeader();
  renderDateLabel();
  renderCurrencies(snapshot);
  renderStats(snapshot);
  // They were drawn all the same and are only hidden, and shown again as soon as the view is
  // another.
  for (const id of ['mpFilterCard', 'mpStats', 'mpCurrencies'])
    $(`#${id}`)?.toggleAttribute('hidden', view === 'settings');
  const content = $('#mpViewContent');
  if (!content) return;
  if (view === 'settings') services.renderNoticeSettings(content);
  else if (view === 'reconcile') services.renderReconcileView(content);
  else keepFocus(content, () => setHtml(content, listHtml(snapshot, view)));
}

export function markView(): void {
  for (const tab of document.querySelectorAll<HTMLElement>('#mpBroadcast [data-mp-view]')) {
    tab.setAttribute('aria-selected', String(tab.dataset.mpView === mpConsole.view));
  }
}

function renderDateLabel(): void {
  const label = $('#mpDateLabel');
  const days = { start: chosenValue('mpStart'), end: chosenValue('mpEnd') };
  // The dates may be replaced by the time range, if it is there and answers; otherwise the chosen
  // days stand.
  const { start, end } = window.VarnoMPTimeRange?.apply(days) ?? days;
  // Equal ends are shown once. A `T` between day and hour becomes a space.
  if (label) label.textContent = (start === end ? start : `${start} 至 ${end}`).replaceAll('T', ' ');
}

function renderCurrencies({ totals }: MPRecordsSnapshot): void {
  const currencies = Object.keys(totals);
  // The chosen currency stays while the totals have it. If they hold only USD, ARS gives way to
  // USD; without any totals it falls back to ARS.
  if (!currencies.includes(mpConsole.currency)) mpConsole.currency = currencies[0] ?? 'ARS';
  const keys = currencies.map(
    (currency) =>
      html`<button type="button" data-mp-currency="${currency}" aria-pressed="${currency === mpConsole.currency}">${currency}</button>`,
  );
  const tabs = $('#mpCurrencies');
  // A single currency leaves nothing to choose, so the tabs are emptied.
  if (tabs) keepFocus(tabs, () => setHtml(tabs, html`${keys.length > 1 && keys}`));
}

function renderStats(snapshot: MPRecordsSnapshot): void {
  const stats = $('#mpStats');
  if (!stats) return;
  const { currency, view } = mpConsole;
  // A currency without totals shows zeros.
  const total = snapshot.totals[currency] ?? { amount_minor: 0, count: 0 };
  // The mount belongs inside: it may replace what was just drawn, and the focus has to be found
  // among the keys that are there at the end.
  keepFocus(stats, () => {
    setHtml(
      stats,
      html`<article class="mp-stat is-money"><span>收款金额</span><strong>${minorMoney(total.amount_minor)}</strong><button class="key dense" type="button" id="mpPaymentBreakdown">收款方式</button></article><article class="mp-stat"><span>交易笔数</span><strong>${count(total.count)}</strong></article>`,
    );
    // Before the cards take its place: their own key has the same name
    $('#mpPaymentBreakdown')?.addEventListener('click', () => openDetailDialog('收款方式', collectedHtml));
    window.VarnoMPDirectionSummary?.mount(snapshot, currency, { mode: view });
  });
  // After the mount, which may have closed a breakdown whose filters changed; a closed one has
  // nothing left to redraw.
  redrawDetailDialog();
}

/**
 * Handed to the dialog as a function and run again at each redraw, so it reads the snapshot from
 * `mpConsole` instead of keeping the one it was opened with.
 */
function collectedHtml(): Markup {
  const { by_channel = [], channels = {} } = mpConsole.snapshot ?? {};
  const plain = breakdownHtml(by_channel, 'channel', channels);
  // The plain list goes along as text, since the summary gives it back where the amounts cannot be
  // divided. Undefined means that no summary is installed, and the plain list is used directly.
  const summary = window.VarnoMPPaymentSummary?.render(plain.text, by_channel, mpConsole.currency, channels);
  return summary === undefined ? plain : rawHtml(summary);
}

function listHtml(snapshot: MPRecordsSnapshot, view: MPView): Markup {
  const { items, accounts, by_channel, by_method, channels, methods, daily } = snapshot;
  // Turns on all that the rates view has beyond the others: the note, the columns for fee and net,
  // and the daily chart.
  const isRates = view === 'rates';
  const part = (title: string, rows: Markup): Markup =>
    html`<section class="card mp-breakdown"><h3>${title}</h3>${rows}</section>`;
  return html`<div class="mp-main-grid"><section class="card mp-records"><header><h3>${titles[view]}</h3><span class="mp-records-count">${count(snapshot.total)} 笔</span>${isRates && html`<span class="note">净额已经减去手续费、税费和退款</span>`}</header><div class="mp-records-body">${renderRecordRows(items, isRates, accounts)}</div>${pagesHtml(snapshot)}</section><div class="mp-right">${part('收款渠道', breakdownHtml(by_channel, 'channel', channels))}${part('资金来源构成', breakdownHtml(by_method, 'method', methods))}${isRates && part(`每日收款（${mpConsole.currency}）`, dailyChartHtml(daily))}</div></div>`;
}

function pagesHtml({ total, page, page_size, has_more }: MPRecordsSnapshot): Markup {
  // A page size of 0 counts as 50, and an empty list is still one page. 101 records at 50 a page
  // make 3.
  const pages = Math.max(1, Math.ceil(total / (page_size || 50)));
  // The next key goes by `has_more` and not by the number of pages, which is only shown.
  return html`<footer class="mp-pagination"><button class="key" type="button" id="mpPrev"${disabled(page <= 1)}>上一页</button><span class="mp-page-number">${page} 页 / ${pages} 页</span><button class="key" type="button" id="mpNext"${disabled(!has_more)}>下一页</button></footer>`;
}

/**
 * The space in front parts the attribute from the id before it, as the template leaves none.
 */
const disabled = (isDisabled: boolean): Markup => (isDisabled ? html` disabled` : html``);
