import { isComposing } from '../../ui/text-fields/enter-key';
import { keepDigits, pasteDigits } from './field-rules';

/** Lets nothing but the digits of an identity document into the field, however they are typed or pasted. */
export function attachIdentityDocumentFilter(input: HTMLInputElement): void {
  const write = ({ value, caret }: { value: string; caret: number }): void => {
    if (value === input.value) return;
    input.value = value;
    input.setSelectionRange(caret, caret);
  };
  const filter = (event: Event): void => {
    if (!isComposing(event)) write(keepDigits(input.value, input.selectionStart ?? input.value.length));
  };
  input.addEventListener('input', filter);
  input.addEventListener('compositionend', filter);
  // The field's own length would cut a number written with dots before its last digits arrive.
  input.addEventListener('paste', (event) => {
    event.preventDefault();
    const end = input.value.length;
    const pasted = event.clipboardData?.getData('text') ?? '';
    write(pasteDigits(input.value, input.selectionStart ?? end, input.selectionEnd ?? end, pasted));
    input.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertFromPaste' }));
  });
}
