import type { PromotionTier } from '../../../contract/promotions';
import { createKitButton, createLabelledField } from '../kit/fields';
import type { QuantityPrice } from './price-rules';

/** One tier as the user types it. */
export interface TierRow {
  readonly element: HTMLElement;
  readonly quantity: HTMLInputElement;
  readonly removeButton: HTMLButtonElement;
  /** Works out what depends on the regular price and on the other rows, after an event in one of them or without one. */
  refresh(regularPrice: unknown, others: readonly QuantityPrice[], event?: Event): void;
  price(): QuantityPrice;
  /** Throws what is wrong with it. */
  read(): PromotionTier;
}

/** What both kinds of tiers begin and end with. */
export function tierFrame(
  className: string,
  tier?: PromotionTier,
): Pick<TierRow, 'element' | 'quantity' | 'removeButton'> {
  const element = document.createElement('div');
  element.className = `preview-tier ${className}`;
  const quantity = createLabelledField(element, '满几件', 'quantity', 'number', tier?.quantity, {
    min: '1',
    step: '1',
  });
  const removeButton = createKitButton('移除');
  removeButton.classList.add('bare');
  return { element, quantity, removeButton };
}

/** What follows from the typed. */
export function addOutput(row: HTMLElement, caption: string, className = ''): HTMLOutputElement {
  const label = document.createElement('label');
  label.className = `preview-tier-told ${className}`;
  const head = document.createElement('span');
  head.textContent = caption;
  const output = document.createElement('output');
  output.ariaLive = 'polite';
  label.append(head, output);
  row.append(label);
  return output;
}
