import { type InquiryRow, inquiryPaths, type ProductCodeReply } from '../../../contract/inquiry';
import { services } from '../../core/services';
import { state } from '../../core/state';

/** Only the database knows under which codes its suppliers sell the products. */

const comparable = (code: string): string => code.trim().normalize('NFKC').toUpperCase();

/** The product behind a supplier's code; null when none is known. */
export async function lookupAndroidSupplierCode(code: string): Promise<InquiryRow | null> {
  const resourceId = services.androidCatalogIdentity();
  if (!resourceId) throw new Error('请先选择要查询的门店。');
  const address = `${inquiryPaths.productCodes}?${new URLSearchParams({ resource_id: resourceId, code: code.trim() })}`;
  const reply = await services.api<ProductCodeReply | null>(address);
  const item = reply?.item ?? null;
  state.androidSupplierCodeMatch = { resourceId, query: comparable(code), item };
  return item;
}

const identityFields = ['barcode', 'gid', 'internal_code', 'source_row'] as const;

/** The rows of the product that was looked up last under this code. */
export function filterAndroidSupplierCodeRows(rows: readonly InquiryRow[], query: string): InquiryRow[] {
  const { resourceId, query: code, item } = state.androidSupplierCodeMatch ?? {};
  if (!item || resourceId !== services.androidCatalogIdentity() || code !== comparable(query)) return [];
  return rows.filter((row) =>
    identityFields.some((field) => row[field] !== undefined && String(row[field]) === String(item[field])),
  );
}
