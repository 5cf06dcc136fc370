import { editorDialog } from '../../core/navigation/product-editor';

/** Copies a text and leaves the cursor, and what is selected, as they were. */
export async function copyBesideCursor(text: string): Promise<boolean> {
  if (copyByCommand(text)) return true;
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return false;
  }
}

/** Works also on pages that came over plain http, which have no clipboard. */
function copyByCommand(text: string): boolean {
  const focused = document.activeElement;
  const isTextField = focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement;
  const selection = isTextField ? ([focused.selectionStart, focused.selectionEnd] as const) : null;
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.className = 'visually-hidden';
  editorDialog()?.append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  field.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  // Number fields have no selection that could be read.
  if (isTextField && selection && selection[0] !== null) focused.setSelectionRange(...selection);
  return isCopied;
}
