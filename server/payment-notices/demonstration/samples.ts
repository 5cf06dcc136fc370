/*
 * Turns a fixed list of samples into movements dated shortly before a given moment. Each entry
 * gives what is special about a payment; its place in the list supplies the id and the time, and
 * the till is the same for all. Entries that name a recipient go through the path for expenses,
 * the others through the one for income, which works out charges, refunds and payer.
 */
import type { Movement } from '../records/movements';
import { type DemoPayment, expenseOf, incomeOf, type Till } from './payments';

/** A movement of the last hours, one for each thing that the pages tell apart. */
type Sample = Omit<DemoPayment, keyof Till | 'id' | 'at'> & { to?: string; description?: string };

/**
 * A release in the future gives the money the status pending; samples without releaseDays can be
 * spent at once.
 */
const tomorrow = { releaseDays: 1 } as const;

/** A fee of 0 would be one that is known. */
const nothingTold = {
  fee_known: false,
  fee_minor: null,
  net_minor: null,
  financial_charges: [],
  financial_charges_complete: false,
};

/**
 * Order matters: the place decides the id, and the id seeds the random draws for payer and card.
 * An entry put in the middle shifts the ids, times and drawn details of those after it, so new
 * ones are best added at the end. Amounts are in minor units, and a missing status means approved.
 * Whatever stands in facts is spread last and so replaces what was calculated, as the net amount
 * of 950,000 does in the last entry.
 */
const samples: readonly Sample[] = [
  { channel: 'transfer', source: 'bank_account', amount: 4_850_000 },
  { channel: 'qr', source: 'account_money', amount: 1_234_550, reference: '0001-00018888' },
  { channel: 'point', source: 'debit_card', amount: 2_680_000, ...tomorrow },
  {
    channel: 'point',
    source: 'credit_card',
    amount: 15_990_000,
    releaseDays: 10,
    facts: { installments: 6, card_is_virtual: true },
  },
  { channel: 'qr', source: 'debit_card', amount: 960_000, refunds: [{ afterMs: 600_000, amount: 240_000 }] },
  {
    channel: 'point',
    source: 'debit_card',
    amount: 2_680_000,
    status: 'rejected',
    facts: { status_detail: 'cc_rejected_insufficient_amount' },
  },
  {
    channel: 'unknown',
    source: 'account_money',
    amount: 185_000,
    to: 'Autopistas del Oeste',
    description: 'Pago de peaje',
  },
  {
    channel: 'transfer',
    source: 'account_money',
    amount: 38_700_050,
    to: 'DISTRIBUIDORA EL TALAR',
    description: 'Transferencia de dinero',
  },
  { channel: 'qr', source: 'account_money', amount: 1_450_000, to: 'Parrilla Lo de Tito', description: 'Compra' },
  {
    channel: 'unknown',
    source: 'credit_card',
    amount: 5_200_000,
    to: 'ESTACIONRUTA7',
    description: 'Compra',
    facts: { counterparty_name_source: 'collector.nickname' },
  },
  { channel: 'payment_link', source: 'credit_card', amount: 7_500_000, ...tomorrow },
  { channel: 'checkout', source: 'consumer_credits', amount: 3_320_000, releaseDays: 5 },
  { channel: 'online', source: 'credit_card', amount: 2_199_900, releaseDays: 5 },
  { channel: 'point_tap', source: 'mercado_cards', amount: 845_000 },
  { channel: 'pix', source: 'other_wallet', amount: 1_890_000 },
  { channel: 'transfer', source: 'other_wallet', amount: 725_000 },
  { channel: 'point', source: 'prepaid_card', amount: 640_000 },
  {
    channel: 'unknown',
    source: 'unknown',
    amount: 100_000,
    facts: { ...nothingTold },
  },
  { channel: 'payment_link', source: 'credit_card', amount: 12_500, currency: 'USD', releaseDays: 3 },
  { channel: 'payment_link', source: 'unknown', amount: 980_000, status: 'cancelled' },
  { channel: 'checkout', source: 'bank_account', amount: 1_120_000, status: 'pending' },
  { channel: 'online', source: 'credit_card', amount: 4_410_000, status: 'in_process' },
  { channel: 'payment_link', source: 'credit_card', amount: 6_000_000, status: 'authorized' },
  { channel: 'checkout', source: 'credit_card', amount: 2_750_000, status: 'in_mediation' },
  { channel: 'online', source: 'credit_card', amount: 1_860_000, status: 'charged_back' },
  {
    channel: 'qr',
    source: 'account_money',
    amount: 520_000,
    status: 'refunded',
    refunds: [
      { afterMs: 300_000, amount: 200_000 },
      { afterMs: 900_000, amount: 320_000 },
    ],
  },
  // The provider names neither all that it kept nor all that it gave back.
  {
    channel: 'point',
    source: 'debit_card',
    amount: 1_000_000,
    refunds: [{ afterMs: 600_000, amount: 400_000 }],
    facts: { financial_charges_complete: false, refunds_complete: false },
  },
  {
    channel: 'qr',
    source: 'account_money',
    amount: 1_000_000,
    facts: { net_minor: 950_000, financial_charges_complete: false },
  },
];

/**
 * The gap between neighbouring samples. The newest lies three gaps back, so a refund ten or
 * fifteen minutes after its payment still falls before now.
 */
const everyMs = 6 * 60_000;

/**
 * The same now and till give the same ids and times again.
 */
export function sampleMovements(till: Till, now: number): Movement[] {
  return samples.map(({ to, description = '', ...sample }, place) => {
    // Place 0 gets id 120000000100 and a time 18 minutes ago, place 1 gets 120000000101 and 24
    // minutes. Payments of sales are numbered from 121000000000 up, so the two ranges stay apart.
    const payment = { ...till, ...sample, id: String(120_000_000_100 + place), at: now - (place + 3) * everyMs };
    // An expense drops the till's store and terminal, while an income ignores any description
    // given here and takes its own.
    return to === undefined ? incomeOf(payment) : expenseOf({ ...payment, to, description });
  });
}
