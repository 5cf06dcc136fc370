/*
 * Offers the card's drawing and device check as a frozen global.
 */
import { isOriginalDevice } from './account-kind';
import { render } from './card';

export function publishEmployeeCard(): void {
  window.VarnoEmployeeCard = Object.freeze({ render, isOriginalDevice });
}
