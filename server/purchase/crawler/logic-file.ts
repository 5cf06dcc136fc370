/*
 * Puts together what can be told about reading one wholesaler: where its data comes from, and the
 * shop's schedules for it. The reading is settled first, so an unknown supplier ends in an error
 * before schedules are looked up.
 */
import type { Database } from 'better-sqlite3';
import { suppliersWithoutReader } from '../../../contract/crawlers';
import type { Id } from '../../../contract/values';
import { notFound } from '../../requests/errors';
import type { Shop } from '../../shop';
import { findAddedPage } from '../added-pages/records';
import { findWholesaler } from '../runs/wholesalers';
import { schedulesOf } from '../schedules/schedules';

/** How and when a wholesaler's prices are read, to be kept or handed on: no account, no password and no product. */
export function crawlLogic({ db, stores }: Shop, resourceId: Id, supplier: string): object {
  return {
    supplier,
    ...readingOf(stores.of(resourceId), supplier),
    schedules: schedulesOf(db, resourceId)
      .filter((schedule) => schedule.supplier === supplier)
      .map(({ branch, scheduled_for, repeat_mode, weekdays, enabled }) => {
        // Named one by one, so that a field added to schedules later does not go out unnoticed.
        return { branch, scheduled_for, repeat_mode, weekdays, enabled };
      }),
  };
}

function readingOf(store: Database, supplier: string): object {
  // The order decides: this answer comes before a page the shop has added, and that page before
  // the built-in wholesaler.
  if (suppliersWithoutReader.includes(supplier)) return { state: '尚未接入' };
  const page = findAddedPage(store, supplier);
  if (page) return { state: '已接入', name: page.name, url: page.url, rule: page.rule };
  const wholesaler = findWholesaler(supplier);
  if (!wholesaler) throw notFound('没有找到这个网站，请刷新页面后重试。');
  const { name, branches } = wholesaler;
  return { state: '演示数据', name, branches, collected_fields: ['名称', '价格', '数量折扣', '条码', '库存'] };
}
