import { services } from '../../core/services';
import { takeEvent } from '../../core/taken-event';
import { plainDecimal } from './argentine-numbers';
import { charactersBehindCaret, forgetTyping, insertText, placeCaret, takeIntoNativeField } from './native-field';
import { hasForeignSign, plainSigns } from './plain-signs';

/**
 * Whatever is typed, pasted or composed into a field for numbers arrives there in plain signs, before anybody else hears
 * of it. A sign that no number has is refused: left out, it would make another number of the rest.
 */

const numberFields = 'input:is([type="number"], [inputmode="decimal"])';
/** These take codes too. */
const digitFields = 'input[inputmode="numeric"]';

/** As if it came from a keyboard, or a clipboard, that has these signs. */
function insertPlain(field: HTMLInputElement, data: string, inputType = 'insertText'): void {
  const edit = { inputType, data, bubbles: true, cancelable: true };
  if (!field.dispatchEvent(new InputEvent('beforeinput', edit))) return;
  if (inputType === 'insertText' || field.type === 'number') insertText(data);
  else {
    field.setRangeText(data, field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end');
    field.dispatchEvent(new InputEvent('input', edit));
  }
}

function writePlain(event: InputEvent): void {
  const { target: field, data, inputType, isComposing } = event;
  if (!(field instanceof HTMLInputElement) || isComposing) return;
  if (inputType.startsWith('delete')) forgetTyping(field);
  if (!data || !field.matches(`${numberFields}, ${digitFields}`)) return;
  const plain = plainSigns(data);
  if (plain !== data) {
    takeEvent(event);
    insertPlain(field, plain, inputType);
  } else if (field.type === 'number' && !hasForeignSign(data) && !takeIntoNativeField(event, field, data)) tell(data);
}

function tell(refused: string): void {
  // A single key that does nothing says so itself.
  if (refused.trim().length > 1) services.notice(`“${refused.trim()}”不是数字，没有填进去`, true);
}

const isRefused = ({ target: field, data, defaultPrevented }: InputEvent | CompositionEvent): boolean =>
  !defaultPrevented && field instanceof HTMLInputElement && field.matches(numberFields) && hasForeignSign(data ?? '');

function refuse(event: InputEvent): void {
  takeEvent(event);
  tell(event.data ?? '');
}

/** After all others: a field may have a use for what is no number, as a product’s size has for "kg". */
export function refuseForeignSigns(event: InputEvent): void {
  if (!event.isComposing && isRefused(event)) refuse(event);
}

/** For fields that leave out of a text what they don't know, and keep the rest: "1..5" would be 15. */
export function refuseNoNumber(event: InputEvent): void {
  const { data, isComposing } = event;
  if (!isComposing && data && (hasForeignSign(data) || (data.length > 1 && plainDecimal(data) === null))) refuse(event);
}

/** What of a composed text has arrived, and where: native fields leave a part out and put the caret at their end. */
const composition = { before: '', arrived: '', behind: 0 };

function beginComposition({ target: field }: CompositionEvent): void {
  if (!(field instanceof HTMLInputElement)) return;
  composition.arrived = '';
  composition.before = field.value;
  if (field.type === 'number') composition.behind = charactersBehindCaret();
}

function followComposition(event: Event): void {
  if (event instanceof InputEvent && event.isComposing) composition.arrived = event.data ?? '';
}

/** False when somebody else has written the field anew. */
function selectComposed(field: HTMLInputElement): boolean {
  const { arrived, behind } = composition;
  if (field.type === 'number') placeCaret(behind);
  else if (!field.value.slice(0, field.selectionStart ?? 0).endsWith(arrived)) return false;
  for (const _ of arrived) getSelection()?.modify('extend', 'backward', 'character');
  return true;
}

/** What an input method composes can't be refused. Once it is done, it is typed anew: what marks mean is told by keys. */
function rewriteComposed(event: CompositionEvent): void {
  const { target: field, data } = event;
  if (!(field instanceof HTMLInputElement) || !field.matches(`${numberFields}, ${digitFields}`)) return;
  const plain = plainSigns(data);
  const isRight = plain === data && !/[.,]/.test(data);
  if (isRight || hasForeignSign(plain) || !selectComposed(field)) return;
  // Who has heard the keys must not hear the same text again.
  takeEvent(event);
  for (const key of plain) insertPlain(field, key);
}

function removeComposed(event: CompositionEvent): void {
  const { target: field, data } = event;
  if (!isRefused(event) || !(field instanceof HTMLInputElement)) return;
  if (composition.arrived && selectComposed(field)) document.execCommand('delete');
  else if (field.type !== 'number' && field.value !== composition.before) {
    field.value = composition.before;
    field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  }
  tell(data);
}

/** Who looks for the next row with an arrow key would turn 24 pieces into 23,9999. Whole numbers may be counted so. */
function keepFromStepping(event: KeyboardEvent): void {
  const { target: field, key } = event;
  if (!(field instanceof HTMLInputElement) || field.type !== 'number' || !/^Arrow(?:Up|Down)$/.test(key)) return;
  if (!Number.isInteger(Number(field.step))) event.preventDefault();
}

export function startNumberSigns(): void {
  document.addEventListener('keydown', keepFromStepping);
  document.addEventListener('beforeinput', writePlain, true);
  document.addEventListener('beforeinput', refuseForeignSigns);
  document.addEventListener('compositionstart', beginComposition, true);
  document.addEventListener('input', followComposition, true);
  document.addEventListener('compositionend', rewriteComposed, true);
  document.addEventListener('compositionend', removeComposed);
}
