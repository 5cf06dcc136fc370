import { followVisibleHeight, virtualKeyboard, visibleHeight } from '../session/phone-keyboard';
import { checkout } from '../state';

/**
 * On the phone the till keeps the height that it opened with: the keyboard lies over it, and nothing moves under the
 * cashier's thumb.
 */

const narrow = '(max-width: 760px)';
const compactHeight = 620;
const fixedHeight = '--outage-checkout-fixed-height';
const coveredHeight = '--outage-checkout-covered-height';

let following: AbortController | null = null;

export function lockMobileCheckoutViewport(dialog: HTMLElement | null): void {
  if (!dialog || !matchMedia(narrow).matches) return;
  let held = 0;
  let width = 0;
  const fit = (): void => {
    // Whoever has just typed a password had the keyboard open: the page may grow, but shrinks only when it is turned.
    if (width !== window.innerWidth) held = 0;
    width = window.innerWidth;
    const heights = [document.documentElement.clientHeight, window.innerHeight, window.visualViewport?.height ?? 0];
    held = Math.round(Math.max(held, ...heights));
    dialog.style.setProperty(fixedHeight, `${held}px`);
    dialog.style.setProperty(coveredHeight, `${Math.max(0, held - visibleHeight())}px`);
    dialog.classList.toggle('outage-compact-height', held <= compactHeight);
  };
  dialog.classList.add('outage-viewport-locked');
  checkout.previousVirtualKeyboardOverlay = letKeyboardLieOver();
  fit();
  following?.abort();
  following = new AbortController();
  followVisibleHeight(fit, following.signal);
  virtualKeyboard()?.addEventListener('geometrychange', showTypedField, { signal: following.signal });
}

/** Answers what was set before. */
function letKeyboardLieOver(): boolean | null {
  const keyboard = virtualKeyboard();
  if (!keyboard) return null;
  try {
    const before = Boolean(keyboard.overlaysContent);
    keyboard.overlaysContent = true;
    return before;
  } catch {
    return null;
  }
}

/** A phone brings no field out from under a keyboard that lies over the page. */
const showTypedField = (): void => document.activeElement?.scrollIntoView({ block: 'nearest' });

export function unlockMobileCheckoutViewport(dialog: HTMLElement | null): void {
  if (!dialog) return;
  following?.abort();
  for (const height of [fixedHeight, coveredHeight]) dialog.style.removeProperty(height);
  dialog.classList.remove('outage-viewport-locked', 'outage-compact-height');
  const before = checkout.previousVirtualKeyboardOverlay;
  checkout.previousVirtualKeyboardOverlay = null;
  const keyboard = virtualKeyboard();
  if (!keyboard || before === null) return;
  try {
    keyboard.overlaysContent = before;
  } catch {
    // the phone keeps its keyboard as it is
  }
}
