/*
 * Looks up the products a supplier sells under its own item number, one page at a time or, for the
 * phone's inquiry, all pages in one result. readItemPage itself refuses another database, while
 * comparing the reply with the question is left to its caller, through answers. Reading all pages
 * gives the whole list or throws; a partial list is never returned.
 */
import { purchasePaths } from '../../../contract/purchase';
import type { SupplierItems, SupplierRecord } from '../../../contract/suppliers';
import type { CurrencyTest } from '../../core/current';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { beginRequest, itemSearch, switchedDatabase } from './asking';

export async function readItemPage(
  supplier: SupplierRecord,
  code: string,
  offset: number,
  limit: number,
): Promise<SupplierItems> {
  const asked = {
    source: supplier.source,
    supplier_id: supplier.id,
    supplier_code: supplier.code,
    item_code: code,
    offset: String(offset),
    limit: String(limit),
  };
  const page = await services.api<SupplierItems>(`${purchasePaths.supplierItems}?${new URLSearchParams(asked)}`);
  if (page?.resource !== supplier.resource) throw new Error(switchedDatabase);
  return page;
}

/** Whole, and an answer to what was asked. */
export function answers(page: SupplierItems, { code }: SupplierRecord, itemCode: string): boolean {
  const isSame = page.supplier_code === code && page.item_code === itemCode;
  return isSame && Array.isArray(page.items) && Number.isInteger(page.total);
}

const pageSize = 100;

interface FoundItems {
  items: SupplierItems['items'];
  total: number;
  supplier: SupplierRecord;
  resource: string;
  code: string;
}

/** For the phone's inquiry: all products that the chosen supplier sells under the code. */
export async function findAllItems(itemCode: string): Promise<FoundItems> {
  const { supplier } = itemSearch;
  const code = itemCode.trim();
  if (!supplier || !isAndroidFullCatalogMode()) throw new Error('请先选择供应商');
  if (!code) throw new Error('请输入选中供应商的供方货号');
  // Begun only after the checks above, so a call without supplier or code does not put an end to a
  // search that is still running.
  const isNewest = beginRequest('items');
  const isCurrent = (): boolean => isNewest() && itemSearch.supplier === supplier;
  return { ...(await readAll(supplier, code, isCurrent)), supplier, resource: supplier.resource, code };
}

async function readAll(
  supplier: SupplierRecord,
  code: string,
  isCurrent: CurrencyTest,
): Promise<Pick<FoundItems, 'items' | 'total'>> {
  const items: SupplierItems['items'] = [];
  let total: number | null = null;
  do {
    // The offset is the number of items already here, so a page shorter than asked for leaves no
    // gap: the next one starts right behind it.
    const page = await readItemPage(supplier, code, items.length, pageSize);
    // Comes before the other checks, so an overtaken search says so instead of complaining about
    // its reply.
    if (!isCurrent()) throw new Error('这次查询已被新的操作取代');
    if (!answers(page, supplier, code)) throw new Error('供方货号的查询结果不完整，请重试');
    if (total !== null && page.total !== total) throw new Error('商品刚刚有变动，请重新查询');
    total = page.total;
    items.push(...page.items);
    // An empty page would leave the offset where it is, and the loop would ask for the same page
    // forever. With a total of 0 it is a proper answer, and the loop ends after one request.
    if (page.items.length === 0 && items.length < total) throw new Error('查询结果未完整返回，请重试');
  } while (items.length < total);
  return { items, total };
}
