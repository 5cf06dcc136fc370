import { services } from '../../core/services';
import { takeEvent } from '../../core/taken-event';
import { isEan13 } from '../../core/values/ean13';
import { isTextEditable } from './text-edit-menu';

/**
 * Scanners type, wherever the cursor happens to be: the digits of a code, most of them faster than any person, and Enter.
 * The code is handed on as the event `varno:scan`; it never becomes a number, and its Enter presses no key.
 */

const shortestCode = 6;
const longestCode = 14;
/** More digits than any price or sum has. */
const longestAmount = 11;
/** People need longer from key to key. */
const scannerPauseMs = 35;
/** A busy computer holds up a key now and then: the code goes on all the same. */
const longestPauseMs = 150;
const mostHeldUp = 0.25;

/**
 * At the till articles are scanned all day, also with scanners that are as slow as a person: there a code is known by its
 * length and its even pace, too.
 */
const till = '#outageCheckoutDialog[open]';
const shortestSlowCode = 8;
const quickestPersonMs = 90;
const leastSpreadMs = 20;
/** People type long numbers here, too. */
const customer = '#outageFiadoCustomer';
/** And none here. */
const exchangeRate = '#outageDollarRate';

/** Amounts, quantities and choices, and what a product, a category or a unit is called. */
const takesNoCode = [
  'input:is([type="number"], [inputmode="decimal"])',
  '#labels [inputmode="numeric"]',
  'select',
  '#posProductEditForm :is([name$="name"], [name="unit_code"], #posInventoryReason)',
  '#catalogFoundation [name$="name"]',
].join();

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const isField = (element: unknown): element is Field =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement;

/** The digits typed in one go, the pauses between them, when the last one was, and how to put back what they went into. */
const typed = { digits: '', pauses: [] as number[], at: 0, into: new Map<Field, () => void>() };

/** What becomes of digits where the cursor stands: on a key or a line nothing. */
function meaningAt(target: EventTarget | null): 'text' | 'number' | 'nothing' {
  if (target instanceof Element && target.matches(takesNoCode)) return 'number';
  return isTextEditable(target) ? 'text' : 'nothing';
}

const mostPauses = (areUsual: (pauseMs: number) => boolean): boolean =>
  typed.pauses.filter((pauseMs) => !areUsual(pauseMs)).length <= typed.digits.length * mostHeldUp;

/** Large amounts are round, and one in ten of the others ends in the check digit by chance. */
const isShortEan = (digits: string): boolean =>
  digits.length === 8 && !digits.endsWith('00') && isEan13(digits.padStart(13, '0'));

/** People halt, and keys that write several zeros don't. */
function hasScannerPace(): boolean {
  const usual = typed.pauses.toSorted((one, other) => one - other)[typed.pauses.length >> 1] ?? 0;
  const spread = Math.max(leastSpreadMs, usual / 4);
  const isQuick = usual < quickestPersonMs || isShortEan(typed.digits);
  return isQuick && mostPauses((pauseMs) => Math.abs(pauseMs - usual) <= spread);
}

function isFromScanner({ target, timeStamp }: KeyboardEvent): boolean {
  const { length } = typed.digits;
  const isIn = (selector: string): boolean => target instanceof Element && target.matches(selector);
  if (length >= shortestCode && mostPauses((pauseMs) => pauseMs < scannerPauseMs)) return true;
  const isAtTill = document.querySelector(till) !== null;
  const meaning = meaningAt(target);
  // Nobody types there. The Enter would press a key, or answer a question that nobody has read, also after a short code.
  if (meaning === 'nothing') return length >= (isAtTill ? 1 : shortestCode) && timeStamp - typed.at < longestPauseMs;
  if (meaning === 'number' && length > longestAmount) return true;
  if (!isAtTill || length < shortestSlowCode) return false;
  return meaning === 'text' ? !isIn(customer) : isIn(exchangeRate) || hasScannerPace();
}

/** Answers how to write back what the field holds now. */
function holdText(field: Field): () => void {
  const { value } = field;
  const numbers = window.VarnoArgentinaNumbers;
  if (!(field instanceof HTMLInputElement && numbers?.groupsWhileEditing(field))) {
    return () => {
      if (field.value !== value) field.value = value;
    };
  }
  // Written by code, "1.234" would be a decimal.
  const decimal = numbers.editorDecimalText(field);
  return () => {
    if (field.value === value) return;
    field.value = decimal;
    numbers.normalizeInput(field);
  };
}

/** Other prices follow from the one that is typed: all of them must come back. */
function holdForm(field: Field): () => void {
  const putTextBack = holdText(field);
  const putRestBack = [...(field.form?.elements ?? [])].filter(isField).map(holdText);
  const marks = { ...field.form?.dataset };
  const isChoice = field instanceof HTMLSelectElement;
  return () => {
    putTextBack();
    field.dispatchEvent(new Event(isChoice ? 'change' : 'input', { bubbles: true }));
    for (const putBack of putRestBack) putBack();
    if (field.form) Object.assign(field.form.dataset, marks);
    if (!isChoice && field === document.activeElement) field.select();
  };
}

/** In a text field stands the whole code, also where its first digits came so slowly that they were taken for typed ones. */
function codeIn(field: EventTarget, digits: string): string {
  const text = isField(field) ? field.value.trim() : '';
  return /^\d+$/.test(text) && text.endsWith(digits) && text.length <= longestCode ? text : digits;
}

function handOn(enter: KeyboardEvent, code: string): void {
  const target = enter.target ?? document;
  const isText = meaningAt(target) === 'text';
  if (!isText) {
    takeEvent(enter);
    for (const putBack of typed.into.values()) putBack();
  }
  const isTaken = !target.dispatchEvent(
    new CustomEvent('varno:scan', {
      bubbles: !isText,
      cancelable: true,
      detail: isText ? codeIn(target, code) : code,
    }),
  );
  if (isTaken) takeEvent(enter);
  else if (!isText && typed.into.size > 0) services.notice(`扫到的条码 ${code} 没有填进去，原来的内容还在`, true);
}

function followKey(event: KeyboardEvent): void {
  const { key, target, timeStamp, repeat, ctrlKey, altKey, metaKey } = event;
  const { digits, pauses, at, into } = typed;
  // A key that is held down is as fast as a scanner.
  if (!/^\d$/.test(key) || repeat || ctrlKey || altKey || metaKey) {
    const isCode = key === 'Enter' && isFromScanner(event);
    typed.digits = '';
    if (isCode) handOn(event, digits);
    return;
  }
  const pauseMs = timeStamp - at;
  const isFirst = digits === '' || pauseMs >= longestPauseMs;
  if (isFirst) into.clear();
  if (isField(target) && target.matches(takesNoCode) && !into.has(target)) into.set(target, holdForm(target));
  typed.digits = isFirst ? key : digits + key;
  typed.pauses = isFirst ? [] : [...pauses, pauseMs];
  typed.at = timeStamp;
}

/** Before all others who hear keys: while a product is on its way to the screen, some of them take every key. */
export function startScanner(signal?: AbortSignal): void {
  const early = { capture: true, signal };
  window.addEventListener('keydown', followKey, early);
  // Whoever goes elsewhere by hand means the digits.
  window.addEventListener('pointerdown', () => Object.assign(typed, { digits: '' }), early);
}
