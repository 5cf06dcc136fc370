import { type CheckoutCatalog, checkoutPaths, mostNamedProducts } from '../../../contract/checkout';
import { databaseChangeEvent, streamConnectionEvent } from '../../core/host/change-stream';
import { isRecord } from '../../core/json-record';
import { checkoutApi } from '../session/request';
import { currentCheckoutScope, scopeIdentityKey } from '../session/scope';
import { checkout } from '../state';
import { persistChanges } from './kept';
import { renderCatalogStatus } from './status';
import { inTurn } from './turns';

/** A price or an offer that was changed elsewhere reaches an open till by itself; only what has changed is read again. */

const changed = new Set<string>();
let areOffersChanged = false;
let isOutdated = false;
/** The database of whose changes the page hears now, and since the catalogue was asked for. */
let [heard, heardSinceReading] = ['', ''];

/** Whether the products in use are as new as those in the shop. */
export const hearsEveryChange = (): boolean =>
  heard !== '' && heard === heardSinceReading && heard === currentCheckoutScope().resource_id && !isOutdated;

/** From here on changes may be missing in the catalogue that is being read. */
export function beginCatalogueReading(): void {
  changed.clear();
  areOffersChanged = false;
  isOutdated = false;
  heardSinceReading = heard;
}

/** The catalogue couldn't be read: the next one who asks reads it whole. */
export function missCatalogue(): void {
  isOutdated = true;
}

export const isCatalogueMissed = (): boolean => isOutdated;

export function followAnnouncedChanges(readAll: () => Promise<unknown>): void {
  document.addEventListener(databaseChangeEvent, (event) => {
    note(event instanceof CustomEvent ? event.detail : null);
    // Before its first opening the till has nothing that could be outdated.
    if (checkout.activated) void inTurn(readChanges).then(() => isOutdated && readAll());
  });
  window.addEventListener(streamConnectionEvent, (event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : null;
    heard = isRecord(detail) && detail.connected === true ? String(detail.resourceId ?? '') : '';
  });
}

function note(change: unknown): void {
  const { kind, barcode } = isRecord(change) ? change : {};
  if (kind === 'sales' || kind === 'categories' || kind === 'suppliers') return;
  if (barcode) changed.add(String(barcode));
  else if (kind === 'promotions') areOffersChanged = true;
  else isOutdated = true;
}

async function readChanges(): Promise<void> {
  if (changed.size > mostNamedProducts || !checkout.catalog) isOutdated = true;
  if (isOutdated || (changed.size === 0 && !areOffersChanged)) return;
  const barcodes = [...changed];
  changed.clear();
  areOffersChanged = false;
  const scope = currentCheckoutScope();
  try {
    const path = `${checkoutPaths.catalog}?barcodes=${encodeURIComponent(barcodes.join())}`;
    const news = await checkoutApi<CheckoutCatalog>(path);
    if (scopeIdentityKey() === scopeIdentityKey(scope)) await takeOver(news, barcodes);
  } catch {
    missCatalogue();
  }
}

async function takeOver(news: CheckoutCatalog, asked: readonly string[]): Promise<void> {
  const { products, ...header } = news;
  for (const product of products) checkout.products.set(product.barcode, product);
  const found = new Set(products.map(({ barcode }) => barcode));
  const gone = asked.filter((barcode) => !found.has(barcode));
  for (const barcode of gone) checkout.products.delete(barcode);
  checkout.catalog = { ...checkout.catalog, ...header, cached_at: new Date().toISOString() };
  renderCatalogStatus();
  await persistChanges(news, gone, currentCheckoutScope());
}
