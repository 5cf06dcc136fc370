/*
 * Fills the cashiers and a past of sales tickets, day by day up to the present moment. For each
 * day fillSales works out how many tickets there are and when, takes the lines from Baskets and
 * the payments from paymentsOf, and passes the whole ticket to the writer, which stores the sale,
 * its payments and its lines. Days run from the oldest to today and times are sorted within a day,
 * so ids and each till's receipt numbers rise with time. The sums are counted once at the end.
 */
import type { Database } from 'better-sqlite3';
import type { Cents } from '../../../contract/values';
import { countSalesAnew } from '../sales/sums';
import { addDays, instantOf, storeDay, storeTime } from '../store-time';
import { Baskets, paymentsOf, type TicketLine, type TicketPayment } from './baskets';
import type { StockedProduct } from './fill-products';
import { Lottery, Random } from './random';

/** Tickets of a weekday from Sunday to Saturday, compared with an ordinary one. */
const weekdays = [0.62, 0.9, 0.94, 0.98, 1.05, 1.25, 1.38];
/**
 * About 1.017. Dividing by it keeps the weekday factors from raising the number of receipts asked
 * for.
 */
const averageDay = weekdays.reduce((sum, busy) => sum + busy, 0) / 7;
/** Tickets in each half hour from 8:30: shopping before lunch and after work. */
const halfHours = [4, 6, 8, 10, 13, 17, 20, 21, 15, 9, 7, 6, 6, 7, 8, 10, 12, 15, 19, 23, 25, 24, 19, 12, 6];
/**
 * In minutes. The 25 half hours above therefore end at 21:00.
 */
const opensAt = 8 * 60 + 30;

/**
 * Tickets refer to cashiers by their place in this list, counted from 1, so the order matters.
 */
export const demoCashiers = [
  ['1', '陈美玲'],
  ['2', '林志强'],
  ['3', 'Carla Giménez'],
  ['4', 'Martín Ruiz'],
] as const;

/** Without a number of receipts, as many as a shop of this size has in sixty days. */
export function fillSales(db: Database, products: readonly StockedProduct[], now: number, receipts?: number): void {
  const random = new Random(3115);
  const addCashier = db.prepare('INSERT INTO cashiers (number, name) VALUES (?, ?)');
  for (const cashier of demoCashiers) addCashier.run(...cashier);
  if (products.length === 0) return;

  const baskets = new Baskets(random, products);
  const hours = new Lottery(halfHours);
  const days = receipts === undefined ? 60 : 730;
  // 1400 products give 130 tickets a day, and the limit of 380 is reached at 4900. A requested
  // number is met only roughly, because each day is varied and rounded.
  const ordinaryDay = receipts === undefined ? Math.min(380, 30 + products.length / 14) : receipts / days / averageDay;
  const today = storeDay(now);
  const write = ticketWriter(db);
  const numbers = new Map<number, number>();
  for (let daysAgo = days - 1; daysAgo >= 0; daysAgo--) {
    const day = addDays(today, -daysAgo);
    // Noon in UTC, read back in UTC, gives the date's own weekday whatever the time zone of the
    // machine.
    const busy = weekdays[new Date(`${day}T12:00:00Z`).getUTCDay()] ?? 1;
    // Seconds since midnight: the third half hour and a draw of 0.5 give (510 + 75) * 60 = 35100,
    // which is 9:45.
    const times = Array.from({ length: Math.round(ordinaryDay * busy * random.between(0.9, 1.1)) }, () =>
      Math.round((opensAt + (hours.draw(random) + random.next()) * 30) * 60),
    ).sort((a, b) => a - b);
    for (const seconds of times) {
      const at = instantOf(day) + seconds * 1000;
      // The times are sorted, so all later ones of the day are still to come as well.
      if (at > now) break;
      // The second and third till open when the shop is full.
      const till = random.chance(busy * 0.45) ? random.whole(2, 3) : 1;
      // Each till counts on its own: the first starts at 18401, the second at 36801.
      const number = (numbers.get(till) ?? 18_400 * till) + 1;
      numbers.set(till, number);
      const lines = baskets.next(day, daysAgo);
      write({
        receiptNo: `${String(till).padStart(4, '0')}-${String(number).padStart(8, '0')}`,
        register: String(till),
        cashierId: seconds < 15 * 3600 ? till : (till % demoCashiers.length) + 1,
        soldAt: storeTime(at),
        payments: paymentsOf(random, totalOf(lines), daysAgo),
        lines,
      });
    }
  }
  countSalesAnew(db);
}

const totalOf = (lines: readonly TicketLine[]): Cents => lines.reduce((sum, { amountCents }) => sum + amountCents, 0);
const quantityOf = (lines: readonly TicketLine[]): number => lines.reduce((sum, { quantity }) => sum + quantity, 0);

/**
 * Payments in dollars hold US cents and may lack their value in pesos, so the payments can't
 * always be added up to the total of the lines.
 */
interface Ticket {
  receiptNo: string;
  register: string;
  cashierId: number;
  soldAt: string;
  payments: TicketPayment[];
  lines: TicketLine[];
}

function ticketWriter(db: Database): (ticket: Ticket) => void {
  const addSale = db.prepare(`
    INSERT INTO sales (id, receipt_no, register, cashier_id, sold_at, item_count, amount_cents, discount_cents)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?)`);
  const addPayment = db.prepare(
    'INSERT INTO sale_payments (sale_id, method, amount_cents, pesos_cents) VALUES (?, ?, ?, ?)',
  );
  const addLine = db.prepare(`
    INSERT INTO sale_lines (id, sale_id, gid, sold_at, barcode, name, quantity, unit_price_cents, original_price_cents,
      amount_cents, cost_cents, category_id, entry_source, promotion, promotion_group)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`);
  // Both counters live as long as the writer and start at 1, so the tables must be empty and one
  // writer must serve all tickets.
  let saleId = 0;
  let lineId = 0;
  return ({ receiptNo, register, cashierId, soldAt, payments, lines }) => {
    saleId += 1;
    // Full price less what was paid. Two pieces at 100000 cents with a third free: 300000 - 200000
    // = 100000.
    const discount = lines.reduce(
      (sum, line) => sum + Math.round(line.unitCents * line.quantity) - line.amountCents,
      0,
    );
    addSale.run(saleId, receiptNo, register, cashierId, soldAt, quantityOf(lines), totalOf(lines), discount);
    for (const { method, amountCents, pesosCents } of payments)
      addPayment.run(saleId, method, amountCents, pesosCents ?? null);
    for (const { product, offer, ...line } of lines) {
      lineId += 1;
      // The unit price is what a piece really cost the customer: 200000 for three gives 66667,
      // beside the original 100000. The cost is for the whole line, and null where no product is
      // known.
      addLine.run(
        lineId,
        saleId,
        product?.gid ?? null,
        soldAt,
        product?.barcode ?? '',
        line.name,
        line.quantity,
        Math.round(line.amountCents / line.quantity),
        line.unitCents,
        line.amountCents,
        product ? Math.round(line.costCents * line.quantity) : null,
        product?.categoryId ?? null,
        product ? 'scan' : 'no_barcode',
        offer ? JSON.stringify({ type: offer.type, description: offer.description }) : null,
        offer ? `${offer.type}:${product?.gid}` : null,
      );
    }
  };
}
