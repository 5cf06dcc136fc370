import { forgetText, keepText } from '../../core/kept-texts';
import { readText, writeText } from '../../core/storage';
import { randomUuid } from '../../core/values/random-uuid';
import { checkout } from '../state';

/** Every order has one number, from its first need until it has been sold or deleted. */

export const newOutageId = (): string => `sale-${randomUuid()}`;

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** "TD-20260305-140709" */
function receiptNumberBase(now = new Date()): string {
  const day = [now.getMonth() + 1, now.getDate()].map(twoDigits).join('');
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()].map(twoDigits).join('');
  return `TD-${now.getFullYear()}${day}-${time}`;
}

const numberKey = (cartKey: string): string => `${cartKey}:receipt-number`;
/** Where nothing can be kept, the number lasts as long as the page. */
const unkept = new Map<string, string>();

/** Empty while the order has needed none. */
export const knownReceiptNumber = (cartKey = checkout.activeCartKey): string =>
  readText(numberKey(cartKey)) || (unkept.get(cartKey) ?? '');

export function currentReceiptNumber(cartKey = checkout.activeCartKey): string {
  const known = knownReceiptNumber(cartKey);
  if (known) return known;
  const number = `${receiptNumberBase()}-${newOutageId().slice(-8)}`;
  if (!writeText(numberKey(cartKey), number)) unkept.set(cartKey, number);
  return number;
}

let safeNumber = '';

/** Together with the order, so that no power cut parts them; nothing of it holds up the first article. */
export function keepReceiptNumber(cartKey: string): void {
  const number = readText(numberKey(cartKey));
  if (number && number !== safeNumber && keepText(numberKey(cartKey), number)) safeNumber = number;
}

/** The order is kept under another key from now on. */
export function moveReceiptNumber(from: string, to: string): void {
  const number = knownReceiptNumber(from);
  if (!number) return;
  if (!writeText(numberKey(to), number)) unkept.set(to, number);
  giveUpReceiptNumber(from);
}

/** The next order gets a new one. */
export function giveUpReceiptNumber(cartKey = checkout.activeCartKey): void {
  forgetText(numberKey(cartKey));
  unkept.delete(cartKey);
}
