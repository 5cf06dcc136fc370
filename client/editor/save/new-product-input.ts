import type { PosProductFields } from '../../../contract/saving';
import { barcodeOf, editorForm } from '../../core/navigation/product-editor';
import { listOfChosenCategory } from '../choices/category-binding';
import { checkNetContent } from '../details/combined-save-rules';
import { productOwnsChineseName, typedDetails } from '../details/fields';
import type { NewProductInput } from '../services';
import { addFirstStock, productBodyOf } from './body';

type Product = Partial<PosProductFields>;

/** Names the list that the category was chosen from. One that was kept without it stays so until it is chosen anew. */
function bindOfflineNewProductCategory(form: HTMLFormElement, product: Product): Product {
  const drafts = window.VarnoOfflineProductDrafts;
  if (!drafts) throw new Error('页面还没有准备好，请稍后再保存');
  const list = listOfChosenCategory(form);
  return list ? drafts.bindCategoryChanges({ ...product }, list) : { ...product };
}

/**
 * What the form says of a new product, for whoever keeps it for later. Null when the user doesn't want it so after all;
 * throws with what is wrong with it.
 */
export async function readNewProductInput(): Promise<NewProductInput | null> {
  const form = editorForm();
  if (!form) return null;
  const options = { isCreate: true, barcode: barcodeOf(form), printLabel: false, base: null };
  const body = productBodyOf(form, options);
  const { supplier, netQuantity, netUnit, chineseName } = typedDetails();
  checkNetContent(netQuantity, netUnit);
  const isLegacy = productOwnsChineseName();
  if (!(await addFirstStock(body))) return null;
  // The numbers of the categories may be others by the time it is sent: the list that they were chosen from is named.
  const { expected_category_id: _category, expected_subcategory_id: _subcategory, ...fields } = body;
  const given = Object.entries(fields).filter(([, value]) => value !== null && value !== undefined);
  const product = { ...Object.fromEntries(given), ...(isLegacy ? { legacy_note: body.legacy_note ?? '' } : {}) };
  return {
    product: bindOfflineNewProductCategory(form, product),
    details: {
      supplier_name: supplier ?? '',
      net_quantity: netQuantity,
      net_unit: netUnit,
      chinese_name: isLegacy ? '' : chineseName,
    },
  };
}
