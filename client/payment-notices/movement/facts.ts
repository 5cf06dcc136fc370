import type { MPPaymentDetail } from '../../../contract/payment-notices';
import type { Markup } from '../../core/dom';
import { cleanText } from '../console-state/clean-text';
import { fundingCode, fundingHtml, fundingOf } from '../console-state/funding';
import { hasRefund } from '../movement-money/refund';
import { isFailedAttempt } from './attempt';
import { type ContextModel, isCardType } from './context';
import type { Field } from './counterparty';

type Payment = Partial<MPPaymentDetail>;
export type Fact = readonly [label: string, value: string | Markup];

export const paymentNumberLabel = '付款单号';

/** What the movement's number is called: that of a failed attempt proves nothing. */
export function numberLabel(payment: Payment): string {
  if (isFailedAttempt(payment)) return '付款尝试编号';
  return payment.direction === 'income' && hasRefund(payment) ? paymentNumberLabel : '操作单号';
}

export const fundingText = (payment: Payment, { funding }: ContextModel): string => funding ?? fundingOf(payment).label;

const brands: Readonly<Record<string, string>> = {
  visa: 'Visa',
  master: 'Mastercard',
  maestro: 'Maestro',
  amex: '美国运通',
  debvisa: 'Visa 借记卡',
  debmaster: 'Mastercard 借记卡',
};

/** Only where no block of its own shows the card. */
export function fundingFacts(payment: Payment, context: ContextModel): Fact[] {
  const { method, payment_type_id, payment_method_id = '' } = payment;
  const isCard = isCardType(method) || isCardType(payment_type_id);
  const brand = isCard && Object.hasOwn(brands, payment_method_id) && brands[payment_method_id];
  return [
    ['资金来源', fundingHtml(fundingText(payment, context), context.instrument ?? fundingCode(payment))],
    ...(brand ? [['卡品牌', brand] as const] : []),
  ];
}

const instalmentsText = ({ installments = 1 }: Payment): string =>
  Number.isFinite(installments) && installments > 1 ? `${installments} 期` : '';

const translations: Readonly<Record<string, string>> = {
  varios: '其他',
  pago: '付款',
  compra: '购买',
  'transferencia de dinero': '转账',
  'pago de peaje': '高速通行费',
  'dinero disponible': '可用余额',
};

/** What the payer wrote. The provider's own standard words are said in the shopkeeper's language. */
export function describe(description: unknown): string {
  const text = cleanText(description, 500);
  const key = text.toLowerCase();
  return (Object.hasOwn(translations, key) && translations[key]) || text;
}

/** Empty where the block of the party says it already. */
function remarkText({ description }: Payment, { ordinary, party }: ContextModel): string {
  return ordinary && party?.name === cleanText(description, 300) ? '' : describe(description);
}

/** What else is known, as far as it is. */
export const otherFacts = (payment: Payment, context: ContextModel): Field[] => {
  const facts: Field[] = [
    ['关联单号', cleanText(payment.external_reference)],
    ['分期', instalmentsText(payment)],
    ['交易备注', remarkText(payment, context)],
  ];
  return facts.filter(([, value]) => value);
};
