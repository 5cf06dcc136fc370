import { salesPaths } from '../../../contract/sales';
import { services } from '../../core/services';

/** While the page still looks for its way to the shop's database, a report would only fail. */
export async function waitForSalesReportAuthorization(signal?: AbortSignal): Promise<void> {
  const guard = services.databaseReadGuard;
  const options = { signal };
  if (guard.applies(salesPaths.documents, options)) await guard.beforeRead(salesPaths.documents, options);
}
