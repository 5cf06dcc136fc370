import { editorPaths, type ProductPhoto, productParts } from '../../../contract/editor';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';

/** The editor's product as the photo sees it; the next one brings another record. */
export interface PhotoProduct {
  barcode: string;
  /** The editor still shows it. */
  isCurrent: CurrencyTest;
  /** It doesn't exist in the database yet. */
  isNew: boolean;
  /** One read serves the preview, the dialog and the upload, until it is dropped. */
  read: Promise<PromiseSettledResult<ProductPhoto>> | null;
  isLoading: boolean;
  /** Counts what was shown, so that an older photo never covers a newer one. */
  showings: number;
  /** An upload failed: nobody knows which photo the database has. */
  isBlocked: boolean;
}

export const bound: { product: PhotoProduct | null; isSaving: boolean } = { product: null, isSaving: false };

export const photoPath = (barcode: string): string =>
  editorPaths.product + encodeURIComponent(barcode) + productParts.photo;

export function readPhoto(product: PhotoProduct): Promise<PromiseSettledResult<ProductPhoto>> {
  product.read ??= Promise.allSettled([services.api<ProductPhoto>(photoPath(product.barcode))]).then(([read]) => read);
  return product.read;
}

/** Photos may be taken and chosen, or not. */
export function allowPhotos(isAllowed: boolean): void {
  for (const key of ['#takePosProductPhoto', '#choosePosProductImage']) {
    $<HTMLButtonElement>(key)?.toggleAttribute('disabled', !isAllowed);
  }
}

/** Null while no photo can be taken for the product on screen. */
export function productForPhoto(): PhotoProduct | null {
  const { product, isSaving } = bound;
  return product?.isCurrent() && !product.isBlocked && !isSaving ? product : null;
}
