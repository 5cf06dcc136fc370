/*
 * Carries out one reading of the receipts, their summary and the trend curve. After the
 * authorization, both requests go out side by side and each draws its own part, so one may fail
 * without the other. Former figures may stay on the page meanwhile, and a status line says so.
 * Before an answer is drawn, it is checked that scope, controller and report are still those the
 * reading began with. An instance is bound to one wanted page and one signal.
 */
import { type SalesDocuments, type SalesTrend, salesPaths } from '../../../contract/sales';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { holdCurrent, readFor } from '../../core/current';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { renderSalesDailyTrend, renderSalesDailyTrendPlaceholder } from '../daily-trend/chart';
import { renderSalesDocumentsTable, renderSalesDocumentsTableMessage } from '../documents/table';
import { salesQuery } from '../periods/query';
import { waitForSalesReportAuthorization } from '../session/authorization';
import { scrollSalesPageToStart } from '../session/list-start';
import { reportQuery } from '../session/report-query';
import { salesScope } from '../session/scope';
import { querySortedSalesReport } from '../sorting/report-sort';
import { loadSalesPeriodComparison } from './comparison';
import { closePages, showPages } from './pages';
import { beginSalesDocumentsPersonnel, renderSalesDocumentsPersonnel } from './people';
import { reportOptions } from './requests';
import { chartArea, retainedTexts, retainResults, showRetainedStatus, statsArea } from './retained';
import { showDocumentStats } from './stats';

interface WantedDocuments {
  readonly page: number;
  /** The same receipts in another order. */
  readonly sortOnly: boolean;
  readonly pageTurn: boolean;
}

/** From here on somebody could take the former figures for those that he has asked for. */
const patienceMs = 1000;

const failureText = (error: unknown): string => `没有读到数据：${connectionErrorText(error)}`;

function showUnread(error: unknown): void {
  renderSalesDocumentsTableMessage(failureText(error), 'error');
  readAgainOnceConnected($('#salesDocumentsBody'), error, () => services.loadSalesDocuments());
}

/** One reading of the receipts with their figures and their curve. */
export class DocumentsLoad {
  readonly #wanted: WantedDocuments;
  readonly #signal: AbortSignal;
  /** The rows on the page stay until others come in their place. */
  #isQuiet: boolean;
  /**
   * The scope this reading was last begun for. It is written on the areas that get drawn, so that
   * they carry whose figures they show.
   */
  #scope = '';
  /**
   * Which areas still show figures of a former reading. Where one does, a failure leaves it in
   * place instead of drawing a placeholder over it.
   */
  #retained = { stats: false, chart: false };
  /**
   * Holds for nothing until a scope has been taken.
   */
  #isCurrent = (): boolean => false;

  constructor(wanted: WantedDocuments, signal: AbortSignal) {
    this.#wanted = wanted;
    this.#signal = signal;
    // Quiet applies only to a page turn or another order, and only when receipts are already
    // loaded. A page turn with no receipts behind it shows the reading message like a first load.
    this.#isQuiet = (wanted.sortOnly || wanted.pageTurn) && state.salesDocumentsData !== null;
  }

  async run(): Promise<void> {
    this.#takeScope();
    // Started before the authorization, so a slow wait there counts towards the patience as well.
    const slow = setTimeout(() => this.#sayIfRetained(retainedTexts.running), patienceMs);
    try {
      if (!(await this.#isAuthorized())) return;
      await readFor(
        salesScope,
        () => this.#readAnew(),
        () => !this.#signal.aborted && state.salesTarget === 'documents',
      );
    } finally {
      clearTimeout(slow);
    }
  }

  async #readAnew(): Promise<void> {
    const before = this.#scope;
    // Taken once more, because the scope may have changed since the run began, and this method may
    // be called again for a new one. The retained areas and the check for being current have to
    // follow it.
    this.#takeScope();
    // What is on the page may be another shop's.
    if (this.#scope !== before) this.#isQuiet = false;
    if (!this.#isQuiet) this.#clearList();
    await this.#read();
  }

  #takeScope(): void {
    this.#scope = salesScope();
    this.#retained = retainResults(this.#scope);
    beginSalesDocumentsPersonnel(this.#scope);
    this.#isCurrent = holdCurrent(
      salesScope,
      () => state.salesDocumentsController,
      () => state.salesTarget,
    );
  }

  /** Answers come and go unseen while another report is on the page: whoever returns by then has to ask for them anew. */
  #isDropped(): boolean {
    if (this.#isCurrent()) return false;
    // If the documents report is still on the page, the answer was overtaken by another scope or
    // controller, and nothing is cancelled from here.
    if (!this.#signal.aborted && state.salesTarget !== 'documents') reportQuery.cancel('documents');
    return true;
  }

  #sayIfRetained(text: string): void {
    const { stats, chart } = this.#retained;
    // Without former figures on the page there is nothing to explain.
    if ((stats || chart) && !this.#signal.aborted) showRetainedStatus(text);
  }

  async #isAuthorized(): Promise<boolean> {
    try {
      await waitForSalesReportAuthorization(this.#signal);
    } catch (error) {
      // Giving up is no failure and gets no message.
      if (this.#signal.aborted || isAbortError(error)) return false;
      const text = failureText(error);
      // In a quiet reading the rows remain, so only the general failure message tells of it.
      if (!this.#isQuiet) {
        showUnread(error);
        if (!this.#retained.chart) renderSalesDailyTrendPlaceholder(text, true);
      }
      showFailure(error);
      this.#sayIfRetained(retainedTexts.interrupted);
      return false;
    }
    // The report may have been left during the wait.
    return !this.#signal.aborted && state.salesTarget === 'documents';
  }

  #clearList(): void {
    state.salesPages.documents = this.#wanted.page;
    // With this emptied, a page turn that comes before new receipts are in won't count as quiet.
    state.salesDocumentsData = null;
    closePages();
    if (!this.#retained.stats) showDocumentStats(null);
    renderSalesDocumentsTableMessage('正在读取销售单据…', 'reading');
  }

  async #read(): Promise<void> {
    let query: URLSearchParams;
    try {
      // Building the query can throw on what the fields contain. Then neither request is sent, and
      // the comparison isn't asked for either.
      query = salesQuery('salesDocuments', this.#wanted.page);
    } catch (error) {
      this.#showFailure(error);
      if (!this.#retained.chart) renderSalesDailyTrendPlaceholder(connectionErrorText(error));
      this.#sayIfRetained(retainedTexts.partly);
      return;
    }
    // Not awaited, since the comparison shows its own progress and failures. Another page or order
    // doesn't touch it, and with unchanged filters the call does nothing.
    if (!this.#isQuiet) void loadSalesPeriodComparison({ skipUnchanged: true });
    // Both methods catch their failures and answer false, so one that fails doesn't cut short the
    // wait for the other.
    const areNew = await Promise.all([this.#readDocuments(query), this.#readTrend(query)]);
    if (!this.#isCurrent()) return;
    const { stats, chart } = this.#retained;
    // Only a part that was retained and not renewed is old. If both were retained and just the
    // receipts fail, this is true by its first half. If nothing was retained, the failed part
    // shows its failure and no old figures need a remark.
    const isPartOld = (stats && !areNew[0]) || (chart && !areNew[1]);
    showRetainedStatus(isPartOld ? retainedTexts.partly : '');
  }

  /** Answers whether the page shows them now. */
  async #readDocuments(query: URLSearchParams): Promise<boolean> {
    // Sorting in place is offered only while the loaded rows stay; after a change of scope the
    // reading is no longer quiet and asks in full.
    const options = { ...reportOptions(this.#signal), sortInPlace: this.#isQuiet && this.#wanted.sortOnly };
    try {
      const reply = await querySortedSalesReport<SalesDocuments>('documents', query, options);
      if (this.#isDropped()) return false;
      renderSalesDocumentsPersonnel(reply, this.#scope);
      // A register that was chosen may be gone: then others are being asked for already.
      if (!this.#isCurrent()) return false;
      this.#show(reply);
      return true;
    } catch (error) {
      if (!this.#isDropped()) this.#showFailure(error);
      return false;
    }
  }

  #show(reply: SalesDocuments): void {
    showDocumentStats(reply.summary);
    const stats = statsArea();
    if (stats) stats.dataset.reportScope = this.#scope;
    renderSalesDocumentsTable(reply);
    state.salesPages.documents = reply.page;
    reportQuery.reveal('documents');
    showPages(reply);
    // Only a page turn moves the view; a new query or order leaves it where the user is.
    if (this.#wanted.pageTurn) scrollSalesPageToStart('documents');
  }

  #showFailure(error: unknown): void {
    if (!this.#isQuiet) {
      showUnread(error);
      if (!this.#retained.stats) statsArea()?.replaceChildren();
    }
    showFailure(error);
  }

  /** The curve is about all pages: turning them leaves it as it is. Answers whether it is up to date. */
  async #readTrend(documentsQuery: URLSearchParams): Promise<boolean> {
    const chart = chartArea();
    // A copy, because the request for the receipts uses the same parameters and needs its page.
    const query = new URLSearchParams(documentsQuery);
    query.delete('page');
    query.delete('page_size');
    // Turning from page 1 to 3 gives the same query once the page is removed, so nothing is asked.
    // Without a chart area there is nothing to be out of date, hence true.
    if (!chart || (this.#isQuiet && this.#retained.chart && chart.dataset.query === String(query))) return true;
    try {
      const trend = await services.api<SalesTrend>(`${salesPaths.dailyTrend}?${query}`, reportOptions(this.#signal));
      if (this.#isDropped()) return false;
      renderSalesDailyTrend(trend);
      // The query is noted only after the drawing, so a failed reading is never mistaken for an
      // up-to-date curve.
      Object.assign(chart.dataset, { reportScope: this.#scope, query: String(query) });
      return true;
    } catch (error) {
      // The curve reports its failure only in its own place, and a retained curve stays; the
      // status line then says that part of the page is old.
      if (!this.#isDropped() && !this.#retained.chart) renderSalesDailyTrendPlaceholder(failureText(error), true);
      return false;
    }
  }
}
