/*
 * Cancels text selection and the context menu in the Android app unless the event comes from a
 * field that can be edited at that moment. Both events share one capturing handler on the
 * document, and a mark on the root element keeps a second start from adding it again.
 */
import { isAndroidApp } from '../../core/host/mode';

const textFields = 'input, textarea, [contenteditable]';
const textTypes = new Set(['text', 'search', 'tel', 'url', 'email', 'number', 'password']);

function isEditable(target: EventTarget | null): boolean {
  // The target of a selection can be a text node, which has no `closest`, so its parent is asked.
  const element = target instanceof Node && !(target instanceof Element) ? target.parentElement : target;
  const field = element instanceof Element ? element.closest<HTMLElement>(textFields) : null;
  if (!field || field.closest('[inert]') || field.matches(':disabled, [aria-disabled="true"]')) return false;
  if (field instanceof HTMLInputElement) return textTypes.has(field.type) && !field.readOnly;
  return field instanceof HTMLTextAreaElement ? !field.readOnly : field.isContentEditable;
}

function keepToFields(event: Event): void {
  if (!isEditable(event.target)) event.preventDefault();
}

/** In the phone app a long press marks text and opens the menu only where one can write. */
export function startTextSelectionGuard(): void {
  const marks = document.documentElement.dataset;
  if (!isAndroidApp() || marks.androidTextSelection === 'ready') return;
  marks.androidTextSelection = 'ready';
  document.addEventListener('selectstart', keepToFields, true);
  document.addEventListener('contextmenu', keepToFields, true);
}
