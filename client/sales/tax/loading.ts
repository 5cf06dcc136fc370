import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { salesScope } from '../session/scope';
import { chosenTaxMonth, setTaxInvoiceMonth, taxMonthRange } from './month';
import { requestTaxInvoicesWithFreshAuthorization } from './requests';
import { renderTaxInvoiceData, showTaxFailure, showTaxReading } from './showing';

/** Reads the chosen month; anew, when the page has come to another shop or found another way to it meanwhile. */
export async function loadTaxInvoices(): Promise<void> {
  const query = window.VarnoReportQuery?.begin('tax', [], salesScope());
  if (query?.duplicate) return query.promise;
  const isSameScope = holdCurrent(salesScope);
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
  if (!isSameScope()) return loadTaxInvoices();
  if (reply.status === 'fulfilled') {
    renderTaxInvoiceData(reply.value);
    window.VarnoReportQuery?.reveal('tax');
  } else {
    const message = connectionErrorText(reply.reason);
    showTaxFailure(month, message);
    services.notice(message, true);
  }
}
