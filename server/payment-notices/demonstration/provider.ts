import type { Database } from 'better-sqlite3';
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import type { Id } from '../../../contract/values';
import { storeDay } from '../../store/store-time';
import { readingState, saveMovement, saveReading } from '../records/book';
import { movementOf } from '../records/movements';
import { addDemoAccounts, mainAccount, tillOf } from './accounts';
import { drawPayments, expensesSince } from './history';
import { electronicMethods, movementsOfSale, type TillPayment } from './payments';
import { sampleMovements } from './samples';

interface DemonstrationOptions {
  /** Without it no payment is ever made up: a shop would take it for money. */
  isOn: boolean;
  /** Of a shop that begins with what came in until now. */
  accountOf(resourceId: Id): Id | undefined;
  /** Movements of the main shop's last two years; without a number, those of the sales that it has. */
  payments?: number;
}

/**
 * Stands in for the payment provider, which can't be reached from here: what a till of the demonstration takes by QR, card
 * terminal or transfer arrives as if somebody had paid it. Tests set its members.
 */
export class DemonstrationProvider {
  /** How long it takes to read its records. */
  pauseMs = 2500;
  /** Why they can't be read. */
  failure: string | undefined;
  private readonly opened = new Set<Id>();

  constructor(private readonly options: DemonstrationOptions) {
    if (!options.isOn) this.failure = '这台服务器还不能读取 Mercado Pago 的官方记录。';
  }

  get isOn(): boolean {
    return this.options.isOn;
  }

  /** As the demonstration's wholesalers do with passwords, it takes every token but one. */
  readonly accepts = (token: string): boolean => token !== 'incorrecto';

  /** It keeps to the day on which it said that money can be spent. */
  withReleases(payment: MPPaymentDetail, now: number): MPPaymentDetail {
    const isDue = payment.money_release_at !== null && Date.parse(payment.money_release_at) <= now;
    return this.isOn && isDue ? { ...payment, money_release_status: 'released' } : payment;
  }

  /** Before anything is read: the first time, its history is made. */
  open(resourceId: Id, db: Database, now: number): void {
    if (this.opened.has(resourceId)) return;
    const { isOn, accountOf, payments } = this.options;
    const account = accountOf(resourceId);
    if (isOn && account && readingState(db).position === 0)
      db.transaction(() => fillHistory(db, now, account, payments))();
    this.opened.add(resourceId);
  }

  /** Whether it has such a payment; what it has was read just now. */
  confirms(db: Database, merchantId: Id, id: string): boolean {
    return !this.failure && movementOf(db, merchantId, id) !== undefined;
  }

  /** Answers how many payments have come since the last time. */
  readInto(db: Database, now: number): number {
    if (this.failure) return 0;
    const merchantId = db
      .prepare<[], Id>('SELECT merchant_id FROM payment_accounts ORDER BY merchant_id')
      .pluck()
      .get();
    const payments = merchantId === undefined ? [] : takeNewPayments(db, merchantId);
    for (const payment of payments)
      for (const movement of movementsOfSale(payment, false)) saveMovement(db, movement, now);
    return payments.length;
  }
}

const lastSaleName = 'payments_demonstrated_until';

interface PaidSale {
  id: number;
  receipt_no: string;
  register: string;
  sold_at: string;
  method: string;
  amount_cents: number;
}

/** Of the sales that weren't looked at before. */
function takeNewPayments(db: Database, merchantId: Id): TillPayment[] {
  const setting = db.prepare<[string], string>('SELECT value FROM store_settings WHERE name = ?').pluck();
  const last = Number(setting.get(lastSaleName) ?? 0);
  const newest = db.prepare<[], number>('SELECT coalesce(max(id), 0) FROM sales').pluck().get() ?? 0;
  if (newest <= last) return [];
  db.prepare('INSERT OR REPLACE INTO store_settings (name, value) VALUES (?, ?)').run(lastSaleName, String(newest));
  return db
    .prepare<[number, string], PaidSale>(
      `SELECT s.id, receipt_no, register, sold_at, method, pay.amount_cents
       FROM sales s JOIN sale_payments pay ON pay.sale_id = s.id
       WHERE s.id > ? AND method IN (SELECT value FROM json_each(?)) AND pay.amount_cents > 0 ORDER BY s.id`,
    )
    .all(last, JSON.stringify(electronicMethods))
    .map(({ id, receipt_no, register, sold_at, method, amount_cents }) => ({
      number: id * electronicMethods.length + electronicMethods.indexOf(method),
      at: Date.parse(`${sold_at.replace(' ', 'T')}-03:00`),
      amount: amount_cents,
      method,
      receipt: receipt_no,
      till: tillOf(merchantId, register),
    }));
}

function fillHistory(db: Database, now: number, account: Id, count?: number): void {
  addDemoAccounts(db, account);
  const isMain = account === mainAccount;
  const ofSales = takeNewPayments(db, account);
  const payments = count === undefined || !isMain ? ofSales : drawPayments(now, count);
  for (const payment of payments)
    for (const movement of movementsOfSale(payment, payment.at < now - 3_600_000)) saveMovement(db, movement, now);
  const first = storeDay(payments[0]?.at ?? now);
  const samples = isMain ? sampleMovements(tillOf(account, '1'), now) : [];
  for (const movement of [...expensesSince(account, first, now), ...samples]) saveMovement(db, movement, now);
  saveReading(db, now, { known: { first, last: storeDay(now) }, last_synced: new Date(now).toISOString() });
}
