import type { PosProduct } from '../../../contract/editor';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { barcodeOf, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';

/** The open product for those who may look and not change: a price to be read from afar, and nothing to type into. */

/** What a customer pays for several of them. */
function offerOf({ promotion_start_quantity: from, promotion_price: price }: PosProduct): string {
  return from && price ? `满 ${storedDecimal(from)} 件，每件 ${money(price)}` : '';
}

function factsOf(product: PosProduct): Markup[] {
  const facts = [
    ['规格', `${storedDecimal(product.specification)} ${product.unit}`],
    ['分类', [product.category, product.subcategory].filter(Boolean).join(' · ')],
    ['优惠', offerOf(product)],
    ['状态', product.product_form === 'STOPPED' ? '停止销售' : ''],
  ] as const;
  return facts.filter(([, text]) => text).map(([name, text]) => html`<div><dt>${name}</dt><dd>${text}</dd></div>`);
}

/** Lasts until the form is given to another product. */
export function showProductToRead(product: PosProduct): void {
  const form = editorForm();
  if (!form) return;
  form.dataset.readOnly = 'true';
  setHtml(
    $('#posProductReadView'),
    html`<h3>${product.name}</h3>
      <p class="pos-read-price"><i>$</i><b>${services.formatPosMoneyValue(product.retail_price)}</b></p>
      <dl>${factsOf(product)}</dl>
      <p class="note">这台设备只能查看商品。需要修改，请联系店主开通。</p>`,
  );
}

/** Without a connection nobody can tell: what is open stays as it is. */
async function followProductRights(): Promise<void> {
  const form = editorForm();
  if (!form || !isEditorOpen()) return;
  if (services.matrixProductReadDenied()) services.closePosProductEditor();
  const isReadOnly = form.dataset.readOnly === 'true';
  if (modeOf(form) !== 'edit' || !services.canUseSelectedDatabaseRead()) return;
  if (services.canUseSelectedDatabaseWrite() !== isReadOnly) return;
  const isInputLost = services.hasTypedProductInput();
  await services.openPosProductEditor(barcodeOf(form));
  if (isInputLost) services.notice('店主收回了这台设备的修改权限，刚才填的内容没有保存', true);
}

export function startReadView(): void {
  provide({ followProductRights });
}
