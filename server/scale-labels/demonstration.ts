/*
 * Fills a demonstration shop with labels that fit the sales it already has. addDemoLabels stores
 * the settings, registers and settles a label for each chosen sale but one, settles that one
 * without a label, and then adds trays that stay unsold, one of them voided. Batches serves both
 * the sold and the unsold trays, so they share a day's session and one running count. It all
 * happens in one transaction, so the shop is filled completely or not at all.
 */
import type { Database } from 'better-sqlite3';
import { checkDigit } from '../../client/core/values/ean13';
import { usualScaleRule } from '../../contract/scale-labels';
import type { Cents } from '../../contract/values';
import { Random } from '../store/demo/random';
import { readLabel } from '../store/scale-labels/label-rule';
import { type ScaleSettings, saveScaleSettings, scaleSettings } from '../store/scale-labels/settings';
import { settleLabels } from '../store/scale-labels/settling';
import { addDays, instantOf, storeDay } from '../store/store-time';
import { voidLabel } from './corrections';
import { addLabel, openSession } from './registrations';

/**
 * Used both as the shop's stored settings and as the rule by which Batches reads its own codes, so
 * the two can't drift apart.
 */
const settings: ScaleSettings = {
  rule: usualScaleRule,
  rule_version: 1,
  sync_mode: 'active',
  grants: {},
  set_up_by: '',
};

interface SoldTray {
  saleId: number;
  receiptNo: string;
  barcode: string;
  amountCents: Cents;
  /** By the shop's clock. */
  soldAt: string;
}

/**
 * Today counts as one of them, so the query starts at 1 - 10, nine days ago.
 */
const daysShown = 10;
const traysADay = 3;
/** What else was packed: how many days ago, and how many trays with the same label. Two lie there too long. */
const unsold = [
  [0, 5],
  [0, 1],
  [0, 3],
  [0, 1],
  [0, 2],
  [0, 1],
  [1, 1],
  [1, 4],
  [1, 1],
  [2, 2],
  [3, 1],
  [5, 1],
  [8, 1],
  [9, 1],
] as const;

/** The butcher's last ten days: what the tills have sold of his trays, what is left, and what nobody can explain. */
export function addDemoLabels(db: Database, now: number): void {
  // Settings are there once this has run, so a second call adds nothing, and a shop with its own
  // settings is left alone.
  if (scaleSettings(db)) return;
  const fill = db.transaction(() => {
    saveScaleSettings(db, settings);
    const batches = new Batches(db, now);
    // The query returns the newest sale first, so the latest one stays unexplained. Without sales
    // it is undefined.
    const [unexplained, ...sold] = soldTrays(db, now);
    for (const tray of sold) {
      // The label has to be registered before its sale is settled. The first ten characters of
      // soldAt are the day.
      batches.add(codeOf(tray.barcode, tray.amountCents), tray.soldAt.slice(0, 10));
      settle(db, tray);
    }
    if (unexplained) settle(db, unexplained);
    addUnsold(db, batches, now);
  });
  fill.immediate();
}

function addUnsold(db: Database, batches: Batches, now: number): void {
  const random = new Random(255);
  const products = weighedProducts(db);
  if (products.length === 0) return;
  const labels = unsold.flatMap(([daysAgo, alike]) => {
    const { barcode, price } = random.of(products);
    // Treated as whole pesos and capped at five digits, the room a code has for the amount. A
    // price of 10000 and a factor of 0.5 give 5000 pesos, passed on as 500000 cents.
    const pesos = Math.min(99_999, Math.round(price * random.between(0.4, 1.6)));
    const day = addDays(storeDay(now), -daysAgo);
    return Array.from({ length: alike }, () => batches.add(codeOf(barcode, pesos * 100), day));
  });
  // The first entry of the unsold list fills indexes 0 to 4, so this is the single tray of the
  // second entry. It is undefined if its code couldn't be read.
  const torn = labels[5];
  if (torn !== undefined) voidLabel(db, torn, { reason: 'damaged', note: '包装破了' }, now);
}

/** One each morning, before the shop opens. */
class Batches {
  private readonly sessions = new Map<string, ReturnType<typeof openSession>>();
  private count = 0;

  constructor(
    private readonly db: Database,
    private readonly now: number,
  ) {}

  /**
   * Returns the label's number, or undefined for a code that the rule can't read; such a code
   * opens no session and isn't counted.
   */
  add(code: string, day: string): number | undefined {
    const label = readLabel(settings.rule, code);
    if (!label) return undefined;
    // 7:40 by the shop's day, but at least a minute ago. Filled at 6:00, today's session begins at
    // 5:59.
    const at = Math.min(instantOf(day, 7 * 60 + 40), this.now - 60_000);
    const session = this.sessions.get(day) ?? openSession(this.db, '', at);
    this.sessions.set(day, session);
    this.count += 1;
    // The count puts each label a second after the one before and runs on across days. With at
    // most 29 sold and 25 unsold trays it stays below the minute kept free above, so no label is
    // dated in the future.
    return addLabel(this.db, settings, { label, requestId: `demo-${this.count}`, session }, at + this.count * 1000)
      .number;
  }
}

function codeOf(productCode: string, amount: Cents): string {
  // Seven digits of product and five of pesos, then the check digit: 2000007 at 1250000 cents
  // gives 200000712500 and a final 1. The amount must be whole pesos, or a decimal point would get
  // into the code.
  const first12 = productCode + String(amount / 100).padStart(5, '0');
  return `${first12}${checkDigit(first12)}`;
}

/** Sales that a label can have priced, as its amounts are whole pesos: the last ones of each day. */
const soldTrays = (db: Database, now: number): SoldTray[] =>
  db
    .prepare<[string, number], SoldTray>(
      `SELECT * FROM (
         SELECT s.id AS saleId, receipt_no AS receiptNo, barcode, l.amount_cents AS amountCents, s.sold_at AS soldAt,
           row_number() OVER (PARTITION BY substr(s.sold_at, 1, 10) ORDER BY s.sold_at DESC) AS place
         FROM sales s JOIN sale_lines l ON l.sale_id = s.id
         WHERE s.sold_at >= ? AND barcode GLOB '20[0-9][0-9][0-9][0-9][0-9]' AND l.amount_cents % 100 = 0
           AND l.amount_cents BETWEEN 100 AND 9999900)
       WHERE place <= ? ORDER BY soldAt DESC`,
    )
    .all(addDays(storeDay(now), 1 - daysShown), traysADay);

function settle(db: Database, { saleId, receiptNo, barcode, amountCents, soldAt }: SoldTray): void {
  // The stored text has a space and no zone, so both are put in: 10:15 in the shop becomes 13:15
  // UTC.
  const at = Date.parse(`${soldAt.replace(' ', 'T')}-03:00`);
  const line = { barcode, scaleBarcode: codeOf(barcode, amountCents), quantity: 1, amountCents };
  settleLabels(db, { saleId, receiptNo, soldAt: at, bookedAt: at, lines: [line] });
}

const weighedProducts = (db: Database): { barcode: string; price: number }[] =>
  db
    .prepare<[], { barcode: string; price: number }>(
      `SELECT barcode, retail_price AS price FROM products
       WHERE barcode GLOB '20[0-9][0-9][0-9][0-9][0-9]' AND retail_price > 0 ORDER BY gid LIMIT 40`,
    )
    .all();
