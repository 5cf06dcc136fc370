import { editorDialog } from '../../core/navigation/product-editor';

/** The phone's back key, and Escape, close an open menu before the editor. */
export function closeBeforeEditor(menu: HTMLElement, close: () => void): void {
  const answer = (event: Event): void => {
    if (menu.hidden || event.target !== event.currentTarget) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    close();
  };
  editorDialog()?.addEventListener('cancel', answer, true);
}
