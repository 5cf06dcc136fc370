/*
 * Reads the open editor of an existing product into one ProductInput: the product's fields, its
 * details, what is stored of them, the stock change and the category list. The fields come from
 * the same productBodyOf that a save from the editor uses, here with isCreate false and the
 * caller's base. Nothing is sent from here, and null means that there is no form.
 */
import { netUnits, type PosProduct } from '../../../contract/editor';
import { barcodeOf, editorForm } from '../../core/navigation/product-editor';
import { checkNetContent } from '../details/combined-save-rules';
import { productOwnsChineseName, typedDetails } from '../details/fields';
import { shown } from '../details/shown';
import type { ProductInput, StoredDetails } from '../services';
import { readStockChange } from '../stock/rules';
import { asStored } from './as-stored';
import { productBodyOf } from './body';

/** Null where only the stock was read, or nothing at all. */
function storedDetails(): StoredDetails | null {
  const { detail } = shown;
  if (!detail || detail.inventory_only) return null;
  const { chinese_name, supplier, net_quantity, net_unit } = detail;
  return { chinese_name, editor_supplier_name: supplier?.name ?? '', net_quantity, net_unit };
}

/** What the form says, for a save that is put together elsewhere. Throws with what is wrong with it. */
export function readProductInput(base: Partial<PosProduct>): ProductInput | null {
  const form = editorForm();
  if (!form) return null;
  const options = { isCreate: false, barcode: barcodeOf(form), printLabel: false, base };
  // The barcode and the wish for a label are taken out, so that they don't count among the fields.
  const { barcode: _barcode, print_label: _label, ...fields } = productBodyOf(form, options);
  const code = form.querySelector<HTMLInputElement>('[name="similar_code"]');
  // Left out unless the form says that the code is supported. A typed " ab12 " becomes "AB12".
  if (code && form.dataset.similarCodeSupported === 'true') fields.similar_code = code.value.trim().toUpperCase();
  // A supplier of null is left out of the details below, while an empty name is passed on.
  const { supplier, netQuantity, netUnit, chineseName, stockChange, reason } = typedDetails();
  checkNetContent(netQuantity, netUnit);
  // Dataset values are text: the snapshot counts as required when the attribute is missing, and
  // only the word "false" lifts that.
  const { categorySnapshot, categorySnapshotRequired } = form.dataset;
  return {
    fields: asStored(base, fields),
    details: {
      ...(supplier === null ? {} : { editor_supplier_name: supplier }),
      ...(productOwnsChineseName() ? {} : { chinese_name: chineseName }),
      net_quantity: netQuantity,
      net_unit: netUnits.find((unit) => unit === netUnit) ?? null,
    },
    stored: storedDetails(),
    stock: { change: readStockChange(stockChange), reason },
    categories: {
      category_snapshot: categorySnapshot ?? '',
      category_snapshot_required: categorySnapshotRequired !== 'false',
    },
  };
}
