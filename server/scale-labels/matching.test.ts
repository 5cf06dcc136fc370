/*
 * Tests how sales find the labels of their trays, against a store in memory. film registers labels
 * and sell books a receipt through the real booking code; then states, exceptions and events are
 * read back. The table covers sales that arrive at once, and the tests after it cover late sales,
 * late labels, reversed receipts and the modes other than active. Times are built from the moment
 * in packed, so nothing depends on the real clock.
 */
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { expect, test } from 'vitest';
import { checkDigit } from '../../client/core/values/ean13';
import { type ScaleLabelState, type ScaleSyncMode, usualScaleRule } from '../../contract/scale-labels';
import { prepareStore } from '../store/content';
import { bookSale } from '../store/sales/book';
import { requireLabel } from '../store/scale-labels/label-rule';
import { saveScaleSettings, scaleSettings } from '../store/scale-labels/settings';
import { settleFoundLabels } from '../store/scale-labels/settling';
import { voidLabel } from './corrections';
import { labelRecord, openExceptions } from './records';
import { addLabel, openSession } from './registrations';
import { scaleLabelSummary } from './summary';

const hour = 3_600_000;
const day = 24 * hour;
const packed = Date.parse('2026-03-02T11:00:00Z');

/**
 * The amount fills five digits, so cheese at 4300 carries 04300. sell reads it back from the same
 * places.
 */
const labelOf = (product: string, pesos: number): string => {
  const first12 = `${product}${String(pesos).padStart(5, '0')}`;
  return first12 + checkDigit(first12);
};
const beef = labelOf('2000007', 12_500);
const cheese = labelOf('2000009', 4300);

function shopWith(sync_mode: ScaleSyncMode = 'active'): Database {
  const db = new BetterSqlite3(':memory:');
  prepareStore(db, 0, packed);
  // sell books under cashier 1, so that row has to exist. An existing one is left as it is.
  db.prepare("INSERT OR IGNORE INTO cashiers (id, number, name) VALUES (1, '1', '陈美玲')").run();
  saveScaleSettings(db, { rule: usualScaleRule, rule_version: 1, sync_mode, grants: {}, set_up_by: '' });
  return db;
}

/**
 * Runs on across calls and tests, so labels filmed later in the same shop get request ids of their
 * own.
 */
let requests = 0;
/** `saved` is later where the labels waited on a phone. */
function film(db: Database, codes: readonly string[], times: { begun?: number; saved?: number } = {}): number[] {
  const { begun = packed } = times;
  // Saved defaults to begun, and begun to packed. Both are absolute times, while sell takes
  // offsets from packed.
  const { saved = begun } = times;
  const settings = scaleSettings(db);
  if (!settings) throw new Error('The shop has no rule.');
  const session = openSession(db, 'owner', begun);
  // The numbers come back in the order of the codes, so tests can pick a tray by its position.
  return codes.map((code) => {
    requests += 1;
    const label = requireLabel(settings.rule, code);
    return addLabel(db, settings, { label, requestId: `request-${requests}`, session }, saved).number;
  });
}

interface Sold {
  code: string;
  quantity?: number;
  /** As older tills send it: the product alone. */
  withoutLabel?: boolean;
}

function sell(db: Database, lines: readonly Sold[], times: { after?: number; booked?: number } = {}): string {
  const { after = hour } = times;
  // Booked differs from after only for a till that sends its sales late.
  const { booked = after } = times;
  return bookSale(db, {
    register: '98',
    cashierId: 1,
    soldAt: packed + after,
    bookedAt: packed + booked,
    lines: lines.map(({ code, quantity = 1, withoutLabel }) => {
      const priceCents = Number(code.slice(7, 12)) * 100;
      const price = { quantity, priceCents, amountCents: priceCents * quantity };
      return { barcode: code.slice(0, 7), name: 'CARNE', scaleBarcode: withoutLabel ? '' : code, ...price };
    }),
    payments: [],
  });
}

/**
 * By default an hour after the usual sale and well before any tray is overdue.
 */
const statesOf = (db: Database, labels: readonly number[], now = packed + 2 * hour): ScaleLabelState[] =>
  labels.map((label) => labelRecord(db, label, now).status);

interface Case {
  title: string;
  trays: string[];
  /**
   * A position in trays, not a label's number.
   */
  voided?: number;
  /**
   * The outer list holds receipts, the inner ones their lines.
   */
  sales: Sold[][];
  /**
   * In the order of trays.
   */
  states: ScaleLabelState[];
  /** What is said of each, and of how many labels. */
  exceptions?: [text: string, quantity: number][];
}

test.each<Case>([
  {
    title: 'of equal trays the oldest is the one that was sold',
    trays: [beef, cheese, beef, beef],
    sales: [[{ code: beef }]],
    states: ['sold', 'unsold', 'unsold', 'unsold'],
  },
  {
    title: 'three of a label are three trays',
    trays: [beef, beef, cheese, beef, beef],
    sales: [[{ code: beef, quantity: 3 }, { code: cheese }]],
    states: ['sold', 'sold', 'sold', 'sold', 'unsold'],
  },
  {
    title: 'a till that keeps only the product finds the tray by its amount',
    trays: [beef, labelOf('2000007', 9900), beef],
    sales: [[{ code: beef, quantity: 2, withoutLabel: true }]],
    states: ['sold', 'unsold', 'sold'],
  },
  {
    title: 'what was weighed at the till is no tray, and nothing to explain',
    trays: [beef],
    sales: [[{ code: labelOf('2000007', 8100), withoutLabel: true }]],
    states: ['unsold'],
  },
  {
    title: 'a label that nobody registered is an exception',
    trays: [cheese],
    sales: [[{ code: beef, quantity: 2 }]],
    states: ['unsold'],
    exceptions: [['没有登记过', 2]],
  },
  {
    title: 'so is one that is sold a second time',
    trays: [beef],
    sales: [[{ code: beef }], [{ code: beef }]],
    states: ['sold'],
    exceptions: [['都已售出', 1]],
  },
  {
    title: 'and one that was thrown away',
    trays: [beef, cheese],
    voided: 0,
    sales: [[{ code: beef }, { code: cheese }]],
    states: ['voided', 'sold'],
    exceptions: [['已经作废', 1]],
  },
])('$title', ({ trays, voided, sales, states, exceptions = [] }) => {
  const db = shopWith();
  const labels = film(db, trays);
  // Compared with undefined because 0 is a valid position, and the one the table uses.
  const thrownAway = voided === undefined ? undefined : labels[voided];
  if (thrownAway) voidLabel(db, thrownAway, { reason: 'damaged', note: '' }, packed);
  for (const sale of sales) sell(db, sale);
  expect(statesOf(db, labels)).toEqual(states);
  const open = openExceptions(db, 1);
  // Comparing the quantities also fixes how many exceptions are open, so a case that names none
  // proves there are none. The loop below then checks only the texts.
  expect(open.map(({ context }) => context.quantity)).toEqual(exceptions.map(([, quantity]) => quantity));
  for (const [index, [text]] of exceptions.entries()) expect(open[index]?.detail).toContain(text);
});

const eventsOf = (db: Database, label: number, now: number): string[] =>
  labelRecord(db, label, now).events.map(({ type }) => type);

test('a sale that a till kept for days takes back that its tray lay too long', () => {
  const db = shopWith();
  const [early = 0, late = 0] = film(db, [beef, cheese]);
  const now = packed + 9 * day;
  // Asked before either sale is booked, when both trays are nine days old.
  expect(scaleLabelSummary(db, now)).toMatchObject({ unsold: 0, overdue: 2 });
  // The two sales lie on either side of the due time: day 6 is early enough, day 8 is not. Both
  // are booked on day 9, so only the time of sale can make the difference.
  sell(db, [{ code: beef }], { after: 6 * day, booked: 9 * day });
  sell(db, [{ code: cheese }], { after: 8 * day, booked: 9 * day });
  expect(labelRecord(db, early, now)).toMatchObject({ status: 'sold', was_overdue: false, cashier: '陈美玲' });
  // The overdue entry stays in the history and a correction follows it.
  expect(eventsOf(db, early, now)).toEqual(['registered', 'overdue', 'overdue_corrected', 'sold']);
  expect(labelRecord(db, late, now)).toMatchObject({ status: 'sold', was_overdue: true });
  expect(eventsOf(db, late, now)).toEqual(['registered', 'overdue', 'sold']);
  expect(scaleLabelSummary(db, now)).toMatchObject({ total: 2, unsold: 0, overdue: 0 });
});

test('a sale from before a tray was packed took another one', () => {
  const db = shopWith();
  // Packed a day after the shop's starting moment, so the sale at one hour is too early for it.
  // Booking waits until day two, when the label is already registered, so only the time of sale
  // rules it out.
  const labels = film(db, [beef], { begun: packed + day });
  sell(db, [{ code: beef }], { after: hour, booked: 2 * day });
  expect(statesOf(db, labels)).toEqual(['unsold']);
  // The exception still points to the tray with that label, although the tray stays unsold.
  expect(openExceptions(db, 1)).toMatchObject([{ label_id: String(labels[0]) }]);
});

test('a label that waited on its phone finds the sale that came before it', () => {
  const db = shopWith();
  const receipt = sell(db, [{ code: beef, quantity: 2 }]);
  // Packed before the sale at one hour but saved two hours after it, as with a phone that was
  // offline.
  const late = { begun: packed, saved: packed + 3 * hour };
  const [first = 0] = film(db, [beef], late);
  expect(labelRecord(db, first, late.saved)).toMatchObject({ status: 'sold', receipt_no: receipt });
  // One of the two pieces sold now has its tray, so the open quantity falls from 2 to 1.
  expect(openExceptions(db, 1)).toMatchObject([{ context: { quantity: 1 } }]);
  // The first of these takes the last open piece, which closes the exception. The second finds
  // nothing left and stays unsold.
  const others = film(db, [beef, beef], late);
  expect(statesOf(db, others)).toEqual(['sold', 'unsold']);
  expect(openExceptions(db, 1)).toEqual([]);
});

test('a receipt that is taken out of the books puts its trays back', () => {
  const db = shopWith();
  const labels = film(db, [beef, cheese]);
  // Two pieces of beef against one registered tray: one label is sold and the other piece becomes
  // an exception. Both must be undone below.
  const receipt = sell(db, [{ code: beef, quantity: 2 }]);
  // Plain SQL, with no call that tells the label code about it.
  db.prepare('DELETE FROM sales WHERE receipt_no = ?').run(receipt);
  expect(statesOf(db, labels)).toEqual(['unsold', 'unsold']);
  expect(eventsOf(db, labels[0] ?? 0, packed)).toEqual(['registered', 'sold', 'sale_reversed']);
  expect(openExceptions(db, 1)).toEqual([]);
  // The tray that was put back can be sold again, like any other.
  sell(db, [{ code: beef }]);
  expect(statesOf(db, labels)).toEqual(['sold', 'unsold']);
});

test('while the matching is checked sales are only noted; once it is found right they count', () => {
  const db = shopWith('preview');
  const labels = film(db, [beef, beef, cheese]);
  const receipt = sell(db, [{ code: beef }]);
  const [first = 0] = labels;
  // Late enough for trays without a sale to be overdue. The first beef is only noted as found and
  // still counts as unsold; the other two are the overdue ones.
  const later = packed + 8 * day;
  expect(labelRecord(db, first, later)).toMatchObject({ status: 'unsold', needs_review: true, receipt_no: receipt });
  // It isn't missed while its sale is known.
  expect(scaleLabelSummary(db, later)).toMatchObject({ unsold: 1, overdue: 2 });
  settleFoundLabels(db, later);
  // statesOf looks two hours after packing by default, so the remaining trays read as unsold here,
  // not as overdue.
  expect(statesOf(db, labels)).toEqual(['sold', 'unsold', 'unsold']);
  // The history shows one sale, with no separate entry for the time when it was only noted.
  expect(eventsOf(db, first, later)).toEqual(['registered', 'sold']);
});

test('with the matching turned off a sale changes nothing', () => {
  const db = shopWith('off');
  const labels = film(db, [beef]);
  // Cheese was never registered, so with matching active this line would open an exception.
  sell(db, [{ code: beef }, { code: cheese }]);
  expect(statesOf(db, labels)).toEqual(['unsold']);
  expect(openExceptions(db, 1)).toEqual([]);
});
