import { formatOf } from '../console-state/formats';

export const unconfirmed = '待确认';

/** Whole hundredths that a number can hold exactly. */
export function isAmount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}

export const amountOrNull = (value: unknown): number | null => (isAmount(value) ? value : null);

/** Null as soon as one part isn't known, or the sum can't be exact. */
export function sumOf(parts: readonly (number | null)[]): number | null {
  const sum = parts.reduce<number | null>((total, part) => (total === null || part === null ? null : total + part), 0);
  return Number.isSafeInteger(sum) ? sum : null;
}

/** "6.05%" for 605 of 10,000: rounded half up to four decimals, in whole numbers throughout. */
export function percentText(part: unknown, whole: unknown): string | null {
  if (!isAmount(part) || !isAmount(whole) || whole === 0) return null;
  const units = (2_000_000n * BigInt(part) + BigInt(whole)) / (2n * BigInt(whole));
  const decimals = String(units % 10_000n)
    .padStart(4, '0')
    .replace(/0+$/, '');
  return `${units / 10_000n}${decimals && `.${decimals}`}%`;
}

/** To the last hundredth also where dividing by 100 would lose it. */
export function exactMoney(minor: unknown, currency: unknown): string {
  if (!isAmount(minor)) return unconfirmed;
  if (typeof currency !== 'string' || !/^[A-Z]{3}$/.test(currency)) return '币种待确认';
  const cents = String(minor % 100).padStart(2, '0');
  return formatOf(currency)
    .formatToParts(BigInt(minor) / 100n)
    .map(({ type, value }) => (type === 'fraction' ? cents : value))
    .join('');
}
