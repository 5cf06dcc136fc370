import type { Database } from 'better-sqlite3';
import type { Day, Instant } from '../../../contract/values';
import { numberOfKind } from './kinds';
import { instantText, type Movement, movementOf } from './movements';

/** How far the provider has been read. */
interface ReadingState {
  /** Grows with every change that a page may show. */
  position: number;
  /** The days that are known to the end; null before the first reading. */
  known: { first: Day; last: Day } | null;
  last_synced: Instant | '';
  /** Why the last reading failed; null when it didn't. */
  error: string | null;
  /** Whether the provider itself has told of a payment. */
  is_notified: boolean;
}

const stateName = 'payment_reading';
const unread: ReadingState = { position: 0, known: null, last_synced: '', error: null, is_notified: false };

export function readingState(db: Database): ReadingState {
  const stored = db.prepare<[string], string>('SELECT value FROM store_settings WHERE name = ?').pluck().get(stateName);
  return stored === undefined ? unread : { ...unread, ...JSON.parse(stored) };
}

/** Answers the new position. It follows the clock: pages that know a later one than a restored database would hear nothing. */
export function saveReading(db: Database, now: number, changed: Partial<Omit<ReadingState, 'position'>> = {}): number {
  const state = readingState(db);
  const position = Math.max(state.position + 1, now);
  db.prepare('INSERT OR REPLACE INTO store_settings (name, value) VALUES (?, ?)').run(
    stateName,
    JSON.stringify({ ...state, ...changed, position }),
  );
  return position;
}

/** A payment of longer ago isn't said aloud: nobody stands at the till with it any more. */
const freshMs = 10 * 60_000;

/**
 * Takes a movement down as the provider has it now, and announces money that has just come. Within a transaction, so that the
 * sums of its day always agree with it.
 */
export function saveMovement(db: Database, movement: Movement, now: number): void {
  const former = movementOf(db, movement.merchant_id, movement.id);
  if (former) addToSums(db, former, -1);
  addToSums(db, movement, 1);
  const isNews = movement.direction === 'income' && movement.status === 'approved' && former?.status !== 'approved';
  const event = isNews && now - arrivalOf(movement) < freshMs ? saveReading(db, now) : null;
  db.prepare(
    `INSERT INTO payments (merchant_id, id, kind, paid_at, amount_minor, refunded_minor, kept_minor, reference, facts, event)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (merchant_id, id) DO UPDATE SET kind = excluded.kind, paid_at = excluded.paid_at,
       amount_minor = excluded.amount_minor, refunded_minor = excluded.refunded_minor, kept_minor = excluded.kept_minor,
       reference = excluded.reference, facts = excluded.facts, event = coalesce(excluded.event, event)`,
  ).run(
    movement.merchant_id,
    movement.id,
    numberOfKind(db, movement),
    movement.paid_at,
    movement.amount_minor,
    movement.refunded_minor,
    keptOf(movement),
    movement.reference,
    JSON.stringify(movement.facts),
    event,
  );
}

/** Money that was given back, or never came, is none. */
const keptOf = ({ status, amount_minor, refunded_minor }: Movement): number =>
  status === 'approved' ? amount_minor - refunded_minor : 0;

/** Some payments are approved hours after they were made. */
const arrivalOf = ({ facts, paid_at }: Movement): number => Date.parse(facts.date_approved ?? instantText(paid_at));

function addToSums(db: Database, movement: Movement, count: 1 | -1): void {
  db.prepare(
    `INSERT INTO payment_sums (day, kind, count, kept_minor) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET count = count + excluded.count, kept_minor = kept_minor + excluded.kept_minor`,
  ).run(movement.paid_at.slice(0, 10), numberOfKind(db, movement), count, count * keptOf(movement));
}
