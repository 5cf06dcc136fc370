import type { Database } from 'better-sqlite3';
import type { ScaleLabelRecord } from '../../../contract/scale-labels';
import type { Cents } from '../../../contract/values';
import { addEvent, noteOverdue } from './events';
import { type ReadLabel, readLabel } from './label-rule';
import { type ScaleSettings, scaleSettings } from './settings';

/** A sale in the shop's books. */
interface LabelledSale {
  saleId: number;
  receiptNo: string;
  soldAt: number;
  /** A till without a network may have kept it for days. */
  bookedAt: number;
  lines: readonly LabelledLine[];
}

interface LabelledLine {
  barcode: string;
  /** The whole code of the label; empty where the till kept only its product. */
  scaleBarcode: string;
  quantity: number;
  amountCents: Cents;
}

/** Tills' clocks are wrong by minutes. */
const clockMs = 10 * 60_000;

/**
 * Ticks off the trays that a sale took from the shelf, one for each label sold, the oldest first. Within the transaction
 * that books the sale, so that both happen once.
 */
export function settleLabels(db: Database, sale: LabelledSale): void {
  const settings = scaleSettings(db);
  if (!settings || settings.sync_mode === 'off') return;
  for (const line of sale.lines) {
    if (line.barcode === '' && line.scaleBarcode === '') continue;
    const count = Number.isInteger(line.quantity) ? line.quantity : 1;
    // A shop may keep a product under the whole code of its label.
    const code = [line.scaleBarcode, line.barcode].find((one) => isLabel(db, settings, one));
    if (code === undefined) settleByProduct(db, settings, sale, line, count);
    else settleByCode(db, settings, sale, code, count);
  }
}

/** Also one that was registered before the rule became another. */
const isLabel = (db: Database, { rule }: ScaleSettings, code: string): boolean =>
  readLabel(rule, code) !== undefined || newestWithCode(db, code) !== undefined;

interface KnownLabel extends ReadLabel {
  number: number;
  state: 'open' | 'found' | 'sold' | 'voided';
}

const newestWithCode = (db: Database, barcode: string): KnownLabel | undefined =>
  db
    .prepare<[string], KnownLabel>(
      `SELECT number, barcode, product_code, amount_minor, state FROM scale_labels WHERE barcode = ?
       ORDER BY number DESC LIMIT 1`,
    )
    .get(barcode);

/** What was on the shelf at the time. A label that waited on its device was filmed after the batch had been begun. */
const onShelf = `state = 'open' AND (SELECT opened_at FROM scale_sessions WHERE id = session_id) <= ?`;

function settleByCode(db: Database, settings: ScaleSettings, sale: LabelledSale, barcode: string, count: number): void {
  const numbers = db
    .prepare<[string, number, number], number>(
      `SELECT number FROM scale_labels WHERE barcode = ? AND ${onShelf} ORDER BY number LIMIT ?`,
    )
    .pluck()
    .all(barcode, sale.soldAt + clockMs, count);
  for (const number of numbers) tickOff(db, settings, sale, number, 'barcode');
  if (numbers.length < count) addException(db, settings, sale, barcode, count - numbers.length);
}

/** What no tray fits was weighed at the till, and carried no label. */
function settleByProduct(
  db: Database,
  settings: ScaleSettings,
  sale: LabelledSale,
  { barcode, amountCents }: LabelledLine,
  count: number,
): void {
  const numbers = db
    .prepare<[string, number, number, number], number>(
      `SELECT number FROM scale_labels WHERE product_code = ? AND amount_minor = ? AND ${onShelf} ORDER BY number LIMIT ?`,
    )
    .pluck()
    .all(barcode, amountCents / count, sale.soldAt + clockMs, count);
  for (const number of numbers) tickOff(db, settings, sale, number, 'product_code');
}

type SaleOfLabel = Pick<LabelledSale, 'saleId' | 'receiptNo' | 'soldAt' | 'bookedAt'>;

/** While the shop still checks the matching, the sale is only noted beside the label. */
function tickOff(
  db: Database,
  { sync_mode }: ScaleSettings,
  { saleId, receiptNo, soldAt, bookedAt }: SaleOfLabel,
  label: number,
  method: NonNullable<ScaleLabelRecord['match_method']>,
): void {
  noteOverdue(db, label, bookedAt);
  const isSettled = sync_mode === 'active';
  const due = db
    .prepare<object, number>(
      `UPDATE scale_labels SET state = @state, sale_id = @saleId, sold_at = @soldAt, match_method = @method,
         was_overdue = due_at <= @soldAt
       WHERE number = @label RETURNING due_at`,
    )
    .pluck()
    .get({ state: isSettled ? 'sold' : 'found', saleId, soldAt, method, label });
  const wasWronglyOverdue = due !== undefined && soldAt < due && due <= bookedAt;
  const detail = { receipt_no: receiptNo };
  if (wasWronglyOverdue) addEvent(db, label, { type: 'overdue_corrected', at: bookedAt, detail });
  if (isSettled) addEvent(db, label, { type: 'sold', at: bookedAt, detail });
}

function addException(
  db: Database,
  { rule }: ScaleSettings,
  sale: LabelledSale,
  barcode: string,
  quantity: number,
): void {
  const known = newestWithCode(db, barcode);
  const label = readLabel(rule, barcode) ?? known;
  if (!label) return;
  db.prepare(
    `INSERT INTO scale_exceptions
       (sale_id, sold_at, barcode, product_code, amount_minor, quantity, label, detail, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    sale.saleId,
    sale.soldAt,
    barcode,
    label.product_code,
    label.amount_minor,
    quantity,
    known?.number ?? null,
    reasonOf(known),
    sale.bookedAt,
  );
}

function reasonOf(known: KnownLabel | undefined): string {
  if (!known) return '收银台售出了一张没有登记过的标签。';
  if (known.state === 'voided') return '收银台售出了一张已经作废的标签。';
  if (known.state === 'open') return '收银台售出这张标签时，它还没有登记。';
  return '同一条码的标签都已售出，收银台又售出了一张。';
}

interface OpenException {
  id: number;
  saleId: number;
  receiptNo: string;
  soldAt: number;
}

/**
 * A label may reach us after its sale, because the phone that filmed it had no network. Then the sale that we couldn't
 * explain is that of this tray.
 */
export function settleEarlierSale(
  db: Database,
  settings: ScaleSettings,
  label: { number: number; barcode: string; filmedSince: number },
  now: number,
): void {
  if (settings.sync_mode === 'off') return;
  const exception = db
    .prepare<[string, number], OpenException>(
      `SELECT e.id, sale_id AS saleId, receipt_no AS receiptNo, e.sold_at AS soldAt
       FROM scale_exceptions e JOIN sales s ON s.id = sale_id
       WHERE barcode = ? AND resolved_at IS NULL AND e.sold_at >= ? ORDER BY e.id LIMIT 1`,
    )
    .get(label.barcode, label.filmedSince - clockMs);
  if (!exception) return;
  tickOff(db, settings, { ...exception, bookedAt: now }, label.number, 'barcode');
  db.prepare(
    `UPDATE scale_exceptions SET quantity = quantity - 1, resolved_at = iif(quantity = 1, ?, NULL) WHERE id = ?`,
  ).run(now, exception.id);
}

/** Somebody has found the matching right: whatever was only noted counts from now on. */
export function settleFoundLabels(db: Database, now: number): void {
  db.prepare(
    `INSERT INTO scale_label_events (label, type, created_at, detail)
     SELECT number, 'sold', ?, json_object('receipt_no', receipt_no)
     FROM scale_labels l JOIN sales s ON s.id = l.sale_id WHERE l.state = 'found'`,
  ).run(now);
  db.exec(`UPDATE scale_labels SET state = 'sold' WHERE state = 'found'`);
}
