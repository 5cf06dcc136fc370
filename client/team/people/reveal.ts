import { fullMotionAllowed } from '../../ui/motion/preference';

/** Brings the card of one person before the user, open. */
export function openPersonCard(card: HTMLElement, container: HTMLElement): void {
  const listCard = container.closest('details');
  if (listCard && !listCard.open) {
    // The list is fresh: opening it needn't read it again.
    listCard.dataset.skipLoad = '';
    listCard.open = true;
  }
  card.hidden = false;
  if (card instanceof HTMLDetailsElement) card.open = true;
  card.querySelector('summary')?.focus({ preventScroll: true });
  card.scrollIntoView({ behavior: fullMotionAllowed() ? 'smooth' : 'auto', block: 'start' });
}
