import { barcodeOf, editorDialog, editorForm, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { PhonePageElement } from '../kit/phone-page';

/** From an activity to a product's own editor, where its price is changed, and back. */

type VisitingEditor = PhonePageElement & HTMLDialogElement;

interface ProductVisits {
  editProduct: NonNullable<PhonePageElement['editProduct']>;
  isAway(): boolean;
  /** Once the activity is closed: shows the product again from which it was opened, if a visit took its place. */
  leave(): void;
}

/** Done once the user has left the product editor, and not only turned to another product there. */
async function productEditorLeft(): Promise<void> {
  while (isEditorOpen()) {
    await new Promise((closed) => editorDialog()?.addEventListener('close', closed, { once: true }));
    await new Promise((turn) => setTimeout(turn));
    await state.posProductOpenPromise?.catch(() => {});
  }
}

/** The page has one product editor. The product from which an activity was opened must make room for others. */
class ProductBeneath {
  readonly #barcode = barcodeOf(editorForm());
  #showAgain: (() => Promise<unknown>) | null = null;

  async visit(barcode: string): Promise<boolean> {
    if (barcode === this.#barcode) {
      // With all that the user had typed there, which is saved with the new price.
      await this.showAgain();
      await productEditorLeft();
      this.#showAgain = () => services.openPosProductEditor(barcode);
      return true;
    }
    if (!this.#showAgain) this.#keep();
    return visit(barcode);
  }

  async showAgain(): Promise<void> {
    const show = this.#showAgain;
    this.#showAgain = null;
    await show?.();
  }

  #keep(): void {
    const saving = window.VarnoProductBackgroundSave;
    const draft = saving?.capture();
    this.#showAgain = async () => {
      if (!draft) return services.openPosProductEditor(this.#barcode);
      await saving?.restoreQueuedDraft(draft);
      return services.updatePosEditorPromotionSummary('edit', this.#barcode);
    };
  }
}

async function visit(barcode: string): Promise<boolean> {
  const isOpen = (await window.LumatraAppBridge?.reopenProductDraft('edit', barcode)) === true;
  if (isOpen) await productEditorLeft();
  return isOpen;
}

export function productVisits(editor: VisitingEditor, returnHost: HTMLElement): ProductVisits {
  const beneath = returnHost === editorDialog() ? new ProductBeneath() : null;
  let isAway = false;
  return {
    isAway: () => isAway,
    leave: () => void beneath?.showAgain(),
    async editProduct({ barcode }, asking) {
      if (isAway || !editor.open) return;
      isAway = true;
      const comeBack = stepAside(editor);
      let isVisited = false;
      try {
        isVisited = await (beneath ? beneath.visit(barcode) : visit(barcode));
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
