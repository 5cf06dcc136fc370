import type { InquiryRow } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { type AppState, state } from '../../core/state';
import { androidCatalogAvailable, androidCatalogScope } from './scope';

/** The catalogue in the phone's memory, and what the inquiry shows of it. */

const mostPages = 10_000;

/** Products in the order in which they come; the first of each barcode counts. */
export class CollectedRows {
  readonly #rows = new Map<string, InquiryRow>();
  #pages = 0;

  add(page: readonly InquiryRow[]): void {
    this.#pages += 1;
    if (this.#pages > mostPages) throw new Error('商品目录太长，没有读完，请重新读取。');
    for (const row of page) {
      const barcode = String(row.barcode ?? '');
      if (barcode && !this.#rows.has(barcode)) this.#rows.set(barcode, row);
    }
  }

  get rows(): InquiryRow[] {
    return [...this.#rows.values()];
  }
}

/** Every read raises it, so that an earlier one drops its result. */
export function nextCatalogGeneration(): void {
  state.androidCatalogGeneration = (state.androidCatalogGeneration ?? 0) + 1;
}

export function emptyCatalog(): void {
  state.androidCatalogLoaded = false;
  state.androidCatalogRows = [];
  state.marketSearchRows = [];
  state.marketDisplayRows = [];
}

/** Until the read ends, whoever wants the same takes part in it, and copying the products waits for it. */
export function shareRead<Field extends 'androidCatalogReadPromise' | 'androidOfflineCatalogPromise'>(
  field: Field,
  read: NonNullable<AppState[Field]>,
): Promise<boolean> {
  const { promise } = read;
  Object.assign(state, { [field]: read, androidCatalogPromise: promise });
  const clear = (): void => {
    if (state[field] === read) Object.assign(state, { [field]: null });
    if (state.androidCatalogPromise === promise) state.androidCatalogPromise = null;
  };
  promise.then(clear, clear);
  return promise;
}

/** A whole catalogue takes the place of the last one. */
export function showCatalog(
  rows: InquiryRow[],
  loadKey: string,
  { offline, preview }: { offline: boolean; preview: boolean },
): void {
  Object.assign(state, {
    androidCatalogRows: rows,
    androidCatalogLoadKey: loadKey,
    androidCatalogLoadedScope: androidCatalogScope(),
    androidCatalogOffline: offline,
    androidCatalogPreview: preview,
    androidCatalogLoaded: true,
  });
  services.applyAndroidCatalogQuery();
}

/** Takes back what the last read had to say. Where there are no products yet, the table says what it waits for. */
export function showWaiting(text: string): void {
  if (!androidCatalogAvailable()) services.showInquiryMessage('reading', text);
  // A product that a search didn't find and offers to create keeps its place.
  if (services.hasActiveAndroidMissingProductPrompt()) return;
  const line = document.querySelector('#globalSearchStatus');
  line?.replaceChildren();
  line?.classList.add('hidden');
}
