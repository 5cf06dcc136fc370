import { purchasePaths } from '../../../contract/purchase';
import type { SupplierListReply } from '../../../contract/suppliers';
import type { CurrencyTest } from '../../core/current';
import { services } from '../../core/services';
import { hasDistinctKeys } from '../supplier-groups/groups';

const pageSize = 100;
const listChanged = '供应商刚刚有变动，名单没有读完整。请点“重新查询”。';

export async function readSupplierPage(query: string, offset: number, limit: number): Promise<SupplierListReply> {
  const asked = new URLSearchParams({
    q: query,
    include_stopped: 'true',
    offset: String(offset),
    limit: String(limit),
  });
  const page = await services.api<SupplierListReply>(`${purchasePaths.suppliers}?${asked}`, {
    preserveDatabaseSessionOnForbidden: true,
  });
  if (page?.protocol !== 1 || !page.resource || !Array.isArray(page.items)) {
    throw new Error('供应商名单没有读到，请点“重新查询”。');
  }
  return page;
}

/**
 * All that match, in one reply. Fails when a supplier came or went between two pages: one of them would be missing from
 * the list, and nobody would know. Ends early, with half a list, once nobody waits for it any more.
 */
export async function readMatchingSuppliers(query: string, isCurrent: CurrencyTest): Promise<SupplierListReply> {
  const first = await readSupplierPage(query, 0, pageSize);
  const items = [...first.items];
  while (items.length < first.total && isCurrent()) {
    const page = await readSupplierPage(query, items.length, pageSize);
    const isNext = page.resource === first.resource && page.total === first.total && page.items.length > 0;
    if (!isNext) throw new Error(listChanged);
    items.push(...page.items);
  }
  if (!hasDistinctKeys(items)) throw new Error(listChanged);
  return { ...first, items };
}
