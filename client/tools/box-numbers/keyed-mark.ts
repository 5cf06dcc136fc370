const marks = [',', '.'];
const typing = ['insertText', 'insertCompositionText'];

/**
 * A keypad has one decimal mark, whichever that is: typed by itself it becomes this one. What is pasted stays as it is.
 * True when such a key was pressed.
 */
export function writeKeyedMark(input: HTMLInputElement, event: Event, mark: ',' | '.'): boolean {
  const isTyped =
    event instanceof CompositionEvent || (event instanceof InputEvent && typing.includes(event.inputType));
  const caret = input.selectionStart ?? 0;
  if (!isTyped || !event.data || !marks.includes(event.data) || input.value[caret - 1] !== event.data) return false;
  if (event.data !== mark) input.setRangeText(mark, caret - 1, caret, 'end');
  return true;
}
