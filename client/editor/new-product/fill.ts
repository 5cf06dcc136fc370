import type { PosProductMetadata } from '../../../contract/editor';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { restoreOfflinePosCategoryBinding } from '../choices/category-binding';
import { fillPosProductSelects } from '../choices/fill-selects';
import { writeDetails } from '../details/fields';
import { writeProduct } from '../opening/fill-form';
import { setPosEditorDataReady } from '../opening/modes';
import { rememberShownInput } from '../opening/typed-input';
import type { NewProductInput } from '../services';
import { changeField, reasonField } from '../stock/reasons';
import { keepTypedDefaults } from './defaults';

/** From now on the new product can be filled in and saved; `typed` is what it was before, when it was kept for later. */
export function fillNewProduct(metadata: PosProductMetadata, typed: NewProductInput | null = null): void {
  const form = editorForm();
  if (!form) return;
  const { category_code = '', unit_code = '', subcategory_code = '' } = typed?.product ?? {};
  const earlyUnit = editorField('unit_code')?.value ?? '';
  fillPosProductSelects(metadata, category_code, unit_code, subcategory_code);
  if (typed) writeTyped(form, typed);
  else if (earlyUnit) resumeUnit(earlyUnit);
  const isLegacy = services.configureNewPosNameFields(form, metadata, typed);
  if (typed) writeTypedDetails(typed, isLegacy);
  services.updatePosCalculatedPrices();
  setPosEditorDataReady(true);
  services.updateSecondRetailPermission();
  if (!typed) return;
  keepTypedDefaults(metadata);
  rememberShownInput();
}

/** Whoever is quick has typed it before there were any units. */
function resumeUnit(text: string): void {
  const unit = editorField('unit_code');
  if (!unit) return;
  unit.value = text;
  if (document.activeElement === unit) services.renderPosUnitPickerOptions(text);
  else services.resolvePosUnitInput(unit);
}

function writeTyped(form: HTMLFormElement, { product }: NewProductInput): void {
  const [stock, reason] = [changeField(), reasonField()];
  // Before the product: with it all numbers get the form in which they are read here.
  if (stock) stock.value = product.inventory_delta ?? '';
  if (reason) reason.value = product.inventory_reason ?? '';
  writeProduct(form, product);
  restoreOfflinePosCategoryBinding(form, product);
}

function writeTypedDetails({ details }: NewProductInput, isLegacy: boolean): void {
  const { supplier_name, net_quantity, net_unit, chinese_name } = details;
  writeDetails({
    supplier: supplier_name,
    netQuantity: net_quantity,
    netUnit: net_unit,
    ...(isLegacy ? {} : { chineseName: chinese_name }),
  });
}
