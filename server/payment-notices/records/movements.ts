/*
 * Reads movements back from the database and shapes them for the pages. A row of payments is
 * joined with its kind, its JSON facts are parsed, and the resulting Movement becomes either a
 * list record through recordOf or a full detail through detailOf, which builds on that record.
 * Facts that weren't stored are filled in from unknownFacts at this last step, so a Movement
 * itself may lack them.
 */
import type { Database } from 'better-sqlite3';
import type { MPPaymentDetail, MPPaymentRecord } from '../../../contract/payment-notices';
import type { Id, Instant } from '../../../contract/values';
import type { PaymentKind } from './kinds';
import { channelLabels, fundingLabels, methodOf, statusLabels } from './labels';

/** What has a column of its own, or follows from one. */
type Known =
  | keyof PaymentKind
  | 'id'
  | 'timestamp'
  | 'amount_minor'
  | 'refunded_minor'
  | 'income_minor'
  | 'external_reference'
  | 'status_label'
  | 'channel_label'
  | 'method'
  | 'method_label'
  | 'store_name'
  | 'pos_name';

/** All else that the provider tells of a movement. */
export type PaymentFacts = Omit<MPPaymentDetail, Known>;

export interface Movement extends PaymentKind {
  id: string;
  /** "YYYY-MM-DD HH:MM:SS" on the shop's clock. */
  paid_at: string;
  /**
   * In hundredths: 12.500,50 is 1250050.
   */
  amount_minor: number;
  /**
   * The part of amount_minor that went back; what was kept is the difference, and only while the
   * status is approved.
   */
  refunded_minor: number;
  reference: string;
  /**
   * What is absent here gets its default only in recordOf and detailOf.
   */
  facts: Partial<PaymentFacts>;
}

/** Of what the provider says nothing, nothing is known: no fee is 0 only because it is missing. */
const unknownFacts: PaymentFacts = {
  fee_minor: null,
  net_minor: null,
  payment_method: '',
  payment_type_id: '',
  provider_payment_type: '',
  operation_type: '',
  description: '',
  counterparty_name: '',
  counterparty_name_source: '',
  counterparty_avatar_data: '',
  financial_charges_complete: false,
  refunds_complete: false,
  financial_charges: [],
  tax_lines: [],
  refunds: [],
  money_release_at: null,
  money_release_status: '',
  date_approved: null,
  date_created: null,
  payment_method_id: '',
  status_detail: '',
  rejection_reason: '',
  installments: 1,
  counterparty_nickname: '',
  counterparty_id: '',
  counterparty_tax_id: '',
  counterparty_tax_id_type: '',
  counterparty_alias: '',
  counterparty_cvu: '',
  counterparty_cbu: '',
  counterparty_identifier: '',
  card_issuer_name: '',
  card_brand_name: '',
  card_last_four: '',
  card_last_four_hidden: false,
  card_is_virtual: false,
};

interface MovementRow extends Omit<Movement, 'facts'> {
  facts: string;
  /**
   * The position at which the payment was announced; null if it never was.
   */
  event: number | null;
}

/**
 * id and merchant_id are in both tables and need their prefix, or SQLite refuses the name as
 * ambiguous.
 */
const rows = `SELECT p.id, paid_at, amount_minor, refunded_minor, reference, facts, event, k.merchant_id, direction, status,
    currency, channel, funding_source, store_id, pos_id
  FROM payments p JOIN payment_kinds k ON k.id = p.kind`;

/**
 * The row's event stays on the object, unseen by the type; recordOf names its fields one by one,
 * so it doesn't get into the records by accident.
 */
const readFacts = ({ facts, ...row }: MovementRow): Movement => ({ ...row, facts: JSON.parse(facts) });

/**
 * An id is looked up together with its account. saveMovement calls this before it writes, to take
 * the former amounts off the sums.
 */
export function movementOf(db: Database, merchantId: Id, id: string): Movement | undefined {
  const row = db
    .prepare<[string, string], MovementRow>(`${rows} WHERE p.merchant_id = ? AND p.id = ?`)
    .get(merchantId, id);
  return row && readFacts(row);
}

export function recordOfNumber(db: Database, number: number): MPPaymentRecord | undefined {
  const row = db.prepare<[number], MovementRow>(`${rows} WHERE p.number = ?`).get(number);
  return row && recordOf(readFacts(row));
}

/** Whoever was away hears of the oldest first. */
export const announcedAfter = (db: Database, event: number, most: number): (MPPaymentRecord & { sequence: number })[] =>
  db
    .prepare<[number, number], MovementRow & { event: number }>(`${rows} WHERE event > ? ORDER BY event LIMIT ?`)
    .all(event, most)
    .map((row) => ({ ...recordOf(readFacts(row)), sequence: row.event }));

/**
 * "2026-03-12 15:42:00" becomes "2026-03-12T15:42:00-03:00", which Date.parse reads as 18:42 UTC.
 * The offset is fixed, whatever the date.
 */
export const instantText = (paidAt: string): Instant => `${paidAt.replace(' ', 'T')}-03:00`;

/**
 * Statuses in which income counts at its full amount, even if it went back later: a refunded
 * payment of 1000 has an income_minor of 1000, though the sums keep 0 of it.
 */
const arrived: readonly string[] = ['approved', 'in_mediation', 'refunded', 'charged_back'];

/** What a list shows of a movement. */
export function recordOf(movement: Movement): MPPaymentRecord {
  const { direction, status, channel, funding_source, amount_minor } = movement;
  const facts = { ...unknownFacts, ...movement.facts };
  return {
    id: movement.id,
    merchant_id: movement.merchant_id,
    timestamp: instantText(movement.paid_at),
    direction,
    status,
    status_label: statusLabels[status],
    amount_minor,
    income_minor: direction === 'income' && arrived.includes(status) ? amount_minor : 0,
    refunded_minor: movement.refunded_minor,
    fee_minor: facts.fee_minor,
    net_minor: facts.net_minor,
    currency: movement.currency,
    channel,
    channel_label: channelLabels[channel],
    method: methodOf(funding_source),
    method_label: fundingLabels[funding_source],
    external_reference: movement.reference,
    payment_method: facts.payment_method,
    payment_type_id: facts.payment_type_id,
    provider_payment_type: facts.provider_payment_type,
    operation_type: facts.operation_type,
    description: facts.description,
    counterparty_name: facts.counterparty_name,
    counterparty_name_source: facts.counterparty_name_source,
    counterparty_avatar_data: facts.counterparty_avatar_data,
    funding_source,
  };
}

export function detailOf(db: Database, movement: Movement): MPPaymentDetail {
  const { merchant_id, store_id, pos_id } = movement;
  const names = db
    .prepare<[string, string, string], { store_name: string; pos_name: string }>(
      'SELECT store_name, pos_name FROM payment_terminals WHERE merchant_id = ? AND store_id = ? AND pos_id = ?',
    )
    .get(merchant_id, store_id, pos_id) ?? { store_name: '', pos_name: '' };
  // Later spreads win: stored facts replace the defaults, and the record's fields replace both. A
  // terminal without a row in payment_terminals is no error, it just has no names to show.
  return { ...unknownFacts, ...movement.facts, ...recordOf(movement), store_id, pos_id, ...names };
}
