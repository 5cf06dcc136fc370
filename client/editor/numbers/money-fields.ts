import { isAndroidApp } from '../../core/host/mode';
import { provide, services } from '../../core/services';
import type { ArgentinaNumbers } from '../../ui/services';
import { formatMoneyNumber, parseMoneyText } from './money-text';

/** Prices in the editor's fields: grouped while they are read, plain while they are edited. */

/** The phone reads and writes money by the rules that hold for all its numbers. */
function phoneNumbers(): ArgentinaNumbers | undefined {
  return isAndroidApp() ? window.VarnoArgentinaNumbers : undefined;
}

function parsePosMoneyValue(value: unknown): number | null {
  const numbers = phoneNumbers();
  if (numbers) return numbers.parse(value);
  // A number needs no reading: as a text, 10.129 would be ten thousand.
  if (typeof value === 'number') return Number.isFinite(value) ? value : null;
  return parseMoneyText(String(value ?? ''));
}

function formatPosMoneyValue(value: unknown): string {
  const numbers = phoneNumbers();
  if (numbers) return numbers.format(value);
  const number = parsePosMoneyValue(value);
  return number === null ? '' : formatMoneyNumber(number);
}

/** The phone keeps costs to the cent. */
function withFieldPrecision(field: HTMLInputElement, number: number | null): number | null {
  const rounded = window.VarnoCostPricePrecision?.value(field, number);
  return typeof rounded === 'number' ? rounded : number;
}

function getPosMoneyNumber(field: HTMLInputElement | null): number | null {
  return field && withFieldPrecision(field, parsePosMoneyValue(field.value));
}

function setPosMoneyField(field: HTMLInputElement | null, value: number | null): void {
  if (field) field.value = formatPosMoneyValue(withFieldPrecision(field, value));
}

/** What is no number stays to be put right: as an empty price it would be saved without a question. */
function formatPosMoneyField(field: HTMLInputElement): void {
  if (window.VarnoUsdPurchase?.formatField(field)) return;
  const number = services.getPosMoneyNumber(field);
  if (number !== null || !field.value.trim()) services.setPosMoneyField(field, number);
}

function rawPosMoneyField(field: HTMLInputElement): void {
  if (window.VarnoUsdPurchase?.formatField(field, true)) return;
  const number = services.getPosMoneyNumber(field);
  if (number === null) return;
  const text = phoneNumbers()?.edit(number) ?? String(number);
  if (field.value === text) return;
  field.value = text;
  // Writing put the caret at the end: who comes by the keyboard wants to write over the price.
  if (document.activeElement === field) field.select();
}

/**
 * Quantities and percentages; NaN when it is no number. In the phone app and the desktop shell these fields show
 * Argentine numbers, in a browser they are the browser's own number fields.
 */
function posEditorNumber(text: unknown): number {
  const typed = String(text ?? '');
  const numbers = window.VarnoArgentinaNumbers;
  if (!numbers || (!typed.trim() && !isAndroidApp())) return Number(typed);
  return numbers.parse(typed) ?? Number.NaN;
}

function bindMoneyField(field: HTMLInputElement): void {
  // Before the focus, so that the caret lands where the mouse points. A finger that only scrolls sends no such event.
  field.addEventListener('mousedown', () => {
    if (document.activeElement !== field && !field.disabled) services.rawPosMoneyField(field);
  });
  field.addEventListener('focus', () => services.rawPosMoneyField(field));
  field.addEventListener('blur', () => services.formatPosMoneyField(field));
  field.addEventListener('input', () => field.setCustomValidity(''));
}

export function startMoneyFields(): void {
  provide({
    parsePosMoneyValue,
    formatPosMoneyValue,
    posEditorNumber,
    getPosMoneyNumber,
    setPosMoneyField,
    formatPosMoneyField,
    rawPosMoneyField,
  });
  window.formatPosMoneyField = formatPosMoneyField;
  const fields = document.querySelectorAll<HTMLInputElement>('#posProductEditForm input[data-pos-money]:enabled');
  for (const field of fields) bindMoneyField(field);
}
