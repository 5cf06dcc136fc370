import { services } from '../../core/services';
import { bareNumber } from '../../ui/numbers/plain-signs';

const mostPesos = 999_999_999_999.99;

/** Null when it is no amount; an empty field is 0. */
export function taxInputAmount(input: HTMLInputElement | null): number | null {
  const text = bareNumber(input?.value ?? '');
  if (text === '') return 0;
  if (/[^\d.,]/.test(text)) return null;
  const amount = services.parsePosMoneyValue(text);
  return amount !== null && amount >= 0 && amount <= mostPesos ? amount : null;
}

/** Whoever comes to an amount wants to type another one over it. */
function selectTaxAmount(input: HTMLInputElement): void {
  const { value } = input;
  const select = (): void => {
    if (document.activeElement === input && input.value === value) input.setSelectionRange(0, value.length);
  };
  select();
  // A finger puts its own caret after the tap.
  requestAnimationFrame(select);
}

/** As a plain number that the next digit replaces. */
export function focusTaxAmount(input: HTMLInputElement): void {
  if (taxInputAmount(input) !== null) services.rawPosMoneyField(input);
  selectTaxAmount(input);
}

/** What is no amount stays as it was typed, to be put right. */
function leaveTaxAmount(input: HTMLInputElement): void {
  if (!input.value.trim()) input.value = '0';
  if (taxInputAmount(input) !== null) services.formatPosMoneyField(input);
}

/** Enter leads through the amounts; saving is a decision of its own. */
function leadOn(event: KeyboardEvent, input: HTMLInputElement): void {
  if (event.key !== 'Enter' || event.isComposing) return;
  event.preventDefault();
  const inputs = [...(input.form?.querySelectorAll('input') ?? [])];
  const next = inputs[inputs.indexOf(input) + 1];
  if (next) next.focus();
  else input.blur();
}

export function prepareTaxAmountInput(input: HTMLInputElement): void {
  input.enterKeyHint = 'next';
  input.addEventListener('focus', () => focusTaxAmount(input));
  input.addEventListener('click', () => selectTaxAmount(input));
  input.addEventListener('blur', () => leaveTaxAmount(input));
  input.addEventListener('keydown', (event) => leadOn(event, input));
}
