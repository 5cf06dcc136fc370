/** How the fields in the cells of all calculators answer keys and taps. */

const longestNote = 10;
const lineBreaks = ['insertLineBreak', 'insertParagraph'];

export const noteWithin = (text: string): string => [...text].slice(0, longestNote).join('');

export const isComposing = (event: Event): boolean => event instanceof InputEvent && event.isComposing;

/** What some keyboards send for their confirm key. */
export const isLineBreak = (event: Event): boolean =>
  event instanceof InputEvent && lineBreaks.includes(event.inputType);

/** Puts another text into the field; the caret stays between the same characters. */
export function keepCaret(input: HTMLInputElement, text: string): void {
  const { value, selectionStart } = input;
  if (text === value) return;
  const caret = selectionStart ?? value.length;
  const isSameBefore = text.startsWith(value.slice(0, caret));
  const place = isSameBefore ? caret : Math.max(0, text.length - (value.length - caret));
  input.value = text;
  input.setSelectionRange(place, place);
}

/**
 * Writes what a field shows; true when that is something else. Writing the same would move the caret. Where the tabulator
 * has selected all, it stays so: the next key replaces the number, in whichever form that stood there.
 */
export function showText(input: HTMLInputElement, text: string): boolean {
  const { value } = input;
  if (value === text) return false;
  const isSelected =
    input === document.activeElement && input.selectionStart === 0 && input.selectionEnd === value.length;
  input.value = text;
  if (isSelected) input.select();
  return true;
}

/** Input methods report their own code for whatever is pressed. */
const inputMethodCode = 229;

function isConfirmKey({ key, keyCode, isComposing }: KeyboardEvent): boolean {
  if (isComposing || keyCode === inputMethodCode) return false;
  return key === 'Enter' || key === 'Next' || keyCode === 13;
}

/** All of a cell is its field. */
function focusCell(event: MouseEvent): void {
  if (!(event.target instanceof Element) || event.target.closest('input, button')) return;
  const input = event.target.closest('td')?.querySelector('input');
  if (input && !input.disabled && !input.readOnly) input.focus({ preventScroll: true });
}

export function bindCells(body: HTMLElement, moveOn: (from: HTMLInputElement) => void): void {
  const confirmed = (event: KeyboardEvent | InputEvent): void => {
    const isConfirm = event instanceof KeyboardEvent ? isConfirmKey(event) : isLineBreak(event);
    if (!isConfirm || !event.cancelable || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    moveOn(event.target);
  };
  body.addEventListener('keydown', confirmed);
  body.addEventListener('beforeinput', confirmed);
  body.addEventListener('click', focusCell);
}
