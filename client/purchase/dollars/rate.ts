import { keepText } from '../../core/kept-texts';
import { readText } from '../../core/storage';
import { equal, format, input, ratePrecisionAllowed, stored } from './arithmetic';

/** How many pesos a dollar is worth on this device. */

type Exact = ReturnType<typeof input>;

const key = 'varno-usd-rate-v1';
const minusSigns = /[-−﹣－]/;

const isTooLarge = ({ n, d }: NonNullable<Exact>): boolean => n >= 100_000n * d;

/** Such a text can't even be typed. */
export function isRefusedRate(text: string): boolean {
  const rate = input(text);
  return !ratePrecisionAllowed(text) || minusSigns.test(text) || (rate !== null && isTooLarge(rate));
}

/** Null for a text that nothing can be reckoned with. */
export function rateOf(text: string): Exact {
  const rate = ratePrecisionAllowed(text) ? input(text) : null;
  return rate && rate.n > 0n && !isTooLarge(rate) ? rate : null;
}

/** As a decimal; empty when there is none. */
export function readDeviceRate(): string {
  const text = readText(key);
  return rateOf(text) ? text : '';
}

export function storeDeviceRate(rate: string): void {
  if (!keepText(key, rate)) throw new Error('这台设备的存储空间已满或不可用');
}

export const isSameRate = (one: string, other: string): boolean => equal(stored(one), stored(other));

/** As people read it. */
export const shownRate = (rate: string): string => format(stored(rate));
