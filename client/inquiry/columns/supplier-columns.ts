import type { InquiryRow, SupplierRelations } from '../../../contract/inquiry';
import { purchasePaths } from '../../../contract/purchase';
import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { ownField, type RowReader } from '../../ui/columns/row-order';
import { currentTablePreferences } from './preferences-store';
import { supplierTexts } from './supplier-columns-texts';

/**
 * Who supplies a product, and under which code, isn't part of the lists that the inquiry reads. Once a column shows it,
 * the links of the whole shop are read together and joined to the rows.
 */

const freshForMs = 60_000;
const pauseAfterFailureMs = 30_000;

const inquirySupplierColumnCache = {
  /** What the links belong to; empty at first. */
  key: '',
  rows: new Map<string, Pick<InquiryRow, 'supplier_name' | 'supplier_item_code'>>(),
  pending: null as Promise<void> | null,
  loadedAt: 0,
  retryAt: 0,
};

function inquirySupplierColumnScope(): string {
  return [services.posProductMetadataCacheKey(), chosenStoreId(), currentUser()?.id ?? ''].join('|');
}

/** Reads cells. Make one for each redraw: it asks only once whether the links still belong to what is shown. */
export function inquiryCellReader(): RowReader {
  const { key: scope, rows } = inquirySupplierColumnCache;
  const links = rows.size > 0 && scope === inquirySupplierColumnScope() ? rows : null;
  return (row, key) => {
    if (key !== 'supplier_name' && key !== 'supplier_item_code') return ownField(row, key);
    const barcode = links && 'barcode' in row ? String(row.barcode) : '';
    return links?.get(barcode)?.[key] ?? ownField(row, key) ?? '';
  };
}

/** On the relay, while the phone shows its own copy or waits for the catalogue, the rows' own values must do. */
function waitsForCatalogue(): boolean {
  if (state.databaseConnection?.mode !== 'remote') return false;
  return state.androidCatalogPreview === true || (isAndroidFullCatalogMode() && !services.androidCatalogAvailable());
}

function mayReadLinks(): boolean {
  if (!services.canUseSelectedDatabaseRead()) return false;
  const resource = services.inquiryStoreDatabaseResource();
  const isConnected = String(resource?.id) === String(state.databaseConnection?.resource_id);
  return !resource || isConnected || services.localLegacyConnection() !== null;
}

const showsSuppliers = (): boolean =>
  currentTablePreferences().columns.some(
    ({ key, visible }) => visible && (key === 'supplier_name' || key === 'supplier_item_code'),
  );

/** Asked at every redraw: reads the links when they are missing or old. */
export async function ensureInquirySupplierColumns(): Promise<void> {
  const cache = inquirySupplierColumnCache;
  if (waitsForCatalogue()) {
    cache.rows = new Map();
    return;
  }
  if (!showsSuppliers()) return;
  const scope = inquirySupplierColumnScope();
  if (scope !== cache.key) {
    Object.assign(cache, { key: scope, rows: new Map(), pending: null, loadedAt: 0, retryAt: 0 });
  }
  if (!mayReadLinks()) {
    Object.assign(cache, { rows: new Map(), loadedAt: 0 });
    return;
  }
  if (cache.pending) return cache.pending;
  const now = Date.now();
  if (now - cache.loadedAt < freshForMs || now < cache.retryAt) return;
  const read = readLinks(scope).finally(() => {
    if (cache.pending === read) cache.pending = null;
  });
  cache.pending = read;
  await read;
}

async function readLinks(scope: string): Promise<void> {
  const cache = inquirySupplierColumnCache;
  const isCurrent = (): boolean => cache.key === scope && inquirySupplierColumnScope() === scope;
  try {
    const reply = await services.api<SupplierRelations>(`${purchasePaths.suppliers}?catalog_relations=true`);
    if (!isCurrent()) return;
    if (!Array.isArray(reply?.relations)) throw new Error('资料不完整');
    Object.assign(cache, { rows: supplierTexts(reply.relations), loadedAt: Date.now(), retryAt: 0 });
    services.renderMarketSearchRows();
  } catch (error) {
    if (!isCurrent()) return;
    cache.retryAt = Date.now() + pauseAfterFailureMs;
    services.notice(`供应商资料没有读取成功：${connectionErrorText(error)}`, true);
  }
}
