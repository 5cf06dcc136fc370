/*
 * Builds the row that offers a new product for an unknown code, and opens the product form when
 * its key is pressed. The conditions are checked at the press, not when the row is drawn, since
 * shop and rights may have changed in between.
 */
import { holdCurrent } from '../../core/current';
import { html, setHtml } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';

/** A code without a product: on the phone it can become one from here. */

async function create(code: string): Promise<void> {
  services.stopBarcodeScanner();
  // Its step back would close what opens now.
  await state.barcodeScannerBackPending?.arrived;
  await services.openNewPosProduct(code);
}

export function offerNewProduct(code: string): HTMLElement {
  // Taken when the row is made, so a press after a change of database gets a notice instead of a
  // product in the wrong shop.
  const isSameShop = holdCurrent(() => services.posProductMetadataCacheKey());
  const row = document.createElement('p');
  row.className = 'android-scan-create-actions';
  setHtml(row, html`<span>这是新商品吗？</span><button class="key main" type="button">新建</button>`);
  const key = row.querySelector('button');
  key?.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    if (!isSameShop()) services.notice('商品数据库已经换了，请重新扫码。', true);
    else if (!services.canCreateProductInSelectedDatabase() && !services.offlineNewProductScope()) {
      // Reached when the account may not create products in the selected database and there is no
      // offline scope for it either.
      services.notice('这个账号不能新建商品，请联系店主开通。', true);
    } else {
      // Keeps a second press from opening the form twice while the scanner is still closing.
      key.disabled = true;
      create(code).catch(showFailure);
    }
  });
  return row;
}
