import { isRecord } from '../../core/json-record';
import { readText, removeStored, storedKeys, writeText } from '../../core/storage';
import type { CheckoutCartLine } from '../services';
import { knownReceiptNumber, moveReceiptNumber } from '../session/receipt-number';
import { formerCartKey } from '../session/scope';
import { checkout } from '../state';

/** The order is kept on this device after every change: it survives a reload, a closed till and an empty battery. */

const legacyKey = 'lumatraOutageCartV1';

/** What this window last read or wrote. Other windows of the same till write there too. */
const known = { key: '', text: '' };

/** Changed, and not yet kept. */
let isWaiting = false;

/** False when another window has changed or sold the order since. */
export const isOrderKnown = (): boolean =>
  known.key === checkout.activeCartKey && ['', known.text].includes(readText(known.key));

export function restoreCart(): void {
  isWaiting = false;
  Object.assign(known, { key: checkout.activeCartKey, text: readText(checkout.activeCartKey) });
  const earlier = known.text || !known.key ? '' : earlierKey();
  checkout.cart.clear();
  for (const line of keptLines(known.text || readText(earlier))) checkout.cart.set(line.id, line);
  if (!checkout.cart.has(checkout.selectedId)) checkout.selectedId = '';
  if (!earlier || !saveCart()) return;
  moveReceiptNumber(earlier, known.key);
  removeStored(earlier);
}

/** Where an older release kept the order that was last on the screen; empty when there was none. */
function earlierKey(): string {
  const ofTheseRights = formerCartKey();
  if (readText(ofTheseRights)) return ofTheseRights;
  const orders = storedKeys(`${known.key}:`).filter((key) => keptLines(readText(key)).length > 0);
  // Their numbers begin with the time.
  const latest = orders.sort((a, b) => (knownReceiptNumber(a) < knownReceiptNumber(b) ? -1 : 1)).at(-1);
  // One account alone takes over what was kept for all.
  return latest ?? (checkout.legacyScopeAccepted && readText(legacyKey) ? legacyKey : '');
}

/** Once the customer sees the line: a long order takes the device longer to write than the page to draw. */
export function saveCartSoon(): void {
  if (document.hidden) {
    saveCart();
    return;
  }
  if (isWaiting) return;
  isWaiting = true;
  // Whoever has cleared the device hasn't sold the order.
  if (!readText(known.key)) known.text = '';
  requestAnimationFrame(() => setTimeout(saveWaitingCart));
}

/** Before anybody else's order comes to the page, and before it closes; never over what another window has kept since. */
export function saveWaitingCart(): void {
  if (isWaiting && readText(known.key) === known.text) saveCart();
  isWaiting = false;
}

/** Answers whether it is kept. Without room on the device the order goes on in this window. */
export function saveCart(): boolean {
  isWaiting = false;
  // What is kept for somebody whose order wasn't read yet isn't ours to write over.
  if (!known.key || known.key !== checkout.activeCartKey) return false;
  const text = `[${[...checkout.cart.values()].map(lineText).join()}]`;
  if (!writeText(known.key, text)) return false;
  // The very string that the device hands out again: to compare it the next time costs nothing.
  known.text = readText(known.key);
  return true;
}

/** At once, also when another order stands on the page by now. */
export function keepNothing(cartKey: string): void {
  const isKept = writeText(cartKey, '[]');
  if (!isKept || cartKey !== known.key) return;
  known.text = readText(cartKey);
  isWaiting = false;
}

/** A line's offers never change, only its list of them does, and they are by far the longest part of it. */
const offerTexts = new WeakMap<CheckoutCartLine['promotion_rules'], string>();

function lineText({ promotion_rules: offers, ...line }: CheckoutCartLine): string {
  const text = offerTexts.get(offers) ?? JSON.stringify(offers);
  offerTexts.set(offers, text);
  return `${JSON.stringify(line).slice(0, -1)},"promotion_rules":${text}}`;
}

function keptLines(text: string): CheckoutCartLine[] {
  try {
    const lines: unknown = JSON.parse(text || '[]');
    return Array.isArray(lines) ? lines.flatMap(keptLine) : [];
  } catch {
    return [];
  }
}

const emptyLine = { barcode: '', name: '', specification: '', unit: '', source: 'backup', scale_barcode: '' };

/** Nothing for what can't be sold. */
function keptLine(line: unknown): CheckoutCartLine[] {
  if (!isRecord(line) || !line.id) return [];
  const [quantity, unit_price_cents] = [Number(line.quantity), Number(line.unit_price_cents)];
  if (!(quantity > 0 && unit_price_cents > 0)) return [];
  const promotion_rules = Array.isArray(line.promotion_rules) ? line.promotion_rules : [];
  return [{ ...emptyLine, ...line, id: String(line.id), quantity, unit_price_cents, promotion_rules }];
}
