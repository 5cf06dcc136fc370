/*
 * Checks paymentRecords against a second, plain way of answering. An in-memory database is filled
 * with demonstration payments at a fixed time; listed reads the movements singly, isWanted filters
 * them in JavaScript, and the totals, pages and breakdowns of the reply must match. The tests
 * share this database, and the first one changes some of its movements before the others run.
 * Further tests check the sum of fees and refunds, the echoed filters and refused input.
 */
import BetterSqlite3 from 'better-sqlite3';
import { expect, test } from 'vitest';
import type { MPPaymentRecord, MPRecordsSnapshot } from '../../../contract/payment-notices';
import { prepareStore } from '../../store/content';
import { Random } from '../../store/demo/random';
import { addDays, storeDay } from '../../store/store-time';
import { mainAccount } from '../demonstration/accounts';
import { DemonstrationProvider } from '../demonstration/provider';
import { saveMovement } from './book';
import { movementOf, recordOf } from './movements';
import { paymentRecords } from './snapshot';

const now = Date.parse('2026-03-12T18:42:00Z');
const today = storeDay(now);
const db = new BetterSqlite3(':memory:');
prepareStore(db, 100, now, 500);
new DemonstrationProvider({ isOn: true, accountOf: () => mainAccount, payments: 2500 }).open('shop', db, now);

/**
 * Both ends count, so this is 801 days; a query's own start or end replaces these.
 */
const everything = { start: addDays(today, -800), end: today };
const ask = (query: Record<string, string>): MPRecordsSnapshot =>
  paymentRecords(db, {
    query: { ...everything, ...query },
    noticesUrl: null,
    syncing: false,
    demonstration: true,
    pictureDomain: '',
    today,
  });

/**
 * at is cut to the minute, like "2026-03-12T15:42", the form in which a query names its bounds, so
 * that they compare as text.
 */
type Listed = MPPaymentRecord & { store_id: string; pos_id: string; at: string };

/** One by one, the newest first. */
const listed = (): Listed[] =>
  db
    .prepare<[], [string, string]>('SELECT merchant_id, id FROM payments ORDER BY paid_at DESC, number DESC')
    .raw()
    .all()
    .flatMap(([merchant, id]) => {
      // Read by key, past ChosenPayments, so that a mistake there can't hide in the expected list.
      const movement = movementOf(db, merchant, id);
      if (!movement) return [];
      const { store_id, pos_id, paid_at } = movement;
      return { ...recordOf(movement), store_id, pos_id, at: paid_at.slice(0, 16).replace(' ', 'T') };
    });

/**
 * 1250050 is typed as "12.500,5", which readAmount has to turn back into the same amount.
 */
const argentine = new Intl.NumberFormat('es-AR');
const typed = ({ amount_minor }: Listed): string => argentine.format(amount_minor / 100);

/**
 * The changed statuses and the queries draw from this one generator: another draw anywhere shifts
 * those that follow.
 */
const random = new Random(11);

function randomQuery(all: readonly Listed[]): Record<string, string> {
  // Filters are taken from two payments that exist, so that many queries find something.
  const one = random.of(all);
  const other = random.of(all);
  const maybe = (share: number, query: Record<string, string>): Record<string, string> =>
    random.chance(share) ? query : {};
  // Sorted as text, which is also the order of time here; a range that runs backwards would be
  // refused.
  const [first = '', last = ''] = [one.at, other.at].sort();
  const isByMinute = random.chance(0.5);
  // Where a search by amount and one by reference are both drawn, the later one replaces mode and
  // text.
  return {
    start: isByMinute ? first : first.slice(0, 10),
    end: isByMinute ? last : last.slice(0, 10),
    ...maybe(0.3, { merchant: one.merchant_id }),
    ...maybe(0.4, { direction: random.of(['income', 'expense', 'income,expense']) }),
    ...maybe(0.3, { status: random.of(['failures', 'approved', 'pending,in_process', 'rejected,approved']) }),
    ...maybe(0.3, { channel: `${one.channel},${other.channel}` }),
    ...maybe(0.3, { method: random.of(['cards', 'qr', 'transfer', 'bank_transfer', one.funding_source]) }),
    ...maybe(0.2, { pos: `${one.pos_id || 'x'},${other.pos_id || 'x'}` }),
    ...maybe(0.1, { query_mode: 'amount', query: typed(one) }),
    ...maybe(0.1, { query_mode: 'reference', query: one.id.slice(-6) }),
  };
}

/**
 * Written out again instead of imported, so that a change to the real list shows up here.
 */
const failures = ['rejected', 'cancelled', 'refunded', 'charged_back'];
const methods: Record<string, (record: Listed) => boolean> = {
  cards: ({ funding_source }) => /^(credit|debit|prepaid)_card$/.test(funding_source),
  qr: ({ channel }) => channel === 'qr',
  transfer: ({ channel }) => channel === 'transfer',
  bank_transfer: ({ funding_source }) => funding_source === 'bank_account',
};

function isWanted(record: Listed, query: Record<string, string>): boolean {
  const allows = (name: string, code: string): boolean => !query[name] || query[name].split(',').includes(code);
  const { start = '', end = '', method = '', status } = query;
  const isOfStatus = status === 'failures' ? failures.includes(record.status) : allows('status', record.status);
  const isFound =
    query.query_mode === 'reference'
      ? record.id.includes(query.query ?? '') || record.external_reference.includes(query.query ?? '')
      : !query.query || typed(record) === query.query;
  // The time is cut to the length of the bound: against a day ten characters count, against a
  // minute sixteen, so a payment at 15:42:37 still lies within an end of 15:42.
  return (
    record.at.slice(0, start.length) >= start &&
    record.at.slice(0, end.length) <= end &&
    ['direction', 'channel'].every((name) => allows(name, record[name as 'direction' | 'channel'])) &&
    allows('merchant', record.merchant_id) &&
    allows('pos', record.pos_id || 'none') &&
    isOfStatus &&
    isFound &&
    (!method || (methods[method]?.(record) ?? record.funding_source === method))
  );
}

const sum = (records: readonly Listed[]): number =>
  records.reduce(
    (total, record) => total + (record.status === 'approved' ? record.amount_minor - record.refunded_minor : 0),
    0,
  );

test('figures, lists and pages of any query agree with the movements one by one, also after some have changed', () => {
  // One movement in forty is saved anew with a drawn status, which makes saveMovement take the
  // former amounts off the sums and add the new ones.
  for (const { merchant_id, id } of listed().filter((_, place) => place % 40 === 0)) {
    const movement = movementOf(db, merchant_id, id);
    if (movement) saveMovement(db, { ...movement, status: random.of(['refunded', 'approved', 'rejected']) }, now);
  }
  const all = listed();
  let found = 0;
  for (let round = 0; round < 150; round++) {
    const query = randomQuery(all);
    const wanted = all.filter((record) => isWanted(record, query));
    // Counts rounds with a result, not payments.
    found += Math.min(wanted.length, 1);
    // With 30 payments the page may be 2, which is empty: (30 + 1) / 30 rounds up to 2. With none
    // it stays 1.
    const page = random.whole(1, Math.ceil((wanted.length + 1) / 30));
    const reply = ask({ ...query, page: String(page), page_size: '30' });
    const hint = JSON.stringify(query);
    expect(reply.total, hint).toBe(wanted.length);
    expect(reply.has_more, hint).toBe(wanted.length > page * 30);
    const ids = wanted.slice(page * 30 - 30, page * 30).map(({ id }) => id);
    expect(
      reply.items.map(({ id }) => id),
      hint,
    ).toEqual(ids);

    // Totals are of one direction: expenses when these alone are asked for, otherwise income, even
    // if both are chosen.
    const shown = wanted.filter(
      ({ direction }) => direction === (query.direction === 'expense' ? 'expense' : 'income'),
    );
    for (const [currency, total] of Object.entries(reply.totals)) {
      const ofCurrency = shown.filter((record) => record.currency === currency);
      expect(total, hint).toEqual({
        amount_minor: sum(ofCurrency),
        count: ofCurrency.filter(({ status }) => status === 'approved').length,
      });
      for (const rows of [reply.by_channel, reply.by_method, reply.daily]) {
        const amounts = rows.filter((row) => row.currency === currency).map(({ amount_minor }) => amount_minor);
        expect(
          amounts.reduce((a, b) => a + b, 0),
          hint,
        ).toBe(total.amount_minor);
      }
      for (const direction of ['income', 'expense'] as const) {
        // The breakdowns by direction cover both and count every status, whereas the totals above
        // count approved payments only.
        const ofDirection = wanted.filter((record) => record.currency === currency && record.direction === direction);
        for (const rows of [reply.by_direction, reply.by_direction_channel]) {
          const own = rows.filter((row) => row.currency === currency && row.direction === direction);
          const add = (of: (row: (typeof own)[number]) => number): number => own.reduce((a, row) => a + of(row), 0);
          expect(
            [
              add(({ count }) => count),
              add((row) => (row.direction === 'income' ? row.income_minor : row.expense_minor)),
            ],
            hint,
          ).toEqual([ofDirection.length, sum(ofDirection)]);
        }
      }
    }
  }
  // Without this, queries that find nothing would let the comparisons pass on empty lists.
  expect(found, 'queries that found something').toBeGreaterThan(60);
});

test('what fees, taxes and refunds leave of a payment adds up to the last centavo', () => {
  const settled = listed().flatMap(({ merchant_id, id }) => movementOf(db, merchant_id, id) ?? []);
  // Only where all charges are known can the parts make up the whole.
  const whole = settled.filter(({ facts }) => facts.financial_charges_complete);
  expect(whole.length).toBeGreaterThan(2000);
  for (const { amount_minor, refunded_minor, facts, id } of whole) {
    // Of a charge of 600 with 100 given back, 500 is kept. With a net of 9500 and no refund that
    // makes an amount of 10000.
    const kept = (facts.financial_charges ?? []).map((one) => one.original_minor - (one.refunded_minor ?? 0));
    expect(
      kept.reduce((a, b) => a + b, (facts.net_minor ?? 0) + refunded_minor),
      id,
    ).toBe(amount_minor);
  }
});

test.each<[Record<string, string>, object]>([
  [
    { direction: 'income,expense', status: 'rejected,approved,rejected', store: 'closed-store' },
    {
      selected_filters: {
        direction: ['income', 'expense'],
        status: ['rejected', 'approved'],
        store: ['closed-store'],
        pos: [],
      },
    },
  ],
  [{ channel: 'transfer,qr' }, { selected_channels: ['transfer', 'qr'], selected_funding_sources: [] }],
  // A phone sends both once it knows that both are understood.
  [{ method: 'debit_card,unknown' }, { selected_funding_sources: ['debit_card', 'unknown'] }],
  [
    { method: 'debit_card', funding_source: 'debit_card', summary_only: 'true' },
    { selected_funding_sources: ['debit_card'], summary_only: true, items: [] },
  ],
])('says which filters %j it has applied', (query, echo) => {
  // Only the named fields are compared. A repeated code comes back once, in the order of first
  // mention.
  expect(ask(query)).toMatchObject({ ...echo, filter_multi_select: true, channel_multi_select: true });
});

test.each<Record<string, string>>([
  { start: '2026-02-30' },
  { start: today, end: addDays(today, -1) },
  { query: 'doce mil' },
  { query_mode: 'reference', query: '12' },
  { page: '0' },
])('refuses %j', (query) => {
  // Any error will do; the reference "12" is refused because it occurs in too many payments.
  expect(() => ask(query)).toThrow();
});
