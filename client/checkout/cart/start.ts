/*
 * Connects the buttons and the list of the cart to the functions that change the order. The
 * buttons get listeners of their own, while rows come and go and are therefore served by listeners
 * on the list around them.
 */
import { $ } from '../../core/dom';
import { focusCheckoutEntry, returnToEntry } from '../session/entry-field';
import { addNoBarcodeItemFromEntry } from './adding';
import { changeSelectedQuantity, clearCart, deleteSelectedLine } from './changing';
import { selectCartLine, selectNeighbour } from './drawing';
import { followOtherWindows } from './present-order';

/** The order: its lines, and the keys that change them. */
export function startCart(): void {
  followOtherWindows();
  onPress('#openOutageManualItem', () => addNoBarcodeItemFromEntry() && returnToEntry());
  onPress('#outageDecreaseItem', () => changeSelectedQuantity(-1));
  onPress('#outageIncreaseItem', () => changeSelectedQuantity(1));
  onPress('#outageDeleteItem', deleteSelectedLine);
  const list = $('#outageCartList');
  list?.addEventListener('click', ({ target }) => {
    const pressed = target instanceof Element ? target : null;
    // This button stands in the list but outside the rows, so no row is selected along with it.
    if (pressed?.closest('#clearOutageOrder')) void clearCart();
    const id = pressed?.closest<HTMLElement>('[data-outage-item]')?.dataset.outageItem;
    if (id) selectCartLine(id);
  });
  list?.addEventListener('keydown', moveAlong);
}

const steps: Partial<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowUp: -1 };

function moveAlong(event: KeyboardEvent): void {
  const step = steps[event.key];
  // Together with Ctrl, Alt or Meta an arrow keeps its usual meaning.
  if (!step || event.ctrlKey || event.altKey || event.metaKey) return;
  event.preventDefault();
  selectNeighbour(step)?.focus({ preventScroll: true });
}

/** A key that has gone off leaves the cursor nowhere: the next code belongs into the field. */
function onPress(selector: string, work: () => unknown): void {
  const key = $<HTMLButtonElement>(selector);
  key?.addEventListener('click', async () => {
    // Awaited because the work may disable the key only when it is done.
    await work();
    if (key.disabled) focusCheckoutEntry();
  });
}
