/*
 * Keeps the deletions that tills report and lists them by day. keepDeletion stores the whole event
 * as JSON, next to the columns that are needed to find it; deletionsOfDay unpacks the JSON and
 * adds device and cashier. Both sides write times as UTC text from toISOString, which is why
 * comparing and sorting occurred_at as text follows the time.
 */
import type { Database } from 'better-sqlite3';
import type { CashierDeletionEvent, CashierDeletionReply, CashierDeletions } from '../../contract/cashier';
import type { Day } from '../../contract/values';
import type { Till } from '../checkout/till';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { addDays, instantOf } from '../store/store-time';

/**
 * The limit handed to the reader of an event's items.
 */
const mostLines = 2000;

/** Kept once. The till sends them in their order and stops at the first that isn't taken, so what is odd is kept as it came. */
export function keepDeletion(till: Till, fields: Fields): CashierDeletionReply {
  const event = readEvent(fields);
  // A repeated operation_id is ignored and still answered as accepted, so a till whose reply was
  // lost can go on to its next event. The subquery finds the cashier only among the account's own
  // entries and gives NULL if the entry isn't known yet.
  till.db
    .prepare(
      `INSERT OR IGNORE INTO till_deletions (operation_id, account_id, device_name, cashier_id, occurred_at, event)
       VALUES (@operation_id, @account_id, @device_name,
         (SELECT cashier_id FROM till_entries WHERE id = @entry_id AND account_id = @account_id), @occurred_at, @event)`,
    )
    .run({
      operation_id: event.operation_id,
      account_id: till.accountId,
      device_name: till.deviceName,
      entry_id: event.entry_id,
      occurred_at: event.occurred_at,
      event: JSON.stringify(event),
    });
  return { accepted: true, resource_id: till.resourceId, operation_id: event.operation_id };
}

function readEvent(fields: Fields): CashierDeletionEvent {
  // Parsed and written anew, so that other offsets become comparable: 2026-03-05T10:00:00-03:00 is
  // kept as 2026-03-05T13:00:00.000Z.
  const occurredAt = Date.parse(fields.text('occurred_at', { max: 40 }));
  if (Number.isNaN(occurredAt)) throw invalidInput('删除记录的时间不正确。', 'occurred_at');
  return {
    operation_id: fields.text('operation_id', { max: 100 }),
    entry_id: fields.optionalText('entry_id', { max: 100 }) ?? '',
    receipt_number: fields.optionalText('receipt_number', { max: 60 }) ?? '',
    kind: fields.oneOf('kind', ['item', 'order']),
    occurred_at: new Date(occurredAt).toISOString(),
    total_cents: fields.whole('total_cents'),
    items: fields.records('items', mostLines).map((item) => ({
      product_code: item.keptText('product_code'),
      name: item.keptText('name'),
      quantity: item.text('quantity', { max: 30 }),
      unit_price_cents: item.whole('unit_price_cents'),
      total_cents: item.whole('total_cents'),
    })),
  };
}

/** Of one day, the newest first. A till without a network may tell of them before it tells who had signed in. */
export function deletionsOfDay(db: Database, day: Day): CashierDeletions {
  // The start of the day belongs to it and the start of the next day doesn't, so an event at
  // midnight is listed on one day only.
  const bounds = [day, addDays(day, 1)].map((limit) => new Date(instantOf(limit)).toISOString());
  // The cashier is the one stored on arrival, else the one of an entry that has come in since,
  // else 0. On a day with more than 500 events the oldest are left out.
  const rows = db
    .prepare<string[], { event: string; device_name: string; cashier_id: number }>(
      `SELECT d.event, d.device_name, coalesce(d.cashier_id, e.cashier_id, 0) AS cashier_id FROM till_deletions d
       LEFT JOIN till_entries e ON e.id = d.event ->> 'entry_id' AND e.account_id = d.account_id
       WHERE d.occurred_at >= ? AND d.occurred_at < ? ORDER BY d.occurred_at DESC LIMIT 500`,
    )
    .all(...bounds);
  // The columns are spread last, so device_name and cashier_id come from the server's row even if
  // the event had such keys.
  return {
    items: rows.map(({ event, ...by }) => ({ ...(JSON.parse(event) as CashierDeletionEvent), ...by })),
  };
}
