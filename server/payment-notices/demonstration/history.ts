/*
 * Draws the past of a demonstration account: payments at the till over two years, and what the
 * shop spent day by day. Both use a random source with a fixed seed, so the same arguments give
 * the same history. Every draw moves that source on, so adding, removing or reordering one changes
 * all that follow.
 */
import type { Day, Id } from '../../../contract/values';
import { Random } from '../../store/demo/random';
import { wholesalers } from '../../store/demo/suppliers';
import { addDays, instantOf, storeDay } from '../../store/store-time';
import type { Movement } from '../records/movements';
import { mainAccount, tillOf, wholesaleTill } from './accounts';
import { type DemoPayment, electronicMethods, expenseOf, type TillPayment } from './payments';

const days = 730;
/** Beyond all sales of the demonstration. */
const firstNumber = 300_000_000;

/** Two years of payments at the till, the oldest first. */
export function drawPayments(now: number, count: number): TillPayment[] {
  const random = new Random(4820);
  const today = storeDay(now);
  return Array.from({ length: count }, (_, place) => {
    // Spreads the payments evenly over the days. With 1,460 of them each day gets two: the first
    // falls 729 days before today, the last on today.
    const day = addDays(today, Math.floor((place * days) / count) - days + 1);
    const at = instantOf(day, random.whole(8 * 60 + 30, 21 * 60)) + random.whole(0, 59) * 1000;
    const register = String(random.whole(1, 3));
    // A time later today is brought back to now, so that no payment lies in the future. The cube
    // makes small amounts common and large ones rare: a draw of 0.5 gives 11,550 and thus
    // 11,550,000 minor units.
    return {
      number: firstNumber + place,
      at: Math.min(at, now),
      amount: Math.round(300 + random.next() ** 3 * 90_000) * 1000,
      method: random.of(electronicMethods),
      receipt: `000${register}-${String(place).padStart(8, '0')}`,
      till: random.chance(0.1) ? wholesaleTill : tillOf(mainAccount, register),
    };
  });
}

type Spending = Pick<DemoPayment, 'channel' | 'source'> & { to: readonly string[]; description: string; pesos: number };

const spendings: readonly Spending[] = [
  {
    channel: 'transfer',
    source: 'account_money',
    to: wholesalers.map(({ name }) => name),
    description: 'Transferencia de dinero',
    pesos: 420_000,
  },
  {
    channel: 'unknown',
    source: 'account_money',
    to: ['Autopistas del Oeste'],
    description: 'Pago de peaje',
    pesos: 2400,
  },
  { channel: 'unknown', source: 'debit_card', to: ['Estación Ruta 7'], description: 'Compra', pesos: 48_000 },
  { channel: 'qr', source: 'account_money', to: ['Ferretería El Tornillo'], description: 'Compra', pesos: 16_500 },
];

/** What the shop paid out of its account, some of it each day. */
export function expensesSince(account: Id, first: Day, now: number): Movement[] {
  const random = new Random(Number(account));
  const expenses: Movement[] = [];
  for (let day = first; day <= storeDay(now); day = addDays(day, 1))
    for (const [place, { to, pesos, ...spending }] of spendings.entries()) {
      const at = instantOf(day, random.whole(7 * 60, 19 * 60));
      // Rounded to whole pesos before turning into minor units: 16,500 pesos vary between 8,250
      // and 26,400.
      const amount = Math.round(pesos * random.between(0.5, 1.6)) * 100;
      const payment = { ...spending, to: random.of(to), amount, at, ...tillOf(account, '1') };
      // The days since 1970, times ten, plus the place in the list: unique as long as there are no
      // more than ten spendings.
      const id = String(122_000_000_000 + (Date.parse(day) / 86_400_000) * 10 + place);
      // The chance is drawn before the clock is looked at, so the number of draws doesn't depend
      // on the time of day. What would lie ahead is left out.
      if (random.chance(0.6) && at < now) expenses.push(expenseOf({ ...payment, id }));
    }
  return expenses;
}
