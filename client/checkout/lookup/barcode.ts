/*
 * Turns a scanned or typed code into a line of the cart. The digits give candidate codes, the
 * first one in the catalogue gives the product, a scale's label may set its price, and the
 * finished record goes to the cart; where a step fails, the answer is null. Adding has to wait
 * only while no products are in memory, so the order and the caller's own conditions are asked
 * again after that wait.
 */
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { plainSigns } from '../../ui/numbers/plain-signs';
import { addCartLine } from '../cart/adding';
import { isPresentOrder } from '../cart/present-order';
import { type CartRecord, productToCartLine, scalePricedProduct } from '../cart/records';
import { hasProducts, productsAtHand } from '../catalogue/at-hand';
import { refreshCatalog } from '../catalogue/refresh';
import { renderCatalogStatus, shouldTryLiveDatabase } from '../catalogue/status';
import type { CheckoutCartLine } from '../services';
import { focusCheckoutEntry } from '../session/entry-field';
import { clearMessage, setMessage } from '../session/message';
import { formatMoney } from '../session/shown';
import { checkout } from '../state';
import { barcodeLookupCandidates, findCatalogProduct, isOutageBarcode } from './codes';
import { showMissingBarcodeAlert } from './missing-code';

/** The camera shows itself what it found, and what it didn't. */
const cameraSource = 'camera';

export interface LookupOptions {
  silent?: boolean;
  source?: string;
  signal?: AbortSignal | undefined;
  isCurrent?: CurrencyTest;
}

/** Puts the product into the cart. It is found on this device, so nobody waits for a network. */
export async function lookupBarcode(code: string, options: LookupOptions = {}): Promise<CheckoutCartLine | null> {
  // Silent callers hear nothing, not even why a product can't be sold, since sellable gets this
  // same function.
  const tell: typeof setMessage = (...message) => options.silent || setMessage(...message);
  const digits = plainSigns(code).replace(/\D/g, '');
  if (!isOutageBarcode(digits)) {
    tell('条码应是 1 到 15 位数字，请重新扫描或输入。', 'error');
    return null;
  }
  if (!isPresentOrder()) return null;
  const isFirstCode = !hasProducts();
  if (isFirstCode) {
    tell('正在准备商品资料，请稍候…');
    emptyField();
    await productsAtHand();
    // Products stay loaded for the next code, but this one is dropped if the scan was given up or
    // the order changed during the wait.
    if (options.signal?.aborted || options.isCurrent?.() === false || !isPresentOrder()) return null;
  }
  const candidates = barcodeLookupCandidates(digits);
  const { barcode, product } = findCatalogProduct(candidates);
  renderCatalogStatus();
  if (!product) {
    checkout.missingCode = digits;
    if (!options.silent) clearMessage();
    if (shouldTryLiveDatabase()) void refreshCatalog({ quiet: true });
    if (options.source !== cameraSource) await showMissingBarcodeAlert(digits, options);
    return null;
  }
  // The label counts only if the product was found under the label's product code. When the
  // catalogue has 2007777012504 itself, that match comes first and the product keeps its own
  // price.
  const label = candidates.scale?.product_barcode === barcode ? candidates.scale : null;
  const record = sellable(() => scalePricedProduct(productToCartLine(product, 'backup'), label), tell);
  const line = record && addCartLine(record);
  if (!line) return null;
  // Who has waited may be typing the next one.
  if (!isFirstCode) emptyField();
  focusCheckoutEntry();
  if (line.scale_barcode) tell(`已按称重标签加入：${formatMoney(line.unit_price_cents)}`, 'success');
  return line;
}

function emptyField(): void {
  const field = $<HTMLInputElement>('#outageBarcodeInput');
  if (field) field.value = '';
}

/** Null for a product that can't be sold; the cashier has been told why. */
export function sellable(record: () => CartRecord, tell: typeof setMessage = setMessage): CartRecord | null {
  try {
    return record();
  } catch (error) {
    tell(error instanceof Error ? error.message : String(error), 'error');
    return null;
  }
}

export async function acceptBarcode(
  code: string,
  { source = '', signal, isCurrent }: Omit<LookupOptions, 'silent'> = {},
): Promise<CheckoutCartLine | null> {
  // Asked here because lookupBarcode asks these two only after it has waited for products.
  if (signal?.aborted || isCurrent?.() === false) return null;
  return lookupBarcode(code, { silent: true, source, signal, ...(isCurrent && { isCurrent }) });
}
