/*
 * Draws the section that compares payments with sales documents, and runs the comparison when its
 * button is pressed. A run reads both lists, matches them and leaves each stage in `comparison`,
 * from which `draw` fills the page. That state outlives the markup, so a section built anew shows
 * the last outcome again. Outcomes are tied to the text of their filters and runs to a counter,
 * which keeps late answers and results of other filters off the page.
 */
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { count } from '../../ui/numbers/amounts';
import { setWorking } from '../../ui/working-button';
import { minorMoney, paymentTime } from '../console-state/formats';
import { chosenValue, currentScope } from '../console-state/place';
import { recordsQuery } from '../console-state/query';
import { documentKey, matchDocuments, type ReconcileEntry } from './comparison';
import { fetchAllDocuments, fetchAllRecords } from './comparison-reading';

/**
 * A run passes through 'reading' as often as there is progress to tell and ends as 'failed' or
 * 'found'. `at` is already formatted for display.
 */
type Outcome =
  | { readonly kind: 'reading'; readonly progress: string }
  | { readonly kind: 'failed'; readonly message: string }
  | { readonly kind: 'found'; readonly entries: readonly ReconcileEntry[]; readonly at: string };

/** Of the filters in `query`; under others it isn't shown. */
let comparison: { readonly query: string; readonly outcome: Outcome } | null = null;
/** Raised by every run, and by whatever makes the running one void. */
let run = 0;

/**
 * Raising the counter matters as much as clearing: a run still reading would otherwise put its
 * results back.
 */
export function forgetReconcileResults(): void {
  run += 1;
  comparison = null;
}

/** What is compared, however far the announcements have got by now. */
const comparedQuery = (): URLSearchParams => {
  const query = recordsQuery({ page: '1', page_size: '100' });
  query.delete('after');
  return query;
};

/**
 * Two or more documents with the named number give no candidate, but they count in `possible` and
 * so fall under the second case.
 */
function resultText({ candidate, possible }: ReconcileEntry): Markup {
  if (candidate) return html`<b>单号一致：<span>${documentKey(candidate)}</span></b>`;
  if (possible > 0) return html`有 ${possible} 张销售单金额与时间接近`;
  return html`<span class="mp-reconcile-none">没有找到候选</span>`;
}

function foundHtml(entries: readonly ReconcileEntry[], at: string): Markup {
  if (entries.length === 0) return html`<p class="mp-empty">这段日期没有成功到账的收款。</p>`;
  const named = entries.filter(({ candidate }) => candidate).length;
  // An entry with a candidate has at least 1 possible document, so `named` and `none` never
  // overlap. Of 10 entries with 4 named and 3 without any, the remaining 3 have only similar
  // documents.
  const none = entries.filter(({ possible }) => possible === 0).length;
  return html`<p class="mp-reconcile-sum">${count(entries.length)} 笔到账：${count(named)} 笔单号一致，${count(entries.length - named - none)} 笔有相近的销售单，${count(none)} 笔没有候选。<small>核对于 ${at}</small></p><table class="mp-reconcile-table"><thead><tr><th>交易号</th><th class="mp-money price">金额</th><th>核对结果</th></tr></thead><tbody>${entries.map(
    (entry) =>
      html`<tr><td>${entry.receipt.id}<small>${paymentTime(entry.receipt.timestamp)}</small></td><td class="mp-money price">${minorMoney(entry.receipt.amount_minor, entry.receipt.currency)}</td><td>${resultText(entry)}</td></tr>`,
  )}</tbody></table>`;
}

function outcomeHtml(outcome: Outcome): Markup {
  if (outcome.kind === 'found') return foundHtml(outcome.entries, outcome.at);
  if (outcome.kind === 'failed') return html`<p class="mp-reconcile-failed" role="alert">${outcome.message}</p>`;
  return html`<p class="mp-reconcile-reading" role="status"><span class="mp-spinner" aria-hidden="true"></span>${outcome.progress}</p>`;
}

/** The results and the key, as far as they belong to what is chosen now. */
function draw(): void {
  // With nothing compared yet the left side is undefined, which equals no text, and the place for
  // results is emptied.
  const shown = comparison?.query === String(comparedQuery()) ? comparison.outcome : null;
  setWorking($<HTMLButtonElement>('#mpReconcile'), shown?.kind === 'reading');
  setHtml($('#mpReconcileResults'), shown ? outcomeHtml(shown) : html``);
}

/** Looks for the sales documents of all payments that the filters choose. Nothing is written anywhere. */
async function runReconcile(): Promise<void> {
  run += 1;
  // The counter is raised first, so the value held here is this run's own and any later raise
  // makes the run void.
  const isCurrent = holdCurrent(currentScope, () => run);
  const records = comparedQuery();
  // Taken before the reading starts, because `fetchAllRecords` sets `page` on the same object. A
  // key with page=3 in it would never equal a fresh `comparedQuery`, and the results would stay
  // hidden.
  const query = String(records);
  const show = (outcome: Outcome): void => {
    // The error that a void run throws also ends here, so it is dropped without a word.
    if (!isCurrent()) return;
    comparison = { query, outcome };
    draw();
  };
  const reading = { isCurrent, tell: (progress: string) => show({ kind: 'reading', progress }) };
  // Read before the first await: dates changed during the reading don't alter the range of the
  // second list.
  const days = { start_date: chosenValue('mpStart'), end_date: chosenValue('mpEnd') };
  reading.tell('正在读取收款记录…');
  try {
    const payments = await fetchAllRecords(records, reading);
    const documents = await fetchAllDocuments(days, reading);
    const at = paymentTime(new Date().toISOString());
    show({ kind: 'found', entries: matchDocuments(payments, documents), at });
  } catch (error) {
    show({ kind: 'failed', message: errorMessage(error) || '对账没有完成，请稍后再试' });
  }
}

/** A payment that arrives meanwhile takes nothing away: whoever reads the results goes on reading. */
export function renderReconcileView(content: HTMLElement): void {
  if (content.querySelector('#mpReconcile')) {
    // The section stands already and is kept. It is drawn again only if the filters differ from
    // those compared, or if the results were forgotten.
    if (comparison?.query !== String(comparedQuery())) draw();
    return;
  }
  setHtml(
    content,
    html`<section class="card mp-reconcile"><header><div><h3>收款与销售单核对</h3><p class="note">按关联单号优先匹配；金额与时间接近仅作为候选，不会自动销账或新增销售。</p></div><button class="key main" type="button" id="mpReconcile">查询对账候选</button></header><div id="mpReconcileResults"></div></section>`,
  );
  $('#mpReconcile')?.addEventListener('click', () => void runReconcile());
  draw();
}
