import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { editorForm } from '../../core/navigation/product-editor';

/** The product's name as it is printed: in capitals, and on one line for a new product. */

const nameField = (): HTMLTextAreaElement | null =>
  editorForm()?.querySelector<HTMLTextAreaElement>('textarea[name="name"]') ?? null;

/** Only a to z: accented letters stay as they were typed. */
export function uppercasePosProductName(field: HTMLTextAreaElement): void {
  const { value, selectionStart, selectionEnd } = field;
  const line = field.form?.dataset.mode === 'create' ? value.replace(/[\r\n]+/g, ' ') : value;
  const text = line.replace(/[a-z]+/g, (letters) => letters.toUpperCase());
  if (text === value) return;
  field.value = text;
  field.setSelectionRange(selectionStart, selectionEnd);
}

/** While nobody types in it, the name is shown in two lines at most, with a sign that there is more. */
export function updatePosProductNamePreview(): void {
  const field = nameField();
  const preview = $('#posProductNamePreview');
  if (!field || !preview) return;
  const name = field.value.trim();
  const isShown = name !== '' && document.activeElement !== field;
  preview.textContent = isShown ? name : '';
  preview.classList.toggle('hidden', !isShown);
  field.classList.toggle('has-clamped-preview', isShown);
}

function nameChanged(event: Event): void {
  const field = nameField();
  if (!field) return;
  // Written to while Chinese input composes, the field would lose the letters typed so far.
  const isComposing = event instanceof InputEvent && event.isComposing;
  if (!isComposing && !isAndroidApp()) uppercasePosProductName(field);
  updatePosProductNamePreview();
}

export function bindProductNameField(): void {
  const field = nameField();
  for (const type of ['input', 'compositionend']) field?.addEventListener(type, nameChanged);
  for (const type of ['focus', 'blur']) field?.addEventListener(type, updatePosProductNamePreview);
}
