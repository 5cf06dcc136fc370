import type { InquiryRow, SupplierRelations } from '../../../contract/inquiry';

type SupplierTexts = Pick<InquiryRow, 'supplier_name' | 'supplier_item_code'>;

const separator = ' / ';

/** What the supplier columns say of each barcode: all its suppliers, in the order of the list. */
export function supplierTexts(relations: SupplierRelations['relations']): Map<string, SupplierTexts> {
  const texts = new Map<string, SupplierTexts>();
  for (const { barcode, supplier_name, item_code } of relations) {
    if (!barcode) continue;
    const before = texts.get(String(barcode));
    const joined = (text: string | undefined, next: string): string => (before ? text + separator : '') + (next || '—');
    texts.set(String(barcode), {
      supplier_name: joined(before?.supplier_name, supplier_name),
      supplier_item_code: joined(before?.supplier_item_code, item_code),
    });
  }
  return texts;
}
