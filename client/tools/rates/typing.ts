import { bareNumber } from '../../ui/numbers/plain-signs';
import { writeKeyedMark } from '../box-numbers/keyed-mark';
import { groupTypedAmount, typedPercentage } from './amounts';

const amountFields = '#dolarAmount, #yuanAmount, #crossAmount';

/** What a field has shown since a comma was typed as its decimal mark. */
const textsWithComma = new WeakMap<HTMLInputElement, string>();
const threeDecimals = /^[1-9][\d,]*\.\d{3}$/;

/** Many keypads have no point: a typed comma is one, until the third digit after it shows that it parts the thousands. */
function readTypedComma(field: HTMLInputElement, event: Event): void {
  const isMark = !field.value.includes('.') && writeKeyedMark(field, event, '.');
  const isGoingOn = textsWithComma.get(field) === field.value.slice(0, -1);
  textsWithComma.delete(field);
  if (isGoingOn && threeDecimals.test(field.value)) field.value = field.value.replace('.', '');
  else if (isMark || isGoingOn) textsWithComma.set(field, field.value);
}

/** Here a comma parts the thousands, in what is copied elsewhere it may stand before the cents: "1460,50". */
function readPastedComma(field: HTMLInputElement, event: Event): void {
  const isPasted = event instanceof InputEvent && event.inputType === 'insertFromPaste';
  const text = bareNumber(field.value);
  if (isPasted && /^\d+,\d{1,2}$/.test(text)) field.value = text.replace(',', '.');
}

/** Groups the thousands while the user types; the caret stays behind the digit that it stood behind. */
export function formatDolarAmountInput(field: HTMLInputElement, event?: Event): void {
  if (event) {
    readPastedComma(field, event);
    readTypedComma(field, event);
  }
  const { value, selectionStart, selectionEnd } = field;
  const mostDigits = Number(field.dataset.amountMaxDigits);
  const { text, caretFor } = groupTypedAmount(value, mostDigits > 0 ? mostDigits : undefined);
  field.value = text;
  try {
    field.setSelectionRange(caretFor(selectionStart ?? value.length), caretFor(selectionEnd ?? value.length));
  } catch {
    // Some kinds of fields have no selection.
  }
}

/** A deletion takes the digit beside a comma: the comma alone would come back at once. */
function prepareRateAmountDeletion({ key, target: field }: KeyboardEvent): void {
  if (!(field instanceof HTMLInputElement) || !field.matches(amountFields)) return;
  const { value, selectionStart: caret, selectionEnd } = field;
  if (caret === null || caret !== selectionEnd) return;
  if (key === 'Backspace' && value[caret - 1] === ',') field.setSelectionRange(caret - 1, caret - 1);
  if (key === 'Delete' && value[caret] === ',') field.setSelectionRange(caret + 1, caret + 1);
}

export function limitDolarFeeDecimals(field: HTMLInputElement): void {
  field.value = typedPercentage(field.value);
}

/** Text that an input method still puts together is left alone until it is done. */
export function onTyped(field: HTMLInputElement | null, typed: (field: HTMLInputElement, event: Event) => void): void {
  field?.addEventListener('input', (event) => {
    if (!(event instanceof InputEvent && event.isComposing)) typed(field, event);
  });
  field?.addEventListener('compositionend', ({ data }) => {
    field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertCompositionText', data }));
  });
}

export function startRateTyping(): void {
  document.addEventListener('keydown', prepareRateAmountDeletion);
}
