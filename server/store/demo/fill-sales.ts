import type { Database } from 'better-sqlite3';
import type { Day } from '../../../contract/values';
import { addDays, instantOf, storeDay, storeTime } from '../store-time';
import type { StockedProduct } from './fill-products';
import { Lottery, Random } from './random';

const days = 60;
/** Tickets of a weekday from Sunday to Saturday, compared with an ordinary one. */
const weekdays = [0.62, 0.9, 0.94, 0.98, 1.05, 1.25, 1.38];
/** Tickets in each half hour from 8:30: shopping before lunch and after work. */
const halfHours = [4, 6, 8, 10, 13, 17, 20, 21, 15, 9, 7, 6, 6, 7, 8, 10, 12, 15, 19, 23, 25, 24, 19, 12, 6];
const opensAt = 8 * 60 + 30;

const cashiers = [
  ['1', '陈美玲'],
  ['2', '林志强'],
  ['3', 'Carla Giménez'],
  ['4', 'Martín Ruiz'],
] as const;

/** How often people pay in each way. */
const payments = [
  ['pesos', 27],
  ['mercado_pago', 21],
  ['debit', 17],
  ['credit', 11],
  ['qr', 9],
  ['cuenta_dni', 7],
  ['transfer', 5],
  ['point', 2],
  ['fiado', 1],
] as const;

export function fillSales(db: Database, products: readonly StockedProduct[], now: number): void {
  const random = new Random(3115);
  const addCashier = db.prepare('INSERT INTO cashiers (number, name) VALUES (?, ?)');
  for (const cashier of cashiers) addCashier.run(...cashier);
  if (products.length === 0) return;

  const demand = new Lottery(products.map((product) => product.demand));
  const hours = new Lottery(halfHours);
  const ways = new Lottery(payments.map(([, share]) => share));
  const ordinaryDay = Math.min(380, 30 + products.length / 14);
  const today = storeDay(now);
  const write = ticketWriter(db);
  const receipts = new Map<number, number>();
  for (let daysAgo = days - 1; daysAgo >= 0; daysAgo--) {
    const day = addDays(today, -daysAgo);
    const busy = weekdays[new Date(`${day}T12:00:00Z`).getUTCDay()] ?? 1;
    const times = Array.from({ length: Math.round(ordinaryDay * busy * random.between(0.9, 1.1)) }, () =>
      Math.round((opensAt + (hours.draw(random) + random.next()) * 30) * 60),
    ).sort((a, b) => a - b);
    for (const seconds of times) {
      const at = instantOf(day) + seconds * 1000;
      if (at > now) break;
      // The second and third till open when the shop is full.
      const till = random.chance(busy * 0.45) ? random.whole(2, 3) : 1;
      const number = (receipts.get(till) ?? 18_400 * till) + 1;
      receipts.set(till, number);
      write({
        receiptNo: `${String(till).padStart(4, '0')}-${String(number).padStart(8, '0')}`,
        register: String(till),
        cashierId: seconds < 15 * 3600 ? till : (till % cashiers.length) + 1,
        soldAt: storeTime(at),
        method: payments[ways.draw(random)]?.[0] ?? 'pesos',
        lines: basket(random, products, demand, day),
      });
    }
  }
}

interface Line {
  product: StockedProduct;
  quantity: number;
  unitCents: number;
  amountCents: number;
}

function basket(random: Random, products: readonly StockedProduct[], demand: Lottery, day: Day): Line[] {
  const chosen = new Map<number, Line>();
  for (let left = 1 + Math.floor(random.next() ** 2 * 12); left > 0; left--) {
    const product = products[demand.draw(random)];
    if (!product || chosen.has(product.gid)) continue;
    const quantity = product.loose
      ? Math.round(random.between(0.15, 2.2) * 1000) / 1000
      : random.chance(0.22)
        ? random.whole(2, 6)
        : 1;
    const unitCents = Math.round((day < product.priceSince ? product.earlierPrice : product.price) * 100);
    chosen.set(product.gid, { product, quantity, unitCents, amountCents: Math.round(unitCents * quantity) });
  }
  return [...chosen.values()];
}

interface Ticket {
  receiptNo: string;
  register: string;
  cashierId: number;
  soldAt: string;
  method: string;
  lines: Line[];
}

function ticketWriter(db: Database): (ticket: Ticket) => void {
  const addSale = db.prepare(`
    INSERT INTO sales (id, receipt_no, register, cashier_id, sold_at, item_count, amount_cents)
    VALUES (?, ?, ?, ?, ?, ?, ?)`);
  const addPayment = db.prepare('INSERT INTO sale_payments (sale_id, method, amount_cents) VALUES (?, ?, ?)');
  const addLine = db.prepare(`
    INSERT INTO sale_lines (sale_id, gid, sold_at, barcode, name, quantity, unit_price_cents, original_price_cents,
      amount_cents, cost_cents, category_id)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`);
  let id = 0;
  return ({ receiptNo, register, cashierId, soldAt, method, lines }) => {
    id += 1;
    const total = lines.reduce((sum, { amountCents }) => sum + amountCents, 0);
    addSale.run(id, receiptNo, register, cashierId, soldAt, lines.length, total);
    addPayment.run(id, method, total);
    for (const { product, quantity, unitCents, amountCents } of lines)
      addLine.run(
        id,
        product.gid,
        soldAt,
        product.barcode,
        product.name,
        quantity,
        unitCents,
        unitCents,
        amountCents,
        Math.round(product.cost * quantity * 100),
        product.categoryId,
      );
  };
}
