import { services } from '../../core/services';
import { takeEvent } from '../../core/taken-event';
import { isTextEditable } from './text-edit-menu';

/**
 * Scanners type, wherever the cursor happens to be: the digits of a code faster than any person, and Enter. The code is
 * handed on as the event `varno:scan`; it never becomes a number, and its Enter presses no key.
 */

const shortestCode = 6;
const longestCode = 14;
/** People need longer from key to key. */
const scannerPauseMs = 35;
/** A busy computer holds up a key now and then: the code goes on all the same. */
const longestPauseMs = 150;
const mostHeldUp = 0.25;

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

/** The digits typed in one go, how many of them came late, when the last one was, and how to put back what they went into. */
const typed = { digits: '', late: 0, at: 0, into: new Map<Field, () => void>() };

const isFromScanner = (): boolean =>
  typed.digits.length >= shortestCode && typed.late <= typed.digits.length * mostHeldUp;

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
  const isText = isTextEditable(target) && !(target instanceof Element && target.matches(takesNoCode));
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
  const { digits, late, at, into } = typed;
  // A key that is held down is as fast as a scanner.
  if (!/^\d$/.test(key) || repeat || ctrlKey || altKey || metaKey) {
    const isCode = key === 'Enter' && isFromScanner();
    typed.digits = '';
    if (isCode) handOn(event, digits);
    return;
  }
  const pauseMs = timeStamp - at;
  const isFirst = digits === '' || pauseMs >= longestPauseMs;
  if (isFirst) into.clear();
  if (isField(target) && target.matches(takesNoCode) && !into.has(target)) into.set(target, holdForm(target));
  const isLate = pauseMs >= scannerPauseMs;
  Object.assign(typed, isFirst ? { digits: key, late: 0 } : { digits: digits + key, late: late + Number(isLate) });
  typed.at = timeStamp;
}

/** Before all others who hear keys: while a product is on its way to the screen, some of them take every key. */
export function startScanner(signal?: AbortSignal): void {
  const early = { capture: true, signal };
  window.addEventListener('keydown', followKey, early);
  // Whoever goes elsewhere by hand means the digits.
  window.addEventListener('pointerdown', () => Object.assign(typed, { digits: '' }), early);
}
