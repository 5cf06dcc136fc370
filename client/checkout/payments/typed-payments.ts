import type { PaymentPolicy } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { $ } from '../../core/dom';
import { plainDecimal } from '../../ui/numbers/argentine-numbers';
import { enabledMethods } from '../payment-methods/order';
import { noPolicyText, validPaymentPolicy } from '../payment-methods/policy';
import type { PaymentValidation } from '../services';
import { checkout } from '../state';
import { methodPaymentAmounts, type PaymentInput } from './amounts';

/** What the cashier has typed into the payment dialog. */

/** What the customer was told. */
export const cartTotal = (): Cents => checkout.shownTotals.total;

export const paymentGrid = (): HTMLElement | null => $('#outagePaymentMethods');

const amountSelector = 'input[data-payment-method]';

export const amountFields = (): HTMLInputElement[] => [
  ...(paymentGrid()?.querySelectorAll<HTMLInputElement>(amountSelector) ?? []),
];

export const isAmountField = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches(amountSelector);

/**
 * While the money is being taken: the next customer's code, scanned a moment too early, is no money. What an input method
 * composes can't be refused key by key.
 */
export function holdAmounts(areHeld: boolean): void {
  for (const field of paymentGrid()?.querySelectorAll('input') ?? []) field.readOnly = areHeld;
}

export const countingPolicy = (): PaymentPolicy | null =>
  validPaymentPolicy(checkout.paymentPolicy) ? checkout.paymentPolicy : null;

/** "1.234,5" as "1234.5", also while its comma still waits for decimals. */
const amountText = (field: HTMLInputElement | null): string => {
  const typed = field?.value ?? '';
  return plainDecimal(typed)?.replace(/\.$/, '') ?? typed;
};

export function typedPayments(): PaymentInput[] {
  return amountFields().map((field) => {
    const payment = { method: field.dataset.paymentMethod ?? '', value: amountText(field) };
    if (payment.method === 'dollars') return { ...payment, exchange_rate: amountText($('#outageDollarRate')) };
    const customer = payment.method === 'fiado' ? $<HTMLInputElement>('#outageFiadoCustomer')?.value : undefined;
    return { ...payment, customer_ref: customer };
  });
}

export function collectPayments(total = cartTotal()): PaymentValidation {
  const policy = countingPolicy();
  if (!policy) return { valid: false, error: checkout.paymentPolicyError || noPolicyText };
  return methodPaymentAmounts(total, typedPayments(), enabledMethods(policy));
}
