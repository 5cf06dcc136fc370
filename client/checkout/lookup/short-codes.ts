/*
 * Shows the products with a barcode of one to six digits as tiles and puts the chosen one into the
 * cart. Opening the dialog rebuilds checkout.codeResults and the tiles from checkout.products. A
 * tile carries its index in that array, by which the click finds the product again. The listener
 * sits on the dialog, so tiles drawn later need none of their own.
 */
import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { $, html, setHtml } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import { addCartLine } from '../cart/adding';
import { centsOfPesos, defaultProductName, productToCartLine } from '../cart/records';
import type { CheckoutCartLine } from '../services';
import { formatMoney } from '../session/shown';
import { checkout } from '../state';
import { sellable } from './barcode';
import { compareShortCodeProducts } from './search-rules';

/** Bread, vegetables and whatever else has a short number in place of a barcode. */

const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#outageProductCodeDialog');

/**
 * "0042" passes, while "1234567", "12A" and a product priced at 0 don't. The sort works on a new
 * array and leaves checkout.products in its own order.
 */
const shortCodeProducts = (): CheckoutCatalogProduct[] =>
  [...checkout.products.values()]
    .filter(({ barcode, retail_price }) => /^\d{1,6}$/.test(barcode) && retail_price > 0)
    .sort(compareShortCodeProducts);

function openShortCodes(): void {
  renderShortCodes();
  const dialog = dialogElement();
  if (dialog && !dialog.open) dialog.showModal();
}

function renderShortCodes(): void {
  const [grid, status] = [$('#outageProductCodeResults'), $('#outageProductCodeStatus')];
  // Leaves before codeResults is replaced, so the array never gets ahead of the tiles on screen.
  if (!grid || !status) return;
  checkout.codeResults = shortCodeProducts();
  const { length } = checkout.codeResults;
  status.textContent =
    length > 0 ? `共 ${count(length)} 件商品` : '还没有短条码商品。条码是 1 到 6 位数字的商品会出现在这里。';
  const tiles = checkout.codeResults.map((product, index) => {
    // A name of nothing but spaces counts as missing and gets the default.
    const name = product.name.trim() || defaultProductName;
    const price = formatMoney(centsOfPesos(product.retail_price));
    return html`<button type="button" class="outage-code-tile" data-outage-code-index="${index}"
      aria-label="${product.barcode}，${name}，价格 ${price}"><b>${product.barcode}</b><span>${name}</span><small>${price}</small></button>`;
  });
  setHtml(grid, html`${tiles}`);
}

/**
 * With null the dialog stays open and codeResults is kept, so the tiles still match their indexes.
 * Only an added line closes the dialog and empties the array.
 */
function addShortCodeResult(index: number): CheckoutCartLine | null {
  const product = checkout.codeResults[index];
  const record = product && sellable(() => productToCartLine(product, 'backup'));
  const line = record && addCartLine(record);
  if (!line) return null;
  dialogElement()?.close();
  checkout.codeResults = [];
  return line;
}

export function bindShortCodes(): void {
  $('#openOutageProductCodes')?.addEventListener('click', () => {
    window.OutageCheckout?.scanFeedback?.prepare();
    openShortCodes();
  });
  const dialog = dialogElement();
  dialog?.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (target === dialog || target.closest('#closeOutageProductCodes, #cancelOutageProductCodes')) dialog.close();
    // The click may land on the number, name or price inside a tile, so the index is sought
    // upwards from there. It comes as text: "3" becomes 3, and a click beside the tiles gives
    // undefined and adds nothing.
    const index = target.closest<HTMLElement>('[data-outage-code-index]')?.dataset.outageCodeIndex;
    if (index !== undefined) addShortCodeResult(Number(index));
  });
}
