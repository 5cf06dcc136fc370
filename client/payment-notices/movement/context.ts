/*
 * Sorts a movement into its kind and derives from that what the page will say about it.
 * contextModel first settles code, direction and transfer, then hands the results to the helpers
 * that pick the funding and the other party. It only reads the payment it is given, so missing
 * fields lead to false or null.
 */
import type { MPPaymentDetail } from '../../../contract/payment-notices';
import { cleanText } from '../console-state/clean-text';
import { fundingLooks, fundingOf } from '../console-state/funding';
import { type Field, partyFields, partyName } from './counterparty';

type Payment = Partial<MPPaymentDetail>;

const cardTypes = ['credit_card', 'debit_card', 'prepaid_card'] as const;
type CardType = (typeof cardTypes)[number];

/**
 * Takes unknown values, and narrows them for the lookup in fundingLooks.
 */
export const isCardType = (value: unknown): value is CardType => cardTypes.some((type) => type === value);

interface Party {
  readonly label: string;
  readonly name: string;
  readonly fields: readonly Field[];
}

/** What kind of movement it is, which decides what is said of it. */
export interface ContextModel {
  readonly qr: boolean;
  readonly expense: boolean;
  readonly income: boolean;
  /** A transfer: both accounts are shown, and the money's way between them. */
  readonly showFlow: boolean;
  /** The card that was paid with. */
  readonly instrument: CardType | null;
  /** Where the money came from, where the payment itself makes it plain. */
  readonly funding: string | null;
  /** Something bought or paid for. */
  readonly ordinary: boolean;
  /** It was taken at a till. */
  readonly showLocations: boolean;
  readonly party: Party | null;
}

const transferOperations = ['money_transfer', 'bank_transfer', 'transfer', 'account_fund'];

function isTransfer({ channel, operation_type = '', method }: Payment): boolean {
  // A known channel is final: 'point' with operation money_transfer is no transfer. The operation
  // and the method count only when the channel is missing or 'unknown'.
  if (channel && channel !== 'unknown') return channel === 'transfer';
  return transferOperations.includes(operation_type) || method === 'bank_transfer';
}

const plainMethods = ['bank_transfer', 'bank_account', 'other_wallet'];

function plainFunding(payment: Payment, instrument: CardType | null): string | null {
  // The card type wins over the method; a method outside the plain ones gives null, not a guess.
  if (instrument) return fundingLooks[instrument].label;
  return plainMethods.includes(payment.method ?? '') ? fundingOf(payment).label : null;
}

export const descriptionLabel = '付款说明';

const codeParties = {
  income: ['扫码付款人', '付款人未提供姓名'],
  expense: ['扫码付款给', '收款人未提供姓名'],
} as const;

function partyOf(payment: Payment, isQr: boolean, isOrdinary: boolean): Party | null {
  const name = partyName(payment);
  if (isQr) {
    // Any direction but expense, a missing one included, takes the income words.
    const [label, unnamed] = codeParties[payment.direction === 'expense' ? 'expense' : 'income'];
    return { label, name: name || unnamed, fields: partyFields(payment) };
  }
  const description = cleanText(payment.description, 300);
  // Without a code only an ordinary expense has a party, and only if there is a name or a
  // description to show.
  if (!isOrdinary || !(name || description)) return null;
  // With a name the label says who was paid; with the description alone it says that this is a
  // description.
  return { label: name ? '付款给' : descriptionLabel, name: name || description, fields: [] };
}

export function contextModel(payment: Payment): ContextModel {
  const qr = payment.channel === 'qr';
  const expense = payment.direction === 'expense';
  const income = payment.direction === 'income';
  const showFlow = isTransfer(payment);
  const instrument = isCardType(payment.payment_type_id) ? payment.payment_type_id : null;
  // Code, transfer and ordinary expense exclude each other here, so an expense by code is never
  // ordinary.
  const ordinary = expense && !showFlow && !qr;
  return {
    qr,
    expense,
    income,
    showFlow,
    instrument,
    funding: plainFunding(payment, instrument),
    ordinary,
    showLocations: income && !showFlow,
    party: partyOf(payment, qr, ordinary),
  };
}
