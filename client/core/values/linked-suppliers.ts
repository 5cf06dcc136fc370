import type { PosProduct } from '../../../contract/editor';

type Supplied = Pick<Partial<PosProduct>, 'supplier_name' | 'supplier' | 'editor_supplier'>;

/**
 * Those of the shop's suppliers that the product has; empty where it has none. A typed name has no effect beside them,
 * and they are chosen from the list, for which it takes the database.
 */
export const linkedSuppliers = ({ supplier_name, supplier, editor_supplier }: Supplied): string =>
  supplier?.name || editor_supplier?.name ? '' : (supplier_name ?? '');

export const notTypedText = (typed: string): string => `供应商要从名单里选，没有改成“${typed}”`;
