import { purchasePaths } from '../../../contract/purchase';
import type { CatalogWrite } from '../../../contract/suppliers';
import type { ApiOptions } from '../../core/requests/options';
import { services } from '../../core/services';
import { productPlace } from '../../core/sessions/product-place';
import type { SupplierCatalogContext } from '../services';

/** One opening of the dialog: the shop and the supplier that it was opened for, and what it has been told since. */
export interface CatalogRun extends Readonly<SupplierCatalogContext> {
  /** Raised by every reading of the list: only the newest counts. */
  loadToken: number;
  /** The database can fill in codes and leave the products' save times as they are. */
  preserveProductTime: boolean;
  pauseRequested: boolean;
}

/** What is going on; no run while the dialog is closed. */
export const catalogs: { run: CatalogRun | null; isBusy: boolean } = { run: null, isBusy: false };

const messages = {
  scope: '供应商列表已经切换或关闭，操作已停止。',
  otherStore: '商品数据库已经变化，操作已停止。',
};

/** The suppliers can be changed, and their database has tables. */
export const canOpenCatalogs = ({ valid, canManage, resource, catalogVersion }: SupplierCatalogContext): boolean =>
  valid && canManage && resource !== '' && catalogVersion > 0;

export const catalogContext = (): SupplierCatalogContext | undefined => window.VarnoSupplierDirectory?.catalogContext();

export function beginRun(context: SupplierCatalogContext, target: SupplierCatalogContext['target']): CatalogRun {
  const run = { ...context, target, loadToken: 0, preserveProductTime: false, pauseRequested: false };
  catalogs.run = run;
  return run;
}

/** The dialog is still open, and the suppliers below it are those that it was opened for, whatever way leads to them. */
export function isCurrentRun(run: CatalogRun): boolean {
  const context = catalogContext();
  return (
    run === catalogs.run &&
    context !== undefined &&
    context.valid &&
    context.canManage &&
    productPlace(context.key) === productPlace(run.key) &&
    context.resource === run.resource
  );
}

export function requireCurrentRun(run: CatalogRun): void {
  if (!isCurrentRun(run)) throw new Error(messages.scope);
}

async function ask<Reply>(run: CatalogRun, path: string, options: ApiOptions): Promise<Reply> {
  requireCurrentRun(run);
  const reply = await services.api<Reply & { resource: string }>(path, options);
  requireCurrentRun(run);
  if (reply?.resource !== run.resource) throw new Error(messages.otherStore);
  return reply;
}

const hasPackages = ({ catalogVersion }: CatalogRun): boolean => catalogVersion >= 2;

export function readSources<Reply>(run: CatalogRun): Promise<Reply> {
  const query = new URLSearchParams({ catalog_action: 'sources', resource: run.resource });
  if (hasPackages(run)) query.set('catalog_schema_version', '2');
  return ask(run, `${purchasePaths.supplierCatalogs}?${query}`, { preserveDatabaseSessionOnForbidden: true });
}

type Action = CatalogWrite extends infer Each ? (Each extends unknown ? Omit<Each, 'resource'> : never) : never;

export function sendAction<Reply>(run: CatalogRun, action: Action): Promise<Reply> {
  const body = { ...action, resource: run.resource, ...(hasPackages(run) && { catalog_schema_version: 2 }) };
  return ask(run, purchasePaths.supplierCatalogs, {
    method: 'POST',
    json: body,
    preserveDatabaseSessionOnForbidden: true,
  });
}
