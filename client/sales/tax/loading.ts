import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { answersHold } from '../../core/sessions/product-place';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { salesScope } from '../session/scope';
import { chosenTaxMonth, setTaxInvoiceMonth, taxMonthRange } from './month';
import { requestTaxInvoicesWithFreshAuthorization } from './requests';
import { renderTaxInvoiceData, showTaxFailure, showTaxReading } from './showing';
import { drawBesideTyped, forgetTyped } from './typing';

/**
 * Reads the chosen month; anew, when the page has come to another shop or found another way to it meanwhile. With
 * `keepsTyped`, what was typed shortly before is meant for it too.
 */
export async function loadTaxInvoices({ keepsTyped = false } = {}): Promise<void> {
  const query = window.VarnoReportQuery?.begin('tax', [], salesScope());
  if (query?.duplicate) return query.promise;
  if (!keepsTyped) forgetTyped();
  const scope = salesScope();
  const isNewest = (): boolean => query?.isCurrent() ?? true;
  const month = chosenTaxMonth();
  setTaxInvoiceMonth(month, taxMonthRange(month));
  showTaxReading(month);
  // After a change of shops it would still show the former one's.
  if ($<HTMLDetailsElement>('#taxInvoiceTrendDetails')?.open) void services.loadTaxInvoiceTrend();
  const [reply] = await Promise.allSettled([requestTaxInvoicesWithFreshAuthorization(month)]);
  const isWanted = isNewest();
  query?.end();
  if (!isWanted) return;
  if (scope !== salesScope()) return loadTaxInvoices({ keepsTyped: answersHold(scope, salesScope()) });
  if (reply.status === 'fulfilled') {
    const { value } = reply;
    drawBesideTyped(() => renderTaxInvoiceData(value));
    window.VarnoReportQuery?.reveal('tax');
  } else {
    const message = connectionErrorText(reply.reason);
    showTaxFailure(month, message);
    readAgainOnceConnected($('#outboundTaxTotals'), reply.reason, () => loadTaxInvoices({ keepsTyped: true }));
    services.notice(message, true);
  }
}
