import { barcodeOf, editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { PhonePageElement } from '../kit/phone-page';

/** From an activity to a product's own editor, where its price is changed, and back. */

export interface ProductVisits {
  editProduct: NonNullable<PhonePageElement['editProduct']>;
  isAway(): boolean;
}

/** Done once the user has left the product editor, and not only turned to another product there. */
async function productEditorLeft(): Promise<void> {
  while (isEditorOpen()) {
    await new Promise((closed) => editorDialog()?.addEventListener('close', closed, { once: true }));
    await new Promise((turn) => setTimeout(turn));
    await state.posProductOpenPromise?.catch(() => {});
  }
}

/** What the product editor beneath held comes back after the visit. */
function keepProductBeneath(visited: string): () => Promise<unknown> {
  const barcode = barcodeOf(editorForm());
  // It was the visited one itself: it has another price now, and perhaps another version.
  if (barcode === visited) return () => services.openPosProductEditor(barcode);
  const saving = window.VarnoProductBackgroundSave;
  const draft = saving?.capture();
  return async () => (draft ? saving?.restoreQueuedDraft(draft) : services.openPosProductEditor(barcode));
}

export function productVisits(editor: PhonePageElement & HTMLDialogElement, returnHost: HTMLElement): ProductVisits {
  let isAway = false;

  const visit = async (barcode: string): Promise<boolean> => {
    const isOverProduct = returnHost === editorDialog();
    const isBeneath = isOverProduct && barcodeOf(editorForm()) === barcode;
    const bringBack = isOverProduct ? keepProductBeneath(barcode) : null;
    // What the user has typed into the product beneath is still there, and is saved with the new price.
    const isOpen = isBeneath || (await window.LumatraAppBridge?.reopenProductDraft('edit', barcode)) === true;
    if (isOpen) await productEditorLeft();
    await bringBack?.();
    return isOpen;
  };

  return {
    isAway: () => isAway,
    async editProduct({ barcode }, asking) {
      if (isAway || !editor.open) return;
      isAway = true;
      const comeBack = stepAside(editor);
      let isVisited = false;
      try {
        isVisited = await visit(barcode);
      } finally {
        comeBack();
        isAway = false;
        asking.focus({ preventScroll: true });
      }
      if (!isVisited) return;
      // The price may still be on its way.
      await window.VarnoProductBackgroundSave?.whenSaved(barcode);
      if (editor.open) await editor.refreshPromotionProduct?.(barcode);
    },
  };
}

/**
 * Takes the editor off the page, which is the only way to free what lies beneath without telling everybody that it has
 * closed. Answers how to put it back.
 */
function stepAside(editor: HTMLDialogElement): () => void {
  const host = editor.parentElement;
  const scrolled = [...editor.querySelectorAll('*')].filter(({ scrollTop }) => scrollTop > 0);
  const places = scrolled.map((element) => [element, element.scrollTop] as const);
  editor.remove();
  return () => {
    // Whoever left the page of activities meanwhile has closed it.
    if (!editor.open) return;
    host?.append(editor);
    editor.removeAttribute('open');
    editor.showModal();
    for (const [element, top] of places) element.scrollTop = top;
  };
}
