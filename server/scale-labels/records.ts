/*
 * Turns stored rows into two answers: one label with its sale and events, and the open
 * disagreements between sales and labels. Both pass through the same conversions on the way out,
 * so that milliseconds become ISO instants and the ids of exceptions become strings. For a single
 * label noteOverdue runs first, then the label is read, and its events last.
 */
import type { Database } from 'better-sqlite3';
import { type ScaleException, type ScaleLabelRecord, scaleLabelsOnPage } from '../../contract/scale-labels';
import type { Cents } from '../../contract/values';
import { notFound } from '../requests/errors';
import { noteOverdue } from '../store/scale-labels/events';
import { rowOf, type StoredLabel, shownState } from './label-states';

const instant = (at: number): string => new Date(at).toISOString();

interface DetailedLabel extends StoredLabel {
  product_code: string;
  rule_version: number;
  match_method: ScaleLabelRecord['match_method'];
  was_overdue: 0 | 1;
  void_reason: string;
  void_note: string;
  receipt_no: string | null;
  register: string | null;
  cashier: string | null;
}

interface EventRow {
  type: ScaleLabelRecord['events'][number]['type'];
  created_at: number;
  detail: string;
}

/** The whole story of one tray. */
export function labelRecord(db: Database, number: number, now: number): ScaleLabelRecord {
  // Has to come before both reads, so that whatever it notes about this label already shows in the
  // same answer.
  noteOverdue(db, number, now);
  // Left joins, because an unsold label has no sale: an inner join would drop it and it would
  // count as not found. Its receipt_no, register and cashier then come as null and go out as empty
  // texts.
  const label = db
    .prepare<[number], DetailedLabel>(
      `SELECT l.*, receipt_no, register, c.name AS cashier FROM scale_labels l
       LEFT JOIN sales s ON s.id = sale_id LEFT JOIN cashiers c ON c.id = cashier_id WHERE l.number = ?`,
    )
    .get(number);
  if (!label) throw notFound('没有找到这张标签。');
  // Sorted by id and not by created_at, so that events of the same millisecond keep a fixed order.
  const events = db
    .prepare<[number], EventRow>('SELECT type, created_at, detail FROM scale_label_events WHERE label = ? ORDER BY id')
    .all(number);
  return {
    ...rowOf(label, now),
    product_code: label.product_code,
    rule_version: label.rule_version,
    registered_at: instant(label.created_at),
    due_at: instant(label.due_at),
    sold_at: label.sold_at === null ? null : instant(label.sold_at),
    receipt_no: label.receipt_no ?? '',
    cashier: label.cashier ?? '',
    register: label.register ?? '',
    match_method: label.match_method,
    was_overdue: label.was_overdue === 1,
    void_reason: label.void_reason,
    void_note: label.void_note,
    events: events.map((event) => ({ ...event, created_at: instant(event.created_at) })),
    explanation: shownState(label, now),
  };
}

interface ExceptionRow {
  id: number;
  detail: string;
  created_at: number;
  /**
   * Null where no label belongs to the sale. label_id then stays null instead of becoming a text.
   */
  label: number | null;
  receipt_no: string;
  product_code: string;
  barcode: string;
  amount_minor: Cents;
  quantity: number;
  sold_at: number;
}

/** What sales and labels disagree about, the newest first. */
export const openExceptions = (db: Database, page: number): ScaleException[] =>
  db
    .prepare<[number, number], ExceptionRow>(
      `SELECT e.*, receipt_no FROM scale_exceptions e JOIN sales s ON s.id = sale_id
       WHERE resolved_at IS NULL ORDER BY e.id DESC LIMIT ? OFFSET ?`,
    )
    .all(scaleLabelsOnPage, (page - 1) * scaleLabelsOnPage)
    .map(({ id, detail, created_at, label, receipt_no, product_code, barcode, amount_minor, quantity, sold_at }) => ({
      id: String(id),
      detail,
      created_at: instant(created_at),
      context: { receipt_no, product_code, barcode, amount_minor, quantity, sold_at: instant(sold_at) },
      label_id: label === null ? null : String(label),
    }));
