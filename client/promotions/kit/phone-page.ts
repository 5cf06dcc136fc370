/** An editor of activities, with what its presenter gives it. */
export interface PhonePageElement extends HTMLElement {
  close?: () => void;
  /** Puts what lies behind the page where it was, once it has been drawn anew. */
  restoreReturnScroll?: () => void;
  /** Shows the product's own editor and comes back. */
  editProduct?: (product: { barcode: string }, asking: HTMLButtonElement) => Promise<unknown>;
  /** Of the editor itself: shows the product as it is stored now, after its own editor was open. */
  refreshPromotionProduct?: (barcode: string) => Promise<void>;
}

/** The one that is shown at present; the presenter keeps it. */
export const phonePage: { current: { editor: PhonePageElement; returnHost: HTMLElement } | null } = { current: null };
