import { salesPaths, type TaxTrend } from '../../../contract/sales';
import { connectionErrorText } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { salesScope } from '../session/scope';
import { isOnLan, taxDatabaseHeaders, withFreshAuthorization } from '../tax/requests';
import { taxTrendPicture } from './picture';

/** Whose taxes are known, or on their way. */
let scope = '';

const chart = (): HTMLElement | null => $('#taxInvoiceTrendChart');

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

/** Reads the year once for each shop. */
export async function loadTaxInvoiceTrend(): Promise<void> {
  const asked = salesScope();
  const isSameShop = scope === asked;
  if (isSameShop && state.taxInvoiceTrendData) return renderTaxInvoiceTrend(state.taxInvoiceTrendData);
  if (isSameShop && state.taxInvoiceTrendLoading) return;
  scope = asked;
  state.taxInvoiceTrendData = null;
  state.taxInvoiceTrendLoading = true;
  setHtml(chart(), html`<p class="note" role="status">正在读取一年内的缴税金额…</p>`);
  // A later read for another shop has taken this one's place.
  const isNewest = (): boolean => scope === asked;
  try {
    const trend = await withFreshAuthorization(requestTaxInvoiceTrend);
    if (!isNewest()) return;
    if (salesScope() === asked) renderTaxInvoiceTrend(trend);
    else setHtml(chart(), html`<p class="note" role="status">门店或连接已经切换，请再次展开。</p>`);
  } catch (error) {
    if (isNewest()) setHtml(chart(), blank('failed', '没能读取一年内的缴税金额', connectionErrorText(error)));
  } finally {
    if (isNewest()) state.taxInvoiceTrendLoading = false;
  }
}
