import { html, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { money } from '../../ui/numbers/amounts';
import { phonePage } from './phone-page';

/** Opens the product's own editor, where its price is changed. */
async function editPromotionProduct(product: { barcode: string }, asking: HTMLButtonElement): Promise<unknown> {
  const { editor } = phonePage.current ?? {};
  if (editor?.editProduct && editor.hasAttribute('open')) return editor.editProduct(product, asking);
  return window.LumatraAppBridge?.reopenProductDraft?.('edit', product.barcode);
}

interface ProductFactsOptions {
  caption?: string;
  /** Of the hidden input; without a name the barcode isn't part of the form. */
  fieldName?: string;
  barcode: string;
  priceOf(barcode: string): unknown;
}

/**
 * The product's barcode and regular price, with the way to change it. An `input` event at the hidden input, which has the
 * barcode, draws both anew. Answers the block, at the end of the container.
 */
export function createProductFacts(
  container: Element,
  { caption = '条码', fieldName = '', barcode, priceOf }: ProductFactsOptions,
): HTMLElement {
  const block = document.createElement('div');
  block.className = 'preview-product-facts';
  setHtml(
    block,
    html`<input type="hidden" name="${fieldName}" value="${barcode}">
      <div><small>${caption}</small><span data-part="barcode"></span></div>
      <div class="preview-edit-price">
        <small>原价</small><strong data-part="price"></strong>
        <button class="key bare icon-only preview-product-edit-button" type="button" title="修改原价" aria-label="修改原价">${rawHtml(icon('pen', 'small'))}</button>
      </div>`,
  );
  const input = block.querySelector('input');
  const button = block.querySelector('button');
  if (!input || !button) return block;
  const write = (part: string, text: string): void => {
    block.querySelector(`[data-part="${part}"]`)?.replaceChildren(text);
  };
  const draw = (): void => {
    write('barcode', input.value || '尚未选择');
    write('price', money(input.value ? priceOf(input.value) : null));
    button.disabled = !input.value || !window.LumatraAppBridge?.reopenProductDraft;
  };
  input.addEventListener('input', draw);
  button.addEventListener('click', async () => {
    try {
      await editPromotionProduct({ barcode: input.value }, button);
    } catch (error) {
      const line = block.closest('dialog, section')?.querySelector('.promo-rule-error');
      line?.replaceChildren((error instanceof Error && error.message) || '商品没有打开，请重试');
    }
  });
  draw();
  container.append(block);
  return block;
}
