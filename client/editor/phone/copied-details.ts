/*
 * Fills the details beside the product record from the phone's copy: stock, supplier, net content,
 * names and codes. The detail fields are refreshed after the values have been written.
 */
import { services } from '../../core/services';
import { linkedSuppliers } from '../../core/values/linked-suppliers';
import {
  allowNetContent,
  mayChangeCopiedStock,
  refreshDetailFields,
  showCodes,
  showStock,
  writeDetails,
} from '../details/fields';
import type { CopiedProduct } from '../services';

/** What stands beside the product record, as the phone's copy has it. */
export function fillCopiedDetails(form: HTMLFormElement, product: CopiedProduct, changes: object): void {
  showStock(product.stock);
  // The supplier's text stays empty if linkedSuppliers finds any for the product; a missing net
  // quantity or unit becomes an empty text.
  writeDetails({
    supplier: linkedSuppliers(product) ? '' : (product.editor_supplier_name ?? ''),
    netQuantity: String(product.net_quantity ?? ''),
    netUnit: product.net_unit ?? '',
  });
  services.setPosBackupNameFields(form, product, changes);
  showCodes(product);
  refreshDetailFields();
  allowNetContent(mayChangeCopiedStock(), false);
}
