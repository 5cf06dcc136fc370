import { isRecord } from '../../core/json-record';
import { forgetText, keepList, keepText, textsKept } from '../../core/kept-texts';
import { listText } from '../../core/kept-texts-database';
import { readText, storedKeys } from '../../core/storage';
import type { CheckoutCartLine } from '../services';
import { setMessage } from '../session/message';
import {
  giveUpReceiptNumber,
  keepReceiptNumber,
  knownReceiptNumber,
  moveReceiptNumber,
} from '../session/receipt-number';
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
  if (isWaiting && known.key === checkout.activeCartKey) tellOfLostChange();
  isWaiting = false;
  Object.assign(known, { key: checkout.activeCartKey, text: readText(checkout.activeCartKey) });
  const earlier = known.text || !known.key ? '' : earlierKey();
  checkout.cart.clear();
  for (const line of keptLines(known.text || readText(earlier))) checkout.cart.set(line.id, line);
  if (!checkout.cart.has(checkout.selectedId)) checkout.selectedId = '';
  if (earlier && saveCart()) {
    moveReceiptNumber(earlier, known.key);
    forgetText(earlier);
  }
  takeOver();
}

interface TakenOverOrder {
  /** Somebody was at work on it until the page ended: its last article may be missing. */
  wasOpen: boolean;
  /** Line ids and pieces. */
  lines: [id: string, quantity: number][];
}

/** What an earlier page has left on this device, by the order's key. */
export const takenOver = new Map<string, TakenOverOrder>();

function takeOver(): void {
  const { key } = known;
  if (!key || takenOver.has(key)) return;
  const lines = [...checkout.cart.values()].map(({ id, quantity }): [string, number] => [id, quantity]);
  takenOver.set(key, { wasOpen: lines.length > 0 && readText(openMark(key)) !== '', lines });
  // It was a sold order's, and the next customer's isn't that.
  if (lines.length === 0) giveUpReceiptNumber(key);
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

/** Before anybody else's order comes to the page; never over what another window has kept since. */
export function saveWaitingCart(): void {
  if (!isWaiting) return;
  if (readText(known.key) === known.text) saveCart();
  else tellOfLostChange();
  isWaiting = false;
}

function tellOfLostChange(): void {
  if (listText(orderLines().values()) === known.text) return;
  // Whoever adds an article clears the line of messages next.
  queueMicrotask(() => setMessage('另一个窗口刚刚更改或结账了这张订单，这里最后的更改没有记下。请核对订单。', 'error'));
}

const orderLines = (): Map<string, string> =>
  new Map([...checkout.cart.values()].map((line) => [line.id, lineText(line)]));

/** Answers whether it is kept. Without room on the device the order goes on in this window. */
export function saveCart(): boolean {
  isWaiting = false;
  // What is kept for somebody whose order wasn't read yet isn't ours to write over.
  if (!known.key || known.key !== checkout.activeCartKey) return false;
  if (!keepList(known.key, orderLines())) return false;
  known.text = readText(known.key);
  keepReceiptNumber(known.key);
  if (checkout.cart.size > 0 && !readText(openMark(known.key))) keepText(openMark(known.key), '1');
  return true;
}

/** Stands beside an order while a page works on it. */
const openMark = (cartKey: string): string => `${cartKey}:open`;

/** The page closes, or leaves the screen: there a phone may end it without a word. */
export function leaveOrder(): void {
  saveWaitingCart();
  forgetText(openMark(known.key));
  void textsKept();
}

/** At once, also when another order stands on the page by now. */
export function keepNothing(cartKey: string): void {
  const isKept = keepList(cartKey, new Map());
  if (!isKept || cartKey !== known.key) return;
  known.text = readText(cartKey);
  isWaiting = false;
}

interface WrittenLine extends Pick<CheckoutCartLine, 'quantity' | 'promotion_rules'> {
  text: string;
}

/** Of a line that stands in the order only its pieces and its offers change: a long order is mostly written already. */
const written = new WeakMap<CheckoutCartLine, WrittenLine>();

function lineText(line: CheckoutCartLine): string {
  const { quantity, promotion_rules } = line;
  const last = written.get(line);
  if (last?.quantity === quantity && last.promotion_rules === promotion_rules) return last.text;
  const text = JSON.stringify(line);
  written.set(line, { quantity, promotion_rules, text });
  return text;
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
  // Its fields stay in their order: a window that follows another must write the same text, or it writes over newer ones.
  const whole = { ...line, ...emptyLine, ...line };
  return [{ ...whole, id: String(line.id), quantity, unit_price_cents, promotion_rules }];
}
