import { editorDialog } from '../../core/navigation/product-editor';

/** Remembers where the user was in the editor; the answer brings him back, as far as everything is still there. */
export function rememberEditorPlace(): () => void {
  const focused = document.activeElement;
  const dialog = editorDialog();
  const elements = [document.scrollingElement, dialog, ...(dialog?.querySelectorAll('*') ?? [])];
  const scrolled = elements.flatMap((element) => {
    if (!element) return [];
    const canScroll = element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth;
    return canScroll ? [{ element, left: element.scrollLeft, top: element.scrollTop }] : [];
  });
  return () => {
    if (focused instanceof HTMLElement && focused.isConnected) focused.focus({ preventScroll: true });
    for (const { element, left, top } of scrolled) {
      if (element.isConnected) element.scrollTo({ left, top, behavior: 'instant' });
    }
  };
}
