/*
 * Shows what became of a scanned code on two cards over the camera picture: one for a product, one
 * for a missing product. The batch functions reuse the product card for their three stages,
 * recognized, found and not found, by changing its texts and its timer. Each card has one timer in
 * the shared state; hiding a card also stops its timer, and showing one hides it first, so an
 * earlier timer can't take a newer card away.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import type { CheckoutLine } from '../../checkout/services';
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { state } from '../../core/state';
import { money } from '../../ui/numbers/amounts';
import { offerNewProduct } from './new-product';
import { renderBarcodeScanSafetyCountdown, startPause } from './pause';

/** The product that was just read, over the camera's picture: read from an arm's length, then gone by itself. */

/** After a code that was taken; also how long its product is shown. */
export const rearmMs = 2000;
const productMs = 2000;
const missingMs = 3000;

interface CardTexts {
  message?: string;
  /** An empty text leaves the quantity out. */
  quantityText?: string;
}

const productCard = (): HTMLElement | null => $('#barcodeScannerProduct');
const missingCard = (): HTMLElement | null => $('#barcodeScannerMissingProduct');

/**
 * An empty text hides the line as well, so nothing empty keeps its place on the card.
 */
function write(selector: string, text: string): void {
  const line = $(selector);
  if (!line) return;
  line.textContent = text;
  line.hidden = !text;
}

/**
 * Empty parts take their separators with them: barcode 690, specification 500 and unit 克 give "条码
 * 690 · 500 克", and without a barcode just "500 克". If VarnoStoredDecimal isn't there, the
 * specification is shown as it came.
 */
function measures({ barcode, specification, unit }: CheckoutLine): string {
  const size = window.VarnoStoredDecimal?.(specification ?? '') ?? String(specification ?? '');
  return [barcode && `条码 ${barcode}`, [size, unit].filter(Boolean).join(' ')].filter(Boolean).join(' · ');
}

export function showBarcodeScannerProduct(
  product: CheckoutLine | null | undefined,
  { message = '已加入购物车', quantityText }: CardTexts = {},
): void {
  const card = productCard();
  if (!card || !product) return;
  // Hiding also removes the error look and the key for a new product that showBatchScanError may
  // have left on the card.
  hideBarcodeScannerProduct();
  hideBarcodeScannerMissingProduct();
  write('.barcode-scanner-message', message);
  write('#barcodeScannerProductName', product.name || '没有名称的商品');
  write('#barcodeScannerProductMeta', measures(product));
  write('#barcodeScannerProductPrice', money((product.unit_price_cents ?? 0) / 100));
  // ?? and not ||, because an empty quantityText is a wish to show no quantity and must not fall
  // back to the default.
  write('#barcodeScannerProductQuantity', quantityText ?? `数量 ${product.quantity ?? 1}`);
  card.hidden = false;
  state.barcodeScannerProductTimer = window.setTimeout(hideBarcodeScannerProduct, productMs);
}

export function hideBarcodeScannerProduct(): void {
  // Stopped even when the card isn't on the page.
  window.clearTimeout(state.barcodeScannerProductTimer);
  const card = productCard();
  if (!card) return;
  card.hidden = true;
  card.classList.remove('android-scan-query-error');
  card.querySelector('.android-scan-create-actions')?.remove();
}

export function showBarcodeScannerMissingProduct(): void {
  hideBarcodeScannerMissingProduct();
  // Here the card is itself the line that write fills, so writing the text also makes it visible.
  write('#barcodeScannerMissingProduct', '没有找到这件商品');
  state.barcodeScannerMissingTimer = window.setTimeout(hideBarcodeScannerMissingProduct, missingMs);
}

export function hideBarcodeScannerMissingProduct(): void {
  window.clearTimeout(state.barcodeScannerMissingTimer);
  const card = missingCard();
  if (card) card.hidden = true;
}

/**
 * False too when the page has no scan feedback.
 */
export function prepareBatchScanFeedback(): boolean {
  return window.OutageCheckout?.scanFeedback?.prepare() ?? false;
}

/** Stays until the product has been looked up. */
export function showBatchScanRecognized(code: string): void {
  window.OutageCheckout?.scanFeedback?.play();
  showBarcodeScannerProduct({ name: '正在查找商品…', barcode: code }, { message: '已扫到', quantityText: '' });
  // No price is known yet, and without this the card would show a price of 0.
  write('#barcodeScannerProductPrice', '');
  // showBarcodeScannerProduct has just started the timer that hides the card; it is stopped
  // because the lookup may take longer than productMs.
  window.clearTimeout(state.barcodeScannerProductTimer);
  state.barcodeScanPendingStatus = '';
  // The pause must be set before the countdown is drawn, which reads it to decide what to show.
  startPause(rearmMs);
  renderBarcodeScanSafetyCountdown();
}

export function showBatchScanProduct(product: InquiryRow): void {
  // Rounded because the product in yuan may miss the whole cent: 19.99 * 100 gives
  // 1998.9999999999998, which becomes 1999.
  const unit_price_cents = Math.round(Number(product.retail_price ?? 0) * 100);
  showBarcodeScannerProduct({ ...product, unit_price_cents }, { message: '已找到', quantityText: '' });
  state.barcodeScanPendingStatus = '';
  renderBarcodeScanSafetyCountdown();
}

export function showBatchScanError(code: string): void {
  const isPhone = isAndroidApp();
  const name = isPhone ? '再扫一次，或新建商品' : '请再扫一次';
  showBarcodeScannerProduct({ name, barcode: code }, { message: '没有查到', quantityText: '' });
  write('#barcodeScannerProductPrice', '');
  const card = productCard();
  // Elsewhere than in the Android app the card goes by itself after productMs, and no new product
  // is offered.
  if (!isPhone || !card) return;
  card.classList.add('android-scan-query-error');
  // The card has to stay while the user decides about the new product; the next card or a call to
  // hide it takes it away.
  window.clearTimeout(state.barcodeScannerProductTimer);
  card.firstElementChild?.append(offerNewProduct(code));
}
