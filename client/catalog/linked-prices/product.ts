import type { PosProductFields } from '../../../contract/saving';
import { isRecord } from '../../core/json-record';
import { barcodeOf, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { state } from '../../core/state';
import { codeInput, isFieldOff, putIntoCapitals } from './field';
import { closeCodeList } from './options';

/** The code of the product that the editor shows, and whether it changes with the next save. */

export const shownProduct = {
  /** The field holds what the database has. Until then a save would take the code away. */
  isLoaded: false,
  initialCode: '',
  /** Raised whenever the editor turns to something else. */
  generation: 0,
};

const typedCode = (): string => codeInput()?.value.trim() ?? '';

export function reset(): void {
  Object.assign(shownProduct, { isLoaded: false, initialCode: '', generation: shownProduct.generation + 1 });
  closeCodeList();
}

/** The editor has written the product into its form. */
export function takeLoadedProduct(): void {
  Object.assign(shownProduct, { isLoaded: true, initialCode: typedCode() });
}

export function loadVerifiedProduct(product: object): boolean {
  const [form, input] = [editorForm(), codeInput()];
  if (!form || !input || !isRecord(product) || modeOf(form) !== 'edit') return false;
  if (String(product.barcode) !== barcodeOf(form)) return false;
  reset();
  form.dataset.similarCodeSupported = String('similar_code' in product);
  input.value = String(product.similar_code ?? '');
  takeLoadedProduct();
  return true;
}

/** The editor may have opened, or come back with a failed save, before this field was there. */
export function takeUnseenProduct(): void {
  const { barcode, product } = state.onlineProductDraftBase ?? {};
  const isReady = isEditorOpen() && editorForm()?.dataset.productLoaded === 'true';
  if (!shownProduct.isLoaded && isReady && product) loadVerifiedProduct({ ...product, barcode });
}

export function captureDraft(): () => void {
  const { isLoaded, initialCode } = shownProduct;
  return () => {
    Object.assign(shownProduct, { isLoaded, initialCode, generation: shownProduct.generation + 1 });
  };
}

export function applyTo(body: Partial<PosProductFields>): void {
  const input = codeInput();
  if (!input || isFieldOff()) return;
  const isNew = modeOf(editorForm()) === 'create';
  if (!isNew && !shownProduct.isLoaded) throw new Error('价格联动还没有读出来，请关闭商品后重新打开');
  if (typedCode() === (isNew ? '' : shownProduct.initialCode)) return;
  putIntoCapitals(input);
  body.similar_code = typedCode();
}
