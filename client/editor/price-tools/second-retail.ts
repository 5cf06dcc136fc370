/*
 * Asks the service for an exchange-rate price for the product in the editor and fills the panel's
 * figures with the reply. A calculation first checks the feature, the form's mode and whether the
 * product is loaded, then sends one request with a time limit. The abort controller marks a read
 * under way and keeps a second one from starting. The request number tells a finished read whether
 * a reset came in between; if so, it leaves the panel alone. A reset aborts the read, empties the
 * figures and makes room for the next.
 */
import { type ExchangeRatePrice, editorPaths, productParts } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { money } from '../../ui/numbers/amounts';
import {
  displaySecondRetailChange,
  displaySecondRetailDate,
  displaySecondRetailRate,
  displaySecondRetailUsd,
} from './second-retail-texts';

/** What the retail price would be today, had it followed the dollar since its last change. */

const readTimeout = 45_000;
const notAllowed = '当前账号没有开通汇率参考，请联系店主。';

/**
 * Raised by each reset and by each read that starts.
 */
let posSecondRetailRequestId = 0;
/**
 * Not null exactly while a current read is under way, so it serves as the lock as well as the
 * means to abort.
 */
let posSecondRetailAbortController: AbortController | null = null;

/**
 * Only an explicit false forbids it. Before the dashboard is there, the feature counts as allowed.
 */
const secondRetailFeatureAllowed = (): boolean => state.dashboard?.features?.second_retail_suggestion !== false;

function showStatus(text: string): void {
  $('#posSecondRetailStatus')?.replaceChildren(text);
}

/**
 * Writes the refusal but never clears the line, so other messages survive when the feature is
 * allowed.
 */
function updateSecondRetailPermission(): void {
  if (!secondRetailFeatureAllowed()) showStatus(notAllowed);
}

function allowRefresh(allowed: boolean): void {
  const button = $<HTMLButtonElement>('#refreshSecondRetailToday');
  if (button) button.disabled = !allowed;
}

/** Each output's name and text; without a reply all of them are empty. */
function renderFigures(reply: ExchangeRatePrice | null): void {
  const figures = {
    Value: reply && money(reply.reference_price),
    Current: reply && money(reply.retail_price),
    Date: reply && displaySecondRetailDate(reply.price_changed_at),
    HistoricalDate: reply && displaySecondRetailDate(reply.historical_rate_on),
    HistoricalRate: reply && displaySecondRetailRate(reply.historical_rate),
    UsdValue: reply && displaySecondRetailUsd(reply.usd_amount),
    TodayRate: reply && displaySecondRetailRate(reply.today_rate),
    Change: reply && displaySecondRetailChange(reply.change_percent),
  };
  // The keys above are the endings of the outputs' ids: `UsdValue` fills #posSecondRetailUsdValue.
  // Renaming one means renaming the other.
  for (const [name, text] of Object.entries(figures)) $(`#posSecondRetail${name}`)?.replaceChildren(text ?? '—');
  $('#posSecondRetailResult')?.classList.toggle('hidden', !reply);
}

function resetSecondRetailSuggestion(): void {
  // Makes the read under way outdated, so that its abort isn't reported as a failure and its
  // cleanup doesn't touch a later read.
  posSecondRetailRequestId += 1;
  posSecondRetailAbortController?.abort();
  posSecondRetailAbortController = null;
  allowRefresh(true);
  renderFigures(null);
  showStatus('');
  // Comes after the status was emptied, or the refusal would be wiped at once.
  services.updateSecondRetailPermission();
}

/**
 * The controller belongs to the caller, so a reset can end the request as well as the time limit
 * here.
 */
function readSuggestion(barcode: string, refresh: boolean, controller: AbortController): Promise<ExchangeRatePrice> {
  const path = `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.exchangeRatePrice}`;
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      // Rejects before aborting: a promise settles once, so the user reads about the 45 seconds
      // and not about an aborted request.
      reject(new Error('查询超过 45 秒没有结果。'));
      controller.abort();
    }, readTimeout);
    // The timer is cleared on either outcome, or it would abort a request long since finished.
    services
      .api<ExchangeRatePrice>(refresh ? `${path}?refresh=true` : path, {
        preserveDatabaseSessionOnForbidden: true,
        transientRetry: true,
        signal: controller.signal,
      })
      .then(resolve, reject)
      .finally(() => clearTimeout(timer));
  });
}

function showFailure(error: unknown, refresh: boolean): void {
  const status = $('#posSecondRetailStatus');
  setHtml(
    status,
    html`汇率参考没有读到：${connectionErrorText(error)} <button class="key dense" type="button">重试</button>`,
  );
  // The new button gets its own listener, and a failed refresh is repeated as a refresh.
  status?.querySelector('button')?.addEventListener('click', () => {
    void services.calculateSecondRetailSuggestion(refresh);
  });
}

/** With `refresh` the service reads today's rate anew. */
async function calculateSecondRetailSuggestion(refresh = false): Promise<void> {
  if (!secondRetailFeatureAllowed()) {
    services.notice(notAllowed, true);
    services.updateSecondRetailPermission();
    return;
  }
  const { barcode, mode, productLoaded } = editorForm()?.dataset ?? {};
  // Calls during a read are dropped, not queued, and that holds for a refresh too.
  if (!barcode || mode !== 'edit' || posSecondRetailAbortController) return;
  // The panel stays open with this message, and the calculation is called again once the form
  // reports the product as verified.
  if (productLoaded !== 'true') {
    showStatus('商品资料核对完，才能计算汇率参考');
    return;
  }
  posSecondRetailRequestId += 1;
  // Taken after the number was raised, so it stands for this read. A later reset makes it false.
  const isCurrent = holdCurrent(() => posSecondRetailRequestId);
  const controller = new AbortController();
  posSecondRetailAbortController = controller;
  allowRefresh(false);
  showStatus(refresh ? '正在刷新今日汇率…' : '正在计算汇率参考…');
  try {
    const reply = await readSuggestion(barcode, refresh, controller);
    // The block under `finally` still runs after this return and makes the same check.
    if (!isCurrent()) return;
    renderFigures(reply);
    showStatus('');
  } catch (error) {
    if (isCurrent()) showFailure(error, refresh);
  } finally {
    // After a reset the controller may already be that of a newer read. Clearing it here would let
    // a third one start beside it.
    if (isCurrent()) {
      posSecondRetailAbortController = null;
      allowRefresh(true);
      // The feature may have been withdrawn during the read. In that case the refusal replaces the
      // status.
      services.updateSecondRetailPermission();
    }
  }
}

export function startSecondRetail(): void {
  provide({ calculateSecondRetailSuggestion, resetSecondRetailSuggestion, updateSecondRetailPermission });
  $('#refreshSecondRetailToday')?.addEventListener('click', () => {
    void services.calculateSecondRetailSuggestion(true);
  });
}
