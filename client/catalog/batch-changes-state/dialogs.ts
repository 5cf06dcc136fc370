import { $ } from '../../core/dom';

export const batchProductEditDialog = (): HTMLDialogElement | null => $('#batchProductEditDialog');
export const batchPricePreviewDialog = (): HTMLDialogElement | null => $('#batchPricePreviewDialog');

/** While one is open, the products are settled: no search, scan or lookup may change them. */
export const batchDialogOpen = (): boolean =>
  batchProductEditDialog()?.open === true || batchPricePreviewDialog()?.open === true;
