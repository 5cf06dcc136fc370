import { paymentMethods } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { showAmount } from '../../ui/masked-input/masked-amount';
import { methodPaymentAmounts } from './amounts';
import { amountFields, cartTotal, typedPayments } from './typed-payments';

/**
 * Who pays by card, pays all by card: the cash that the till suggests is what the other payments leave over, until the
 * cashier types it himself.
 */

let suggested = '';

const cashField = (): HTMLInputElement | undefined =>
  amountFields().find(({ dataset }) => dataset.paymentMethod === 'pesos');

const isSuggestion = (field: HTMLInputElement): boolean => field === cashField() && field.value === suggested;

export function suggestCash(amount: Cents): void {
  const field = cashField();
  if (!field) return;
  write(field, amount);
  suggested = field.value;
}

/** After every change of another payment. */
export function followRest(changed: EventTarget | null): void {
  const cash = cashField();
  if (!cash || changed === cash || !isSuggestion(cash)) return;
  const rest = restWithout(cash);
  if (rest !== null) suggestCash(rest);
}

/**
 * Everything that is missing is paid this way; when nothing is, all that was paid otherwise. False when that
 * changes nothing, or nobody can say how much it is.
 */
export function takeRest(field: HTMLInputElement): boolean {
  if (field.dataset.paymentMethod === 'dollars') return false;
  const cash = cashField();
  const isCashFree = cash !== undefined && cash !== field && isSuggestion(cash);
  const rest = restWithout(field, isCashFree ? cash : field);
  if (rest === null) return false;
  const before = field.value;
  if (rest === 0) for (const other of amountFields()) write(other, 0);
  write(field, rest || cartTotal());
  if (cash !== field && (isCashFree || rest === 0)) suggestCash(0);
  return field.value !== before;
}

const write = (field: HTMLInputElement, cents: Cents): void => showAmount(field, cents > 0 ? cents / 100 : null, 2);

/** Null while one of the others can't be read. */
function restWithout(...left: HTMLInputElement[]): Cents | null {
  const isLeft = (method: string): boolean => left.some(({ dataset }) => dataset.paymentMethod === method);
  const others = typedPayments().filter(({ method }) => !isLeft(method));
  // Who owes something counts before he has a name.
  const named = others.map((payment) => ({ ...payment, customer_ref: payment.customer_ref || '?' }));
  const sum = methodPaymentAmounts(Number.MAX_SAFE_INTEGER, named, paymentMethods);
  return sum.valid ? Math.max(0, cartTotal() - sum.paid) : null;
}
