import { $ } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { createIconButton } from '../kit/fields';
import { loadedProduct } from './product-entry';
import { openTypeChooser } from './type-chooser';

/** On the phone a new activity can begin in the product editor; the style sheet hides the key elsewhere. */
export function startProductPromotionTool(): void {
  const [keys, form] = [$('#posEditorPriceTools .pos-price-tool-keys'), editorForm()];
  if (!keys || !form) return;
  const tool = createIconButton('促销', '', 'coupon');
  tool.id = 'posProductPromotionCreate';
  tool.ariaLabel = '新建促销活动';
  // Enter leads through the fields of the product, not through its tools.
  tool.tabIndex = -1;
  tool.addEventListener('click', openTypeChooser);
  keys.append(tool);
  const followProduct = (): void => {
    tool.disabled = !loadedProduct();
    tool.title = tool.disabled ? '商品读取完才能新建活动' : '新建促销活动';
  };
  followProduct();
  const marks = ['data-mode', 'data-product-loaded', 'data-barcode'];
  new MutationObserver(followProduct).observe(form, { attributeFilter: marks });
}
