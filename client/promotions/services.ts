import type { PromotionDirectory, PromotionRule } from '../../contract/promotions';
import type { Id } from '../../contract/values';
import type { PromotionProduct } from './inner-services';
import type { PromotionCatalogProduct } from './lists';

/** Finds products for an activity. Called, it draws its results anew, as after a product has left the activity. */
export interface ProductPicker {
  (): void;
  open(trigger?: HTMLElement): void;
  close(): void;
  /** Something is typed, and the shop's products aren't there yet to find it among. */
  isWaiting(): boolean;
  /** The panel; callers may move it. */
  readonly element: HTMLElement;
  /** Opens and closes the panel; callers may move or remove it. */
  readonly trigger: HTMLButtonElement;
}

/** What the editors of all kinds of activities share. */
export interface PromotionEditorUi {
  /**
   * Shows an editor until it closes: on the phone as a page of its own, elsewhere as a dialog. It puts a header over the
   * form, with the heading, the line `.preview-product-count` where there is one, and the ways out. These send a `cancel`,
   * which the editor may refuse. The editor takes itself off the page at its `close`.
   */
  presentPhonePage(
    editor: HTMLDialogElement,
    heading: HTMLElement,
    form: HTMLFormElement,
    returnHost: HTMLElement,
    ruleId?: Id,
  ): void;
  /**
   * Puts its panel at the end of the body and its button after the anchor. `selected` tells the barcodes that are in the
   * activity; `choose` takes a product in, or says why not and answers false.
   */
  createProductPicker(
    editor: HTMLElement,
    body: HTMLElement,
    anchor: HTMLElement,
    selected: () => readonly string[],
    choose: (product: PromotionCatalogProduct) => boolean,
  ): ProductPicker;
  /** Both inputs, each in its label, become one choice of a period. They keep the dates, and are empty without one. */
  setupDateRange(start: HTMLInputElement, end: HTMLInputElement): void;
}

/** An offer on several products together, opened over the editor of one of them. */
export interface MixedQuantityFromProduct {
  /** The product editor. */
  host: HTMLDialogElement;
  directory: PromotionDirectory;
  /** The product scope key under which the directory was read. */
  scope: string;
  /** An existing offer; without it a new one for the product. */
  record?: PromotionRule;
  product?: PromotionProduct;
  /** Whether the caller still wants it. */
  isCurrent?(): boolean;
  /** Called right before the editor is there. */
  beforeOpen?(): void;
  onSaved?(): unknown;
}

declare global {
  interface Window {
    VarnoMixedQuantity?: {
      /** Shows the offers on several products together. */
      open(): void;
      /** Fails with a message for the user. */
      openFromProduct(details: MixedQuantityFromProduct): Promise<void>;
    };
    VarnoPromotionEditorUi?: PromotionEditorUi;
    /** The shop's products for the pickers, read once for each shop; fails with a message for the user. */
    VarnoPromotionCatalog?: () => Promise<PromotionCatalogProduct[]>;
    /**
     * Opens an offer's editor over the product editor; fails with a message for the user. The directory spares a read
     * while its scope, the product scope key, is the present one.
     */
    VarnoOpenProductPromotion?: (
      ruleId: Id,
      host: Element | null,
      onSaved: () => unknown,
      /** What the caller has read already, and for which shop. */
      options?: { directory: PromotionDirectory; scope: string },
    ) => Promise<unknown>;
  }
}

declare module '../core/services' {
  interface Services {
    /** Reads the activities where that is due, and shows them; nothing while another page is open. */
    showPromotionsPage(): Promise<void>;
  }
}
