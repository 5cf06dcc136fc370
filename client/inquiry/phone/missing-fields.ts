import { editorPaths, type PosProduct } from '../../../contract/editor';
import type { InquiryRow } from '../../../contract/inquiry';
import { holdCurrent } from '../../core/current';
import { isAndroidInquiryClient, isAndroidOfflineProductLookup } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { isMissing } from '../../core/values/missing-value';
import { currentTablePreferences } from '../columns/preferences-store';
import { filledInLater } from '../filled-in-later';
import { renderedMarketRows } from '../rows/rows';
import type { AndroidInquiryFieldCache } from '../services';

/**
 * The phone's cards can show prices and suppliers that its lists lack. They are read for the products on screen, one by
 * one, and each once.
 */

type Values = Partial<Pick<InquiryRow, (typeof filledInLater)[number]>>;

const mostReaders = 4;
let readers = 0;

function androidInquiryFieldScope(): string {
  const { androidCatalogGeneration = 0, databaseAccessSession } = state;
  return [services.posProductMetadataCacheKey(), androidCatalogGeneration, databaseAccessSession?.expires_at].join('|');
}

function fieldCache(): AndroidInquiryFieldCache {
  const scope = androidInquiryFieldScope();
  if (state.androidInquiryFieldCache?.scope !== scope) {
    state.androidInquiryFieldCache = { scope, rows: new Map(), pending: new Set() };
  }
  return state.androidInquiryFieldCache;
}

/** A product that was changed since is read anew. */
const keyOf = ({ barcode, source_updated_at }: InquiryRow): string => `${barcode}|${source_updated_at ?? ''}`;

function mayRead(): boolean {
  return (
    isAndroidInquiryClient() &&
    !isAndroidOfflineProductLookup() &&
    (!state.androidCatalogPreview || services.canPreviewAndroidCatalogBackup()) &&
    services.canUseSelectedDatabaseRead()
  );
}

/** The products on screen that lack something which their cards show. */
function incompleteRows(): InquiryRow[] {
  const shown = new Set<string>(currentTablePreferences().columns.flatMap(({ key, visible }) => (visible ? key : [])));
  const wanted = filledInLater.filter((field) => shown.has(field));
  if (wanted.length === 0) return [];
  const { marketDisplayRows: rows } = state;
  const drawn = new Set(renderedMarketRows().map(({ dataset }) => dataset.barcode));
  const first = rows.findIndex(({ barcode }) => drawn.has(String(barcode)));
  const onScreen = first < 0 ? [] : rows.slice(first, first + drawn.size);
  return onScreen.filter((row) => wanted.some((field) => isMissing(row[field])));
}

/** True when the product has learned something. What it says itself stays. */
function fill(row: InquiryRow, values: Values): boolean {
  const learned = filledInLater.filter((field) => isMissing(row[field]) && !isMissing(values[field]));
  for (const field of learned) Object.assign(row, { [field]: values[field] });
  return learned.length > 0;
}

async function readValues(barcode: string): Promise<Values | null> {
  const path = editorPaths.product + encodeURIComponent(barcode);
  const product = state.androidCatalogPreview
    ? services.readOfflineProductBackup(barcode, { preview: true })
    : await services.api<PosProduct | null>(path, { preserveDatabaseSessionOnForbidden: true });
  if (!product || String(product.barcode) !== barcode) return null;
  return Object.fromEntries(filledInLater.map((field) => [field, product[field]]));
}

export async function enrichAndroidInquiryFields(): Promise<void> {
  if (!mayRead()) return;
  const cache = fieldCache();
  const isSameScope = holdCurrent(androidInquiryFieldScope);
  const isSameDatabase = holdCurrent(() => services.posProductMetadataCacheKey());
  const isCurrent = (): boolean => isSameScope() && mayRead();
  const asked = new Set<string>();
  const isUnread = (row: InquiryRow): boolean =>
    ![cache.rows, cache.pending, asked].some((known) => known.has(keyOf(row)));
  let hasLearned = false;

  /** Goes on as long as there is something to read on screen, wherever the user has scrolled by then. */
  const readOn = async (): Promise<void> => {
    for (let row = incompleteRows().find(isUnread); row && isCurrent(); row = incompleteRows().find(isUnread)) {
      const key = keyOf(row);
      asked.add(key);
      cache.pending.add(key);
      // One that can't be read isn't asked for again under the same conditions.
      const values = await readValues(String(row.barcode)).catch(() => ({}));
      cache.pending.delete(key);
      if (!values || !isCurrent()) continue;
      cache.rows.set(key, values);
      hasLearned = fill(row, values) || hasLearned;
    }
  };

  const rows = incompleteRows();
  for (const row of rows) hasLearned = fill(row, cache.rows.get(keyOf(row)) ?? {}) || hasLearned;
  const reads: Promise<void>[] = [];
  for (; readers < mostReaders && rows.some(isUnread); readers += 1) {
    reads.push(
      readOn().finally(() => {
        readers -= 1;
      }),
    );
  }
  await Promise.all(reads);
  // The access was renewed under the reads, and what they brought was dropped.
  if (reads.length > 0 && !isSameScope() && isSameDatabase()) return enrichAndroidInquiryFields();
  if (hasLearned && isCurrent()) services.renderMarketSearchRows();
}
