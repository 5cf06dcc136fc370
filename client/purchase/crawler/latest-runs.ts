import type { CrawlerOverview } from '../../../contract/crawlers';
import type { ResultRun } from '../../../contract/purchase';
import { html, type Markup, setHtml } from '../../core/dom';
import { shortDayAndTime } from '../../ui/dates/buenos-aires-time';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { count } from '../../ui/numbers/amounts';
import { isUnderWay, stateTag } from '../run-states';
import { isAccountSupplier, noResultOf } from '../wholesalers';
import { shopAccounts } from './shop-accounts';

/** What has come of each wholesaler's last reading, in the card and in its heading. */

let latestRuns: CrawlerOverview['latest_runs'] = {};

function crawlerResultHtml(run: ResultRun): Markup {
  const { status, started_at, finished_at, processed_count, total_count, matched_count, message, error } = run;
  return html`<p>${stateTag(status)} ${displayInquiryUpdateDate(finished_at || started_at)}
      · 处理 ${count(processed_count)}/${count(total_count)} · 匹配 ${count(matched_count)}</p>
    ${error && html`<p class="${status === 'completed' ? 'note' : 'crawler-error'}">${error}</p>`}
    ${message && html`<p class="note">${message}</p>`}`;
}

/** Unknown where no account is needed. */
function isConfigured(supplier: string): boolean | undefined {
  const { crawler_credentials: credentials, crawler_contact: contact } = shopAccounts();
  if (supplier === 'carrefour') return contact?.configured;
  return isAccountSupplier(supplier) ? credentials?.[supplier]?.configured : undefined;
}

const lacksAccount = (supplier: string): boolean => isConfigured(supplier) === false;

/** Somebody has made it ready, or read its prices before. */
export const isInUse = (supplier: string): boolean =>
  isConfigured(supplier) === true || latestRuns[supplier] !== undefined;

/** In a few words: what there is to do, or how it went and when. */
function gist(supplier: string, isReadable: boolean): Markup {
  if (!isReadable) return isConfigured(supplier) ? html`账号已保存，还不能采集` : html`还不能采集`;
  const run = latestRuns[supplier];
  if (run && isUnderWay(run)) {
    // A page that is read to its end has no total before.
    return html`${stateTag(run.status)} ${run.total_count > 0 && `${count(run.processed_count)}/${count(run.total_count)}`}`;
  }
  if (lacksAccount(supplier)) return supplier === 'carrefour' ? html`先填写联系资料` : html`先填写登录账号`;
  // Before anything was read, that isn't known either.
  if (!run) return shopAccounts().crawler_credentials ? html`还没有采集过` : html``;
  return html`${stateTag(run.status)} ${shortDayAndTime(new Date(run.finished_at || run.started_at))}`;
}

export function renderGists(): void {
  for (const line of document.querySelectorAll<HTMLElement>('[data-crawler-gist]')) {
    const card = line.closest('[data-crawler-credential-card]');
    const { crawlerGist: supplier = '' } = line.dataset;
    setHtml(line, gist(supplier, card?.querySelector('[data-run-supplier]') !== null));
    // Nothing could come of it.
    card?.querySelector('[data-run-supplier]')?.classList.toggle('hidden', lacksAccount(supplier));
  }
}

export function showLatestRuns(runs: CrawlerOverview['latest_runs']): void {
  latestRuns = runs;
  for (const place of document.querySelectorAll<HTMLElement>('[data-crawler-result]')) {
    const { crawlerResult: supplier = '' } = place.dataset;
    const run = runs[supplier];
    setHtml(place, run ? crawlerResultHtml(run) : html`${noResultOf(supplier)}`);
  }
  renderGists();
}

/** How far the one that is being followed has come. */
export function showRun(run: ResultRun): void {
  showLatestRuns({ ...latestRuns, [run.supplier]: run });
}
