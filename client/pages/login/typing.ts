/**
 * Calls back for what has been typed. While an input method is composing, the field holds half a word: rewriting it
 * then would make Chinese text impossible to enter.
 */
export function onTyped(field: HTMLInputElement, typed: () => void): void {
  field.addEventListener('input', (event) => {
    if (!(event instanceof InputEvent && event.isComposing)) typed();
  });
  field.addEventListener('compositionend', typed);
}

/** Puts the tidied text in place of what was typed; the caret keeps its distance from the end. */
export function rewriteField(field: HTMLInputElement, text: string): void {
  if (field.value === text) return;
  const behindCaret = field.value.length - (field.selectionEnd ?? field.value.length);
  field.value = text;
  const caret = Math.max(0, text.length - behindCaret);
  if (field === document.activeElement) field.setSelectionRange(caret, caret);
}

/** A message line under a field; it takes no notice while it is empty. */
export function setFieldValidation(line: HTMLElement, message: string): void {
  line.textContent = message;
  line.classList.toggle('hidden', !message);
}
