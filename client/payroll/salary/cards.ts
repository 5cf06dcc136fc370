/*
 * Writes the amount and the explanation on the card of a scheme. With a result the card tells the
 * effective month, the span of the figures and the trend; without one it tells the reason.
 * `whyMissing` finds that reason from the deciding series and from the beginning kept in `state`,
 * and the status line of the calculation uses it too.
 */
import type { SalaryIndexSource, SalaryIndices, SalaryScheme } from '../../../contract/payroll';
import type { Month } from '../../../contract/values';
import { $, html, type Markup, setHtml, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import type { SalarySchemeResult } from '../salary-records';
import { salaryLatestMonthlyPoint } from '../salary-schemes/points';
import { salaryPointReference, salaryPreviousPointsForScheme } from '../salary-schemes/schemes';
import { salarySchemeSources } from '../salary-schemes/sources';
import { salaryMoney, salaryPeriodLabel, salaryTrendText } from '../salary-schemes/words';
import { hasFailed } from '../salary-sources/latest';

/** The four ways beside each other, each with what a wage becomes by it. */

type Sources = Partial<SalaryIndices['sources']>;

/**
 * Also ends the formula text of the selected result.
 */
export const noNewPeriod = '官方还没有公布新的参考期，工资不变。';

/**
 * Beginnings of element ids: `salaryIpc` leads to `salaryIpcResult` and `salaryIpcChange`.
 */
const cards: Readonly<Record<SalaryScheme, string>> = {
  icl: 'salaryIcl',
  ipc: 'salaryIpc',
  mixed: 'salaryMixed',
  salary_index: 'salaryMarket',
};

export function renderSalaryCard(
  scheme: SalaryScheme,
  result: SalarySchemeResult | null,
  sources: Sources,
  month: Month,
): void {
  // NaN comes out as a dash, where a 0 would look like a reckoned wage.
  setOptionalTextContent(`${cards[scheme]}Result`, salaryMoney(result?.amount ?? Number.NaN));
  setHtml($(`#${cards[scheme]}Change`), salaryCardDetail(scheme, result, sources, month));
}

function salaryCardDetail(
  scheme: SalaryScheme,
  result: SalarySchemeResult | null,
  sources: Sources,
  month: Month,
): Markup {
  if (!result) return html`<span>${whyMissing(scheme, sources)}</span>`;
  const { ipc, ripte } = sources;
  // Used for the schemes of a single series; mixed names its two series itself.
  const [first = 'ipc'] = salarySchemeSources[scheme];
  return html`<span>${salaryPeriodLabel(month)}起生效</span>
    ${
      scheme === 'mixed'
        ? html`<span>IPC ${span(result, 'ipc')}</span><span>RIPTE ${span(result, 'ripte')}</span>
          <span>最新公布：IPC ${latestMonth(ipc)}，RIPTE ${latestMonth(ripte)}；本次用到 ${salaryPeriodLabel(result.currentReference)}</span>`
        : html`<span>${span(result, first)}</span>`
    }
    <b>${salaryTrendText(result.factor)}</b>
    ${result.noNewReferencePeriod && html`<span>${noNewPeriod}</span>`}`;
}

/** Why nothing comes out of the scheme. Where it is known from which period a wage goes on, only new figures are missing. */
export function whyMissing(scheme: SalaryScheme, sources: Sources): string {
  // The same beginning that `calculateSalaryResults` uses, so the reason fits the reckoning that
  // gave nothing.
  const beginning = { record: state.salaryPreviousRecord, baseline: state.salarySeedPeriod };
  const isBeginningKnown = salaryPreviousPointsForScheme(scheme, sources, beginning) !== null;
  return salaryUnavailableText(decisiveSource(scheme, sources), isBeginningKnown);
}

/** Why a scheme of two series can't be reckoned: that which couldn't be read, else that which is published last. */
function decisiveSource(scheme: SalaryScheme, { ipc, ...others }: Sources): SalaryIndexSource | undefined {
  if (scheme === 'ipc') return ipc;
  // With IPC read and RIPTE 'not_published', RIPTE decides and the card says that the new period
  // is not out yet.
  if (scheme === 'mixed') return ipc?.status === 'fetch_failed' ? ipc : others.ripte;
  // The schemes left here, icl and salary_index, bear the name of their series.
  return others[scheme];
}

function salaryUnavailableText(source: SalaryIndexSource | undefined, isBeginningKnown = false): string {
  // A failure goes first, because it tells nothing of what has been published.
  if (source && hasFailed(source)) return '官方数据读取失败，请稍后再算一次。';
  if (isBeginningKnown || (source && [source.status, source.availability].includes('not_published')))
    return '官方还没有公布新的一期。';
  return '还不知道从哪个期间算起：选中这个方案，再选上次官方参考期。';
}

/**
 * References '2025-03' and '2025-05' read "2025年3月 → 2025年5月". Each series has its own points, so
 * mixed calls this twice.
 */
const span = ({ previous, current }: SalarySchemeResult, key: 'ipc' | 'ripte' | 'icl' | 'salary_index'): string =>
  `${salaryPeriodLabel(salaryPointReference(previous[key]))} → ${salaryPeriodLabel(salaryPointReference(current[key]))}`;

/**
 * Without a point the label is a dash.
 */
const latestMonth = (source: SalaryIndexSource | undefined): string =>
  salaryPeriodLabel(salaryLatestMonthlyPoint(source)?.period);
