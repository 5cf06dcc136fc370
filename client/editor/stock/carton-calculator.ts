/*
 * Works out a stock change from cartons, pieces per carton and loose pieces, and puts it into the
 * editor's change field. Typing a count runs calculate, which remembers its result in written, so
 * that a later run can tell its own figure from one the user typed. The pieces per carton mirror
 * the product's carton quantity in both directions. A newly loaded product clears the counts and
 * that memory before the carton quantity is copied in.
 */
import { $ } from '../../core/dom';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { decimalTextOf } from '../../ui/numbers/field-value';
import { cartonChange } from './carton-change';

/** Goods are counted in cartons and loose pieces; the stock changes by what that makes. */

const input = (id: string): HTMLInputElement | null => $<HTMLInputElement>(`#${id}`);
const cartons = (): HTMLInputElement | null => input('posInventoryCartonCount');
const perCarton = (): HTMLInputElement | null => input('posInventoryUnitsPerCarton');
const loose = (): HTMLInputElement | null => input('posInventoryLooseQuantity');
const change = (): HTMLInputElement | null => input('posInventoryDelta');
const toggle = (): HTMLButtonElement | null => $<HTMLButtonElement>('#togglePosCartonStock');

/** What the calculator has written; null while the change is the user's own. */
let written: string | null = null;

/**
 * Text that the browser can't read as a number becomes NaN, for which cartonChange gives an empty
 * text.
 */
const numberIn = (field: HTMLInputElement | null): number =>
  field?.validity.badInput ? Number.NaN : Number(decimalTextOf(field));

function write(field: HTMLInputElement, decimal: string): void {
  field.value = decimal;
  // The phone shows it with a comma.
  window.VarnoArgentinaNumbers?.refreshForm(field.closest('.field'), true);
}

function calculate(): void {
  const field = change();
  if (!field || field.disabled) return;
  const isEmpty = !cartons()?.value && !loose()?.value;
  const isOwn = written === null || decimalTextOf(field) !== written;
  // Without any counts, a change the user typed must stay. Only the calculator's own figure is
  // cleared: 3 cartons of 12 and 5 loose write 41, and emptying both counts removes it if it still
  // reads 41.
  if (isEmpty && isOwn) return;
  const numbers = { cartons: numberIn(cartons()), perCarton: numberIn(perCarton()), loose: numberIn(loose()) };
  write(field, isEmpty ? '' : cartonChange(numbers));
  // Read back through decimalTextOf, because the next run compares the field in that same form.
  written = decimalTextOf(field);
  // Setting a value from code fires no events, yet the reason check in reasons.ts listens for
  // these two on this field.
  for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
}

/** Both fields say how many pieces a carton has. */
function copyFromProduct(): void {
  const [own, product] = [perCarton(), editorField('carton_quantity')];
  // Typing here sends an input event to the product's field, which calls this function again;
  // without the focus check it would rewrite the text under the user's cursor.
  if (!own || !product || own === document.activeElement) return;
  const text = decimalTextOf(product);
  write(own, Number(text) < 0 ? '' : text);
  calculate();
}

function copyToProduct(): void {
  const [own, product] = [perCarton(), editorField('carton_quantity')];
  // A lone minus is no number yet.
  if (!own || !product || own.validity.badInput || decimalTextOf(own) === '-') return;
  const text = decimalTextOf(own);
  if (Number(text) < 0) {
    own.value = '';
    return;
  }
  write(product, text);
  product.dispatchEvent(new Event('input', { bubbles: true }));
  calculate();
}

function followDisabled(): void {
  for (const control of [toggle(), cartons(), perCarton(), loose()]) {
    // A page without the change field counts as disabled.
    if (control) control.disabled = change()?.disabled ?? true;
  }
}

/** At the computer the row takes its room only when somebody counts cartons; the phone always shows it. */
function toggleRow(): void {
  const row = $('#posCartonStock');
  if (!row) return;
  row.hidden = !row.hidden;
  toggle()?.setAttribute('aria-expanded', String(!row.hidden));
  if (!row.hidden) cartons()?.focus();
}

function startAnew(): void {
  for (const field of [cartons(), loose()]) if (field) field.value = '';
  // Must come before copyFromProduct, which calculates: with no counts and null here, the loaded
  // product's change field is left alone.
  written = null;
  copyFromProduct();
  followDisabled();
}

export function startCartonCalculator(): void {
  toggle()?.addEventListener('click', toggleRow);
  for (const field of [cartons(), loose()]) field?.addEventListener('input', calculate);
  perCarton()?.addEventListener('input', copyToProduct);
  for (const type of ['input', 'change']) editorField('carton_quantity')?.addEventListener(type, copyFromProduct);
  editorForm()?.addEventListener('posproductloaded', startAnew);
  const field = change();
  // Switching a field's disabled state fires no input or change event, so the attribute itself is
  // watched. The observer reports later changes only, hence the direct call after it.
  if (field) new MutationObserver(followDisabled).observe(field, { attributeFilter: ['disabled'] });
  followDisabled();
}
