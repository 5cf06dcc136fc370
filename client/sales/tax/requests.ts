import { headers } from '../../../contract/core';
import { foreignGrant, staleGrant } from '../../../contract/database';
import { salesPaths, type TaxInput, type TaxInvoiceMonth, type TaxOutput } from '../../../contract/sales';
import type { Month } from '../../../contract/values';
import { isAccessLost } from '../../core/connection-errors';
import { isRefusedAs } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { waitForSalesReportAuthorization } from '../session/authorization';
import { combineTaxInvoiceParts } from './comparison';

export const isOnLan = (): boolean => state.databaseConnection?.mode === 'lan';

/** The tax entries are the server's own: nothing else tells it under which access they are asked for. */
export function taxDatabaseHeaders(): Record<string, string> {
  const session = state.databaseAccessSession;
  if (!session) return {};
  return { [headers.databaseAccess]: session.access_token, [headers.databaseResource]: String(session.resource_id) };
}

async function requestTaxInvoices(month: Month): Promise<TaxInvoiceMonth> {
  const asked = encodeURIComponent(month);
  const preserving = { preserveDatabaseSessionOnForbidden: true };
  if (!isOnLan()) {
    const options = { headers: taxDatabaseHeaders(), ...preserving };
    return services.api<TaxInvoiceMonth>(salesPaths.taxMonths + asked, options);
  }
  const [output, input] = await Promise.all([
    services.api<TaxOutput>(salesPaths.taxOutput + asked, preserving),
    services.api<TaxInput>(salesPaths.taxInput + asked),
  ]);
  return combineTaxInvoiceParts(output, input);
}

const isAccessOutdated = (error: unknown): boolean =>
  isAccessLost(error) || [staleGrant, foreignGrant].some((refusal) => isRefusedAs(error, refusal));

/**
 * Asks once the page has found its way to the shop, and once more under a new access where the old one has run out, or
 * belongs to another shop by now.
 */
export async function withFreshAuthorization<Reply>(request: () => Promise<Reply>): Promise<Reply> {
  await waitForSalesReportAuthorization();
  try {
    return await request();
  } catch (error) {
    if (!isAccessOutdated(error) || !state.databaseAccess) throw error;
    state.databaseAccessSession = null;
    await services.syncSelectedDatabaseConnection(state.databaseAccess, { force: true });
    return request();
  }
}

export const requestTaxInvoicesWithFreshAuthorization = (month: Month): Promise<TaxInvoiceMonth> =>
  withFreshAuthorization(() => requestTaxInvoices(month));
