import { databaseChangeEvent, streamConnectionEvent } from '../../core/host/change-stream';
import { isRecord } from '../../core/json-record';

/**
 * What has changed in the store's database since the desktop read its whole list. Most changes name their product; then
 * it alone is read again, not tens of thousands.
 */

/** More products than this are read faster with all others. */
const mostProducts = 50;

let changed = new Set<string>();
let isOutdated = false;
/** The database of whose changes the page hears now. */
let heard = '';
/** The database of whose changes it has heard since the list was read. After a break the stream tells what was missed. */
let heardSinceReading = '';

export function startAnnouncedChanges(): void {
  document.addEventListener(databaseChangeEvent, (event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : null;
    // No list of products shows its activities.
    if (isRecord(detail) && detail.kind === 'promotions') return;
    const barcode = isRecord(detail) ? String(detail.barcode ?? '') : '';
    if (barcode) changed.add(barcode);
    else isOutdated = true;
  });
  window.addEventListener(streamConnectionEvent, (event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : null;
    heard = isRecord(detail) && detail.connected === true ? String(detail.resourceId ?? '') : '';
  });
}

/** From here on changes may be missing in the list that is being read. */
export function beginListReading(): void {
  changed = new Set();
  isOutdated = false;
  heardSinceReading = heard;
}

/** Whether the page has heard of every change in this database since it read the list. */
export const hearsEveryChange = (resourceId: string): boolean =>
  resourceId !== '' && heard === resourceId && heardSinceReading === resourceId;

/** The barcodes of the products to read again, each given once; null when the whole list must be read. */
export function takeChangedProducts(): readonly string[] | null {
  if (isOutdated || changed.size > mostProducts) return null;
  const barcodes = [...changed];
  changed = new Set();
  return barcodes;
}
