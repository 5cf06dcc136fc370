import { takeEvent } from '../../core/taken-event';
import { plainDecimal } from './argentine-numbers';
import { type Typing, typeOn } from './typed-keys';

/**
 * The browser's own number fields know one mark, the point, and leave out what else is typed: "10,5" would be 105. They
 * tell nobody where their caret is, nor that their last point still waits for decimals.
 */

/** What was typed since a second mark showed that the first one groups. */
const typings = new WeakMap<HTMLInputElement, Typing>();
const mostDecimals = 12;

const withPoint = (shown: string): string => shown.replace(',', '.');

/** Where the caret is, whatever is selected gives way to it. */
export function insertText(text: string): void {
  document.execCommand('insertText', false, text);
}

/** How many characters stand behind the caret, or behind what is selected. */
export function charactersBehindCaret(): number {
  const selection = getSelection();
  if (!selection) return 0;
  const selected = selection.toString().length;
  selection.modify('extend', 'forward', 'documentboundary');
  const behind = selection.toString().length - selected;
  for (let back = 0; back < behind; back += 1) selection.modify('extend', 'backward', 'character');
  return behind;
}

export function placeCaret(charactersBehind: number): void {
  const selection = getSelection();
  selection?.modify('move', 'forward', 'documentboundary');
  for (let back = 0; back < charactersBehind; back += 1) selection?.modify('move', 'backward', 'character');
}

/** The typing that the field still shows: whoever writes into it otherwise begins anew. */
function presentTyping(field: HTMLInputElement): Typing | undefined {
  const typing = typings.get(field);
  if (typing && withPoint(typing.shown).replace(/\.$/, '') === field.value) return typing;
  typings.delete(field);
  return undefined;
}

export const forgetTyping = (field: HTMLInputElement): boolean => typings.delete(field);

/** A sign behind digits would leave them on screen, and the field without a value: "5-". */
function isMisplacedSign(field: HTMLInputElement, key: string): boolean {
  if (key !== '-') return key === '+';
  return field.value.length > charactersBehindCaret() + (getSelection()?.toString().length ?? 0);
}

function takeKey(event: InputEvent, field: HTMLInputElement, key: string): void {
  if (isMisplacedSign(field, key)) {
    takeEvent(event);
    return;
  }
  const typing = presentTyping(field);
  const isMark = key === ',' || key === '.';
  if (!isMark && !(typing && /\d/.test(key))) return;
  const isFirstMark = !typing && !field.value.includes('.');
  if (isFirstMark || getSelection()?.toString()) {
    if (key !== ',') return;
    takeEvent(event);
    insertText('.');
    return;
  }
  if (charactersBehindCaret() > 0) {
    if (isMark) takeEvent(event);
    return;
  }
  takeEvent(event);
  const before = typing ?? { keys: field.value, shown: field.value.replace('.', ',') };
  const next = typeOn(before, before.shown, key, [mostDecimals]);
  typings.set(field, next);
  if (next.shown === before.shown) return;
  field.select();
  insertText(withPoint(next.shown));
}

/** A key, or a whole number from elsewhere, on its way into such a field; false when that is no number. */
export function takeIntoNativeField(event: InputEvent, field: HTMLInputElement, text: string): boolean {
  if (text.length === 1) {
    takeKey(event, field, text);
    return true;
  }
  if (/^-?\d*\.?\d*$/.test(text)) return true;
  takeEvent(event);
  const number = plainDecimal(text);
  if (number !== null) insertText(number);
  return number !== null;
}
