import { createIconButton } from '../kit/fields';
import { createProductFacts } from '../kit/product-facts';
import { confirmPromotionAction } from '../kit/questions';
import type { EditorFrame } from './frame';

/** One product of an activity. */
export interface ProductRow {
  readonly element: HTMLElement;
  /** They come last; the one that takes it out is among them. */
  readonly keys: HTMLElement;
  /** As far as it is known at the moment. An `input` event in the row tells that it may be another one. */
  retailPrice(): number | null;
}

/** `removed` is called once the user has taken the product out of the activity. */
export function createProductRow(frame: EditorFrame, barcode: string, removed: () => void): ProductRow {
  const { editor, products } = frame;
  const element = document.createElement('fieldset');
  element.className = 'promo-product';
  const legend = document.createElement('legend');
  const keys = document.createElement('div');
  keys.className = 'promo-product-keys';
  const retailPrice = (): number | null => products.find(barcode).retailPrice;
  element.append(legend);
  createProductFacts(element, { fieldName: 'barcode', barcode, priceOf: retailPrice });
  const remove = createIconButton('移除商品', 'bare', 'trash');
  keys.append(remove);

  const nameProduct = (): void => {
    const { name, size } = products.find(barcode);
    const small = document.createElement('small');
    small.textContent = size;
    legend.replaceChildren(name, ' ', small);
  };
  nameProduct();
  element.addEventListener('input', nameProduct);
  remove.addEventListener('click', async () => {
    const { name } = products.find(barcode);
    const isConfirmed = await confirmPromotionAction(
      editor,
      '确认移除商品？',
      name,
      '会离开这个活动，保存后恢复原价。',
      '移除',
    );
    if (!isConfirmed) return;
    element.remove();
    removed();
  });
  return { element, keys, retailPrice };
}
