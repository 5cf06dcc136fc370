/*
 * Writes an amount with its currency sign, a no-break space and two decimals or none, or a dash
 * where there is no finite number.
 */
import { isMissing } from '../../core/values/missing-value';
import { quantity } from '../../ui/numbers/amounts';

const none = '—';

/** "$ 1.234,50" or "USD 1.234,50" */
export function paymentMoney(value: unknown, currency = 'ARS', decimals = true): string {
  const amount = Number(value);
  // `Number` turns null and an empty text into 0, so without `isMissing` they would read as a real
  // zero.
  if (isMissing(value) || !Number.isFinite(amount)) return none;
  const digits = decimals ? 2 : 0;
  const sign = currency === 'USD' ? 'USD' : '$';
  return `${sign}\u00a0${quantity(amount, { atLeast: digits, atMost: digits })}`;
}
