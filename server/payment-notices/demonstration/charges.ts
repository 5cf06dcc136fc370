/*
 * Works out what the provider withholds from a demonstration payment and what is left for the
 * shop. chargesOf lists fee and taxes by channel and funding source; settle takes that list with
 * the refunds and derives the net amount and the detailed lines. Amounts are whole minor units
 * throughout, and each charge is rounded by itself.
 */
import {
  chargeSources,
  type FundingSource,
  type MPFinancialCharge,
  type PaymentChannel,
  refundSources,
} from '../../../contract/payment-notices';
import type { Instant } from '../../../contract/values';
import type { PaymentFacts } from '../records/movements';

/** Hundredths of a percent of what was paid. The fee comes with its IVA. */
const feeRates: Readonly<Record<PaymentChannel, number>> = {
  transfer: 0,
  qr: 80,
  pix: 80,
  point: 135,
  point_tap: 135,
  payment_link: 629,
  checkout: 629,
  online: 629,
  unknown: 0,
};
/**
 * Added to the channel's rate when a credit card pays, before IVA.
 */
const creditRate = 180;
const iva = 1.21;

interface Tax {
  name: string;
  rate: number;
}

const grossIncome: Tax = { name: 'Retención IIBB - SIRTAC', rate: 150 };
const movements: Tax = { name: 'Impuesto a los Débitos y Créditos', rate: 60 };
const profits: Tax = { name: 'Retención Ganancias', rate: 50 };
const taxesOf: Readonly<Record<PaymentChannel, readonly Tax[]>> = {
  transfer: [],
  qr: [grossIncome],
  pix: [grossIncome],
  point: [grossIncome, movements],
  point_tap: [grossIncome],
  payment_link: [grossIncome, profits],
  checkout: [grossIncome, profits],
  online: [grossIncome, movements],
  unknown: [],
};

/**
 * Tax lines find their rate by name, so each tax needs a name of its own. A rate of 150 is shown
 * as "1.5".
 */
const officialRates = new Map(
  [grossIncome, movements, profits].map(({ name, rate }) => [name, String(rate / 100)] as const),
);

/**
 * Rates are hundredths of a percent, hence the division by 10,000: 150 of 100,000 is 1,500.
 */
const shareOf = (amount: number, rate: number): number => Math.round((amount * rate) / 10_000);
const charge = (kind: 'fee' | 'tax', name: string, original_minor: number): MPFinancialCharge => ({
  name,
  kind,
  source: chargeSources.chargesDetails,
  original_minor,
  refunded_minor: 0,
});

/** What the provider keeps of a payment. */
export function chargesOf(amount: number, channel: PaymentChannel, source: FundingSource): MPFinancialCharge[] {
  // A channel without a fee stays without one even for a credit card. Otherwise the rates add up:
  // 80 + 180 = 260 for a code, with IVA 314.6, so 100,000 pays 3,146.
  const rate = feeRates[channel] && feeRates[channel] + (source === 'credit_card' ? creditRate : 0);
  return [
    ...(rate > 0 ? [charge('fee', 'Costo de Mercado Pago', shareOf(amount, rate * iva))] : []),
    ...taxesOf[channel].map((tax) => charge('tax', tax.name, shareOf(amount, tax.rate))),
  ];
}

const sum = (amounts: readonly number[]): number => amounts.reduce((total, amount) => total + amount, 0);

const feeOf = (charges: readonly MPFinancialCharge[]): number =>
  sum(charges.flatMap(({ kind, original_minor }) => (kind === 'fee' ? original_minor : [])));

/** The figures of a payment that went through, of which so much was given back. */
export function settle(
  { id, amount }: { id: string; amount: number },
  charges: readonly MPFinancialCharge[],
  refunds: readonly { at: Instant; amount: number }[] = [],
): Partial<PaymentFacts> & { refunded_minor: number } {
  // Take 100,000 with a fee of 968 and a tax of 1,500, of which 25,000 is given back. The charges
  // shrink by 242 and 375, so 1,851 is kept and 100,000 - 25,000 - 1,851 = 73,149 remains. After a
  // full refund the net is zero. The amount must not be zero, since it divides.
  const refunded_minor = sum(refunds.map((refund) => refund.amount));
  // The provider gives back its part of what the payer gets back.
  const settled = charges.map((one) => ({
    ...one,
    refunded_minor: Math.round((one.original_minor * refunded_minor) / amount),
  }));
  const kept = sum(settled.map((one) => one.original_minor - one.refunded_minor));
  // Fee and tax lines keep their original figures; only the net amount and the financial charges
  // reflect refunds. Refund ids are the payment's last nine characters and a count from 1.
  return {
    refunded_minor,
    fee_minor: feeOf(charges),
    fee_known: true,
    net_minor: amount - refunded_minor - kept,
    financial_charges: settled,
    financial_charges_complete: true,
    tax_lines: settled.flatMap(({ kind, name, source, original_minor }) =>
      kind === 'tax'
        ? { name, source, amount_minor: original_minor, official_rate_percent: officialRates.get(name) }
        : [],
    ),
    refunds: refunds.map((refund, place) => ({
      id: `${id.slice(-9)}${place + 1}`,
      payment_id: id,
      source: refundSources.payment,
      status: 'approved',
      date_created: refund.at,
      amount_minor: refund.amount,
    })),
    refunds_complete: true,
  };
}
