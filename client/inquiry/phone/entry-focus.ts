import { holdCurrent } from '../../core/current';
import { isPanelShown } from '../../core/navigation/shown-area';
import { state } from '../../core/state';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isTextEditable } from '../../ui/text-fields/text-edit-menu';
import { inquirySearchInput } from '../search-box/box';

/**
 * Whoever comes to the inquiry can scan or type at once: the cursor stands in the search box. The phone's keyboard, which
 * would cover the products, comes only with a tap.
 */

const withoutKeyboard = 'none';

let generation = 0;
let hasEntered = false;
/** The keyboard that the box has otherwise; null while it has that one. */
let usualKeyboard: string | null = null;

function bringKeyboardBack(): void {
  const input = inquirySearchInput();
  if (usualKeyboard !== null && input?.inputMode === withoutKeyboard) input.inputMode = usualKeyboard;
  usualKeyboard = null;
}

const isBusy = (): boolean =>
  document.hidden || !isPanelShown('priceSearch') || lastOpenDialog() !== null || Boolean(state.posProductOpenPromise);

/** Another field that the user has gone to since. */
function hasGoneElsewhere(before: Element | null): boolean {
  const now = document.activeElement;
  return now !== before && now !== inquirySearchInput() && isTextEditable(now) && now?.checkVisibility() === true;
}

function focusInquiryEntry(): void {
  generation += 1;
  const isNewest = holdCurrent(() => generation);
  const before = document.activeElement;
  requestAnimationFrame(() => {
    const input = inquirySearchInput();
    if (!isNewest() || isBusy() || !isTextEditable(input) || !input?.checkVisibility()) return;
    if (hasGoneElsewhere(before)) return;
    usualKeyboard ??= input.inputMode;
    input.inputMode = withoutKeyboard;
    if (document.activeElement !== input) input.focus({ preventScroll: true });
  });
}

export function startEntryFocus(): void {
  const input = inquirySearchInput();
  input?.addEventListener('pointerdown', () => {
    generation += 1;
    bringKeyboardBack();
  });
  input?.addEventListener('blur', bringKeyboardBack);
  window.VarnoAndroidInquiryFocus = {
    enter: (force = false) => {
      if (!hasEntered || force) focusInquiryEntry();
      hasEntered = true;
    },
    returned: focusInquiryEntry,
  };
}
