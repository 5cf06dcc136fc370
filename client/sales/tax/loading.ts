import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { salesScope } from '../session/scope';
import { chosenTaxMonth, setTaxInvoiceMonth, taxMonthRange } from './month';
import { requestTaxInvoicesWithFreshAuthorization } from './requests';
import { renderTaxInvoiceData, showTaxFailure, showTaxReading } from './showing';

/** Reads the chosen month. */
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
  try {
    const record = await requestTaxInvoicesWithFreshAuthorization(month);
    if (!isNewest()) return;
    if (!isSameScope()) return showTaxFailure(month, '门店或连接已经切换，请再次查询。');
    renderTaxInvoiceData(record);
    window.VarnoReportQuery?.reveal('tax');
  } catch (error) {
    if (!isNewest()) return;
    const message = connectionErrorText(error);
    showTaxFailure(month, message);
    if (isSameScope()) services.notice(message, true);
  } finally {
    query?.end();
  }
}
