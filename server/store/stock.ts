/*
 * Books the stock corrections that come with a product's save and lists them again for a period. A
 * correction has to pass the checks before the new stock is written, followed by a record of how
 * much, why, by whom and on which device. Times are stored in UTC and given out with the shop's
 * offset.
 */
import type { Database } from 'better-sqlite3';
import type { InventoryChange } from '../../contract/editor';
import { conflict, invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { storeInstant } from './store-time';

/** Who is at work, for the stock's own record. */
export interface Operator {
  name: string;
  device: string;
}

const most = 999_999_999;

/** Books the change of the stock that a save carries, if any. */
export function changeStock(db: Database, gid: number, fields: Fields, operator: Operator, now: number): void {
  const delta = fields.optionalNumber('inventory_delta', { min: -most, max: most }) ?? 0;
  if (delta === 0) return;
  // The tolerance is for floating point: 0.12345 becomes 1234.5, which is 0.5 off and refused,
  // while a tiny error in the product passes.
  if (Math.abs(delta * 10_000 - Math.round(delta * 10_000)) > 0.001)
    throw invalidInput('库存增减最多保留四位小数。', 'inventory_delta');
  const stock = db.prepare<[number], number>('SELECT stock FROM products WHERE gid = ?').pluck().get(gid) ?? 0;
  const expected = fields.optionalNumber('inventory_expected_stock');
  if (expected !== undefined && Math.abs(expected - stock) > 0.00001)
    throw conflict('库存刚刚有变化，请重新打开商品核对后再调整。');
  // Rounding drops what binary addition leaves over: 0.1 + 0.2 is stored as 0.3.
  const changed = Math.round((stock + delta) * 10_000) / 10_000;
  // Only going down needs the confirmation; +2 on a stock of -5 gives -3 and passes.
  if (changed < 0 && delta < 0 && !fields.flag('confirm_negative_stock'))
    throw invalidInput('调整后库存为负数，请确认后再保存。', 'inventory_delta');
  db.prepare('UPDATE products SET stock = ? WHERE gid = ?').run(changed, gid);
  db.prepare(
    `INSERT INTO inventory_changes (gid, changed_at, delta, reason, operator_name, device_name)
     VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(
    gid,
    new Date(now).toISOString(),
    delta,
    fields.optionalText('inventory_reason', { max: 200 }) ?? '未填写',
    operator.name,
    operator.device,
  );
}

/** The newest first, at most sixty. */
export function inventoryChanges(db: Database, barcode: string, from: number, to: number): InventoryChange[] {
  // The bounds are texts in the same UTC form as the stored times, so BETWEEN compares them by
  // time, both ends included.
  return db
    .prepare<[string, string, string], InventoryChange>(
      `SELECT i.changed_at, i.delta, i.reason, i.device_name, p.barcode, p.name AS product_name, i.operator_name
       FROM products p JOIN inventory_changes i ON i.gid = p.gid
       WHERE p.barcode = ? AND i.changed_at BETWEEN ? AND ? ORDER BY i.changed_at DESC LIMIT 60`,
    )
    .all(barcode, new Date(from).toISOString(), new Date(to).toISOString())
    .map((change) => ({ ...change, changed_at: storeInstant(Date.parse(change.changed_at)) }));
}
