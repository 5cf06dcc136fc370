/*
 * Reads the tax trend and draws it into its chart, at most once for each pair of month and shop.
 * `scope` names the pair last asked for, while the data and the loading flag lie in the shared
 * state; together they decide whether a call redraws, waits or reads. After the answer the scope
 * is compared again, so that a late reply is not drawn for another shop.
 */
import { salesPaths, type TaxTrend } from '../../../contract/sales';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { showUnread } from '../../ui/look/unread';
import { localMonthKey } from '../session/dates';
import { salesScope } from '../session/scope';
import { isOnLan, taxDatabaseHeaders, withFreshAuthorization } from '../tax/requests';
import { taxTrendPicture } from './picture';

/** Whose taxes are known, or on their way, and since which month. */
let scope = '';

const presentScope = (): string => `${localMonthKey()}|${salesScope()}`;

const chart = (): HTMLElement | null => $('#taxInvoiceTrendChart');

/**
 * Builds its headers on each call: when withFreshAuthorization asks a second time, they come from
 * the session that is current by then.
 */
function requestTaxInvoiceTrend(): Promise<TaxTrend> {
  const preserving = { preserveDatabaseSessionOnForbidden: true };
  return isOnLan()
    ? services.api<TaxTrend>(salesPaths.taxTrendLan, preserving)
    : services.api<TaxTrend>(salesPaths.taxTrend, { headers: taxDatabaseHeaders(), ...preserving });
}

function renderTaxInvoiceTrend(trend: TaxTrend): void {
  state.taxInvoiceTrendData = trend;
  const picture = trend.points.length > 0 ? taxTrendPicture(trend.points) : blank('blank', '最近12个月没有收银税票');
  setHtml(chart(), picture);
}

/** Reads the year once for each shop and month; anew, when the page has come to another one meanwhile. */
export async function loadTaxInvoiceTrend(): Promise<void> {
  const asked = presentScope();
  // A known scope with neither data nor a read under way means that the last read failed, so the
  // call goes on and reads again.
  const isKnown = scope === asked;
  if (isKnown && state.taxInvoiceTrendData) return renderTaxInvoiceTrend(state.taxInvoiceTrendData);
  if (isKnown && state.taxInvoiceTrendLoading) return;
  scope = asked;
  state.taxInvoiceTrendData = null;
  state.taxInvoiceTrendLoading = true;
  setHtml(chart(), html`<p class="note" role="status">正在读取一年内的缴税金额…</p>`);
  // Settled rather than thrown, so that a failure passes the same two checks as an answer.
  const [reply] = await Promise.allSettled([withFreshAuthorization(requestTaxInvoiceTrend)]);
  // A read for another shop has taken this one's place.
  if (scope !== asked) return;
  state.taxInvoiceTrendLoading = false;
  // The page has moved on, but nobody has asked for the new scope yet; `scope` still holds the old
  // one, so this call reads afresh.
  if (presentScope() !== asked) return loadTaxInvoiceTrend();
  if (reply.status === 'fulfilled') renderTaxInvoiceTrend(reply.value);
  else showUnread(chart(), '没能读取一年内的缴税金额', reply.reason, loadTaxInvoiceTrend);
}
