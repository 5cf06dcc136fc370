/*
 * Serves a month's tax figures from two sources. What was sold is asked of the store through
 * `ask`; what somebody entered is read and written directly in the database that this server
 * holds. The month view joins both, while the routes for entries do without `ask`. Either way in
 * checks the view_sales right.
 */
import type { Database } from 'better-sqlite3';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { combineTaxInvoiceParts } from '../../../client/sales/tax/comparison';
import {
  salesPaths,
  type TaxInbound,
  type TaxInput,
  type TaxInvoiceMonth,
  type TaxOutput,
  type TaxTrend,
} from '../../../contract/sales';
import type { Month } from '../../../contract/values';
import { fieldsOf } from '../../requests/input';
import { missingRight, requireHost, requireStoreAccess, rightsOfRequest } from '../../rights/store-access';
import { readMonth, saveTaxInput, taxInputOf } from './input';
import { taxedDays } from './output';

export function taxRoutes(app: FastifyInstance): void {
  const { shop } = app;
  const { arcaUrl } = shop.settings;

  // Without an ARCA address the reply still has `arca`, but as an empty object.
  const inputOf = (db: Database, month: Month): TaxInput => ({
    ...taxedDays(month, shop.now()),
    inbound: taxInputOf(db, month),
    arca: arcaUrl ? { sign_in_url: arcaUrl } : {},
  });
  const outputOf = (request: FastifyRequest): Promise<TaxOutput> => {
    const { ask } = requireStoreAccess(request, 'view_sales');
    return ask('taxOutput', { month: readMonth(fieldsOf(request.params)), now: shop.now() });
  };

  app.get(`${salesPaths.taxMonths}:month`, async (request): Promise<TaxInvoiceMonth> => {
    // The entries are looked up for the month that the output names, so both halves of the
    // comparison cover the same one.
    const output = await outputOf(request);
    return combineTaxInvoiceParts(output, inputOf(entriesOf(request), output.month));
  });

  app.get(`${salesPaths.taxOutput}:month`, outputOf);

  app.get(`${salesPaths.taxInput}:month`, (request): TaxInput => {
    return inputOf(entriesOf(request), readMonth(fieldsOf(request.params)));
  });

  app.put(salesPaths.saveTaxInput, (request): TaxInbound | null => {
    return saveTaxInput(entriesOf(request), fieldsOf(request.body), shop.now());
  });

  for (const path of [salesPaths.taxTrend, salesPaths.taxTrendLan])
    app.get(path, (request): Promise<TaxTrend> => {
      return requireStoreAccess(request, 'view_sales').ask('taxTrend', shop.now());
    });
}

/** The server keeps what was entered, also while it doesn't reach the store's computer. */
function entriesOf(request: FastifyRequest): Database {
  const { rights } = rightsOfRequest(request);
  // Entries don't pass through requireStoreAccess, so the right has to be checked here, before the
  // database is handed out.
  if (!rights.permissions.includes('view_sales')) throw missingRight();
  const { shop, servedBy } = request.server;
  // This further check applies only where the server runs as 'host'.
  if (servedBy === 'host') requireHost(request, rights.resource);
  return shop.stores.of(rights.resource.id);
}
