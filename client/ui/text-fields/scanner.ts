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
/** Here Enter takes money, or closes the shift. */
const confirms = `${customer}, #outageSettingsDialog input`;
/** Nobody types long numbers here. */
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

/** What was typed in one go, the pauses in it, when it ended, and how to put back what it went into. */
const typed = { signs: '', pauses: [] as number[], at: 0, into: new Map<Field, () => void>() };

const digitsAtEnd = (): string => /\d*$/.exec(typed.signs)?.[0] ?? '';

/** What becomes of digits where the cursor stands: on a key or a line nothing. */
function meaningAt(target: EventTarget | null): 'text' | 'number' | 'nothing' {
  if (target instanceof Element && target.matches(takesNoCode)) return 'number';
  return isTextEditable(target) ? 'text' : 'nothing';
}

/** Of the last `length` signs. */
const pausesIn = (length: number): number[] => typed.pauses.slice(typed.signs.length - length);

const mostPauses = (length: number, areUsual: (pauseMs: number) => boolean): boolean =>
  pausesIn(length).filter((pauseMs) => !areUsual(pauseMs)).length <= length * mostHeldUp;

const isQuicklyTyped = (length: number): boolean => mostPauses(length, (pauseMs) => pauseMs < scannerPauseMs);

/** Large amounts are round, and one in ten of the others ends in the check digit by chance. */
const isShortEan = (digits: string): boolean =>
  digits.length === 8 && !digits.endsWith('00') && isEan13(digits.padStart(13, '0'));

/** People halt, and keys that write several zeros don't. */
function hasScannerPace(digits: string): boolean {
  const pauses = pausesIn(digits.length).toSorted((one, other) => one - other);
  const usual = pauses[pauses.length >> 1] ?? 0;
  const spread = Math.max(leastSpreadMs, usual / 4);
  const isQuick = usual < quickestPersonMs || isShortEan(digits);
  return isQuick && mostPauses(digits.length, (pauseMs) => Math.abs(pauseMs - usual) <= spread);
}

const isAt = (target: EventTarget | null, selector: string): boolean =>
  target instanceof Element && target.matches(selector);

const isTillOpen = (): boolean => document.querySelector(till) !== null;

function isFromScanner({ target, timeStamp }: KeyboardEvent, digits: string): boolean {
  const { length } = digits;
  if (length >= shortestCode && isQuicklyTyped(length)) return true;
  const isAtTill = isTillOpen();
  const meaning = meaningAt(target);
  // Nobody types there. The Enter would press a key, or answer a question that nobody has read, also after a short code.
  if (meaning === 'nothing') return length >= (isAtTill ? 1 : shortestCode) && timeStamp - typed.at < longestPauseMs;
  if (meaning === 'number' && length > longestAmount) return true;
  if (!isAtTill || length < shortestSlowCode) return false;
  return meaning === 'text' ? !isAt(target, customer) : isAt(target, exchangeRate) || hasScannerPace(digits);
}

const hasLetter = (signs: string): boolean => /\p{L}/u.test(signs);

/** As in a QR code. Nobody types letters on a key, or where a number belongs. */
function isCodeWithLetters({ target, timeStamp }: KeyboardEvent): boolean {
  const { signs, at } = typed;
  if (!hasLetter(signs) || timeStamp - at >= longestPauseMs) return false;
  const meaning = meaningAt(target);
  if (meaning === 'nothing' && isTillOpen()) return true;
  if (signs.length < shortestCode || (meaning === 'text' && !isAt(target, confirms))) return false;
  return isQuicklyTyped(signs.length) || (meaning === 'number' && isTillOpen());
}

/** Empty when a person has typed. */
function codeBefore(enter: KeyboardEvent): string {
  const digits = digitsAtEnd();
  // Some scanners write a letter before each code.
  const isPart = hasLetter(typed.signs) && digits.length < shortestCode;
  if (!isPart && isFromScanner(enter, digits)) return digits;
  return isCodeWithLetters(enter) ? typed.signs : '';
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
  // It belongs to the next letter.
  if (key === 'Shift') return;
  const pauseMs = timeStamp - typed.at;
  const before = pauseMs < longestPauseMs ? typed.signs : '';
  // A point between digits is that of an amount. A key that is held down is as fast as a scanner.
  const isOfCode = key.length === 1 && (/[\d\p{L}]/u.test(key) || hasLetter(before));
  if (!isOfCode || repeat || ctrlKey || altKey || metaKey) {
    const code = key === 'Enter' ? codeBefore(event) : '';
    typed.signs = '';
    if (code) handOn(event, code);
    return;
  }
  if (before === '') typed.into.clear();
  if (isField(target) && target.matches(takesNoCode) && !typed.into.has(target)) {
    typed.into.set(target, holdForm(target));
  }
  typed.pauses = before === '' ? [] : [...typed.pauses, pauseMs];
  typed.signs = before + key;
  typed.at = timeStamp;
  // It would press the key under the cursor, or pay everything in one way.
  if (key === ' ' && isTillOpen() && meaningAt(target) !== 'text') takeEvent(event);
}

/** Before all others who hear keys: while a product is on its way to the screen, some of them take every key. */
export function startScanner(signal?: AbortSignal): void {
  const early = { capture: true, signal };
  window.addEventListener('keydown', followKey, early);
  // Whoever goes elsewhere by hand means the digits.
  window.addEventListener('pointerdown', () => Object.assign(typed, { signs: '' }), early);
}
