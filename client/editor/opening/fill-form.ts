import type { PosProduct } from '../../../contract/editor';
import { $, setOptionalTextContent } from '../../core/dom';
import { editorField } from '../../core/navigation/product-editor';
import { services } from '../../core/services';

const fields = [
  'name',
  'short_name',
  'additional_info',
  'specification',
  'carton_quantity',
  'total_fee_percent',
  'profit_percent',
  'safe_stock',
  'promotion_start_quantity',
  'pallet_carton_count',
  'package_weight_kg',
  'carton_length_cm',
  'carton_width_cm',
  'carton_height_cm',
  'similar_code',
] as const;

const moneyFields = [
  'carton_price',
  'cost_price',
  'retail_price',
  'promotion_price',
  'after_tax_price',
  'suggested_retail_price',
] as const;

function control(form: HTMLFormElement, name: string): HTMLInputElement | null {
  return form.querySelector<HTMLInputElement>(`[name="${name}"]`);
}

/**
 * Amounts are written from their numbers: read again as text, a stored 10.129 would become ten thousand. The other
 * numbers go in as they are stored; the number module of the apps then gives them their Argentine form.
 */
function fillNumbers(form: HTMLFormElement, product: Partial<PosProduct>): void {
  for (const name of moneyFields) {
    const field = control(form, name);
    if (field) field.value = String(product[name] ?? '');
  }
  window.VarnoArgentinaNumbers?.refreshForm(form, true);
  for (const name of moneyFields) {
    const value = product[name];
    services.setPosMoneyField(control(form, name), typeof value === 'number' ? value : null);
  }
}

/** Puts the product into the form, but for what is chosen from lists. A copy may lack some of it. */
export function fillPosProductForm(form: HTMLFormElement, product: Partial<PosProduct>): void {
  writeProduct(form, product);
  announceProduct(form);
}

export function announceProduct(form: HTMLFormElement): void {
  form.dispatchEvent(new CustomEvent('posproductloaded', { bubbles: true }));
}

/** The same for an editor that already shows the product, whose parts are told once all of it is there. */
export function writeProduct(form: HTMLFormElement, product: Partial<PosProduct>): void {
  const version = control(form, 'expected_updated_at');
  if (version) version.value = product.updated_at ?? '';
  form.dataset.initialCategory = String(product.category_code ?? '');
  form.dataset.initialSubcategory = String(product.subcategory_code ?? '');
  for (const name of fields) {
    const field = control(form, name);
    if (field) field.value = String(product[name] ?? '');
  }
  services.setPosLegacyNameFields(form, Object.hasOwn(product, 'legacy_note'), product);
  const safeStock = control(form, 'safe_stock');
  if (safeStock && !product.safe_stock) safeStock.value = '';
  form.dataset.similarCodeSupported = String(Object.hasOwn(product, 'similar_code'));
  const status = editorField<HTMLSelectElement>('product_form');
  if (status) status.value = product.product_form || 'NORMAL';
  fillNumbers(form, product);
  services.updatePosProductNamePreview();
}

/** The figures that are only read. */
export function showPosProductFacts(product: Partial<PosProduct>): void {
  setOptionalTextContent('posEditorGid', String(product.gid ?? '—'));
  setOptionalTextContent('posEditorBarcode', product.barcode ?? '—');
  setOptionalTextContent('posEditorStock', window.VarnoProductEditorDetails?.formatStock(product.stock) ?? '—');
  $('#posEditorStock')?.classList.remove('loading');
  const lastPrice = product.last_price ? services.formatPosMoneyValue(product.last_price) : '';
  setOptionalTextContent('posEditorLastPrice', lastPrice || '—');
  setOptionalTextContent('posPriceHistoryGist', lastPrice && `$ ${lastPrice}`);
  services.renderPosEditorUpdatedAt(product.updated_at);
}
