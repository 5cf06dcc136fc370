/*
 * Turns a provider and the current run into the markup of one card. providerCard puts together the
 * badge, the date, the counts, the keys and the details of the last job; parts that don't apply
 * are passed to html as false or null. The keys carry only an action name in data-catalog-act and
 * no handler of their own.
 */
import type { CatalogJob, CatalogProvider, SupplierRecord } from '../../../contract/suppliers';
import { html, type Markup, rawHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { count } from '../../ui/numbers/amounts';
import type { CatalogRun } from './run';

/** A card for each supplier whose table can be downloaded. */

export function providerCard(provider: CatalogProvider, run: CatalogRun): Markup {
  const { id, name, available, downloaded, supplier, job } = provider;
  // beginRun starts with preserveProductTime false, so the keys stay disabled until the database
  // is known to leave save times alone.
  const cannotMatch = !run.preserveProductTime;
  // The key for going on appears only for a job that isn't completed, and is disabled when that
  // job belongs to another supplier than the run's target.
  return html`<section class="card supplier-catalog-source" data-provider="${id}" aria-label="${name}">
    <header><h3>${name}</h3>${badge(provider)}</header>
    <p class="note">${dateLine(provider)}</p>
    ${downloaded && html`<p>${countsLine(provider)}</p>`}
    ${!downloaded && !available && html`<p>这家的码表暂时不能下载。</p>`}
    ${supplier && html`<p>已绑定：${supplier.code} ${supplier.name}</p>`}
    <p class="supplier-catalog-keys">
      ${key('download', run.target ? '下载并绑定' : '下载并匹配', !available || cannotMatch, run.target ? '' : '下载并匹配商品')}
      ${downloaded && key('match', '重新匹配', cannotMatch)}
      ${job && job.state !== 'completed' && key('resume', '继续匹配', cannotMatch || isForOther(run, job))}
    </p>
    ${job && detailsBlock(job)}
  </section>`;
}

/**
 * The attribute is left out altogether when the key is enabled, since its mere presence disables a
 * button.
 */
const key = (act: string, text: string, isDisabled: boolean, label = ''): Markup => html`<button
  class="key" type="button" data-catalog-act="${act}"${label && html` aria-label="${label}"`}${
    isDisabled && rawHtml(' disabled')
  }>${text}</button>`;

function badge({ downloaded, published_version, downloaded_version }: CatalogProvider): Markup {
  if (!downloaded) return html`<span class="state plain">未下载</span>`;
  // Any difference counts, not just a higher version: published 2 against downloaded 1 shows an
  // update. An empty published version tells nothing, so the table counts as downloaded.
  const isOld = published_version !== '' && published_version !== downloaded_version;
  return isOld
    ? html`<span class="state wait">${rawHtml(icon('down', 'small'))}有更新</span>`
    : html`<span class="state ok">${rawHtml(icon('check', 'small'))}已下载</span>`;
}

/**
 * Only the form is tested: 2026-10-18 is shown, while 18/10/2026 or a missing day gives the text
 * for an unknown date.
 */
const dateLine = ({ catalog_updated_at: day }: CatalogProvider): string =>
  /^\d{4}-\d{2}-\d{2}$/.test(day ?? '') ? `码表更新：${day}` : '码表更新时间待提供';

function countsLine(provider: CatalogProvider): string {
  const { matchable_count, unmatched_count = 0, packaging_count = 0, pending_review_count = 0 } = provider;
  // From schema 2 all three counts are shown, zeros too; below it the unmatched ones are named
  // only when there are some.
  if (provider.catalog_schema_version >= 2)
    return `${count(matchable_count)} 可自动匹配 · ${count(packaging_count)} 待选包装 · ${count(pending_review_count)} 待核对`;
  return `${count(matchable_count)} 个可匹配EAN${unmatched_count ? ` · ${count(unmatched_count)} 个不能匹配` : ''}`;
}

/** What is left of a job belongs to the supplier that it was begun for. */
function isForOther({ target }: CatalogRun, { supplier }: { supplier: SupplierRecord | null }): boolean {
  // Without a target, any job may go on. With one, a job that names no supplier counts as
  // another's.
  if (!target) return false;
  // Name and revision are left out, so a supplier whose name was edited still owns the job.
  const members = ['resource', 'source', 'id', 'code'] as const;
  return !supplier || members.some((name) => supplier[name] !== target[name]);
}

/** Products that were left as they were, and why. */
export const detailsBlock = ({ details }: CatalogJob): Markup | false =>
  details?.length > 0 &&
  html`<details class="supplier-catalog-details">
    <summary>没有填写的商品 ${count(details.length)} 件<span class="fold-toggle" aria-hidden="true"><span>展开</span><span>收起</span>${rawHtml(
      icon('down', 'small'),
    )}</span></summary>
    <ul>${details.map(({ ean, message }) => html`<li>${ean}：${message}</li>`)}</ul>
  </details>`;
