/*
 * Ties the picker of product states to the editor: it builds the elements and one StatusMenu, then
 * leads keys, presses, scrolling and changes of the form to that menu. Choices go through the menu
 * into the select, and changes of the select come back through followForm as a sync, whoever made
 * them. Unless dialog, form and select are all there, nothing is built.
 */
import { editorDialog, editorField, editorForm } from '../../core/navigation/product-editor';
import { stopEvent } from '../../core/taken-event';
import { buildStatusPicker } from './elements';
import { keepFocus, StatusMenu } from './menu';
import { bindStatusTyping } from './typing';

/** Whether a product is sold, and how: a list that looks and works alike on every host. */

const formMarks = ['data-product-loaded', 'data-mode', 'data-barcode'];
/**
 * In a field that is typed in, Home and the space bar belong to the text.
 */
const openingKeys = { typed: ['ArrowDown', 'ArrowUp'], pressed: ['ArrowDown', 'ArrowUp', 'Home', ' '] };

function bindTrigger(menu: StatusMenu): void {
  const { trigger, toggle } = menu.elements;
  const answerKey = (event: Event): void => {
    // During composition the keys belong to the input method, which uses arrows and Escape itself.
    if (!(event instanceof KeyboardEvent) || event.isComposing) return;
    if (openingKeys[menu.isTyped ? 'typed' : 'pressed'].includes(event.key)) {
      stopEvent(event);
      // Moves the cursor into the list, where the menu's own key handler takes over.
      menu.openOnChosen();
    } else if (event.key === 'Escape' && (menu.isTyped || !menu.elements.menu.hidden)) {
      // With a button and a closed menu, Escape is left to others. A field takes it even then,
      // because sync must still put the chosen label back over typed text.
      stopEvent(event);
      menu.close();
      menu.sync();
    }
  };
  trigger.addEventListener('keydown', answerKey);
  if (!toggle) {
    // After a choice the menu focuses the trigger itself; without this check the list would open
    // again at once.
    trigger.addEventListener('focus', () => !menu.isFocusing && menu.open());
    // A press on a button that already has the focus brings no focus event, so the click must open
    // too.
    trigger.addEventListener('click', () => menu.open());
    return;
  }
  keepFocus(toggle);
  toggle.addEventListener('click', (event) => {
    stopEvent(event);
    // Read before the focus moves: focusing the field runs its focus listener, which closes the
    // menu, and the toggle would then always open and never close.
    const wasHidden = menu.elements.menu.hidden;
    trigger.focus({ preventScroll: true });
    if (wasHidden) menu.open();
    else menu.close();
  });
}

function closeElsewhere(status: StatusMenu): void {
  const { trigger, toggle, menu } = status.elements;
  const own = [trigger, toggle, menu];
  // Presses and moves of the focus both count, and in the capture phase, so that a handler further
  // down that stops the event can't keep the menu open.
  for (const type of ['pointerdown', 'focusin']) {
    document.addEventListener(
      type,
      ({ target }) => {
        const isOwn = target instanceof Node && own.some((element) => element?.contains(target));
        if (!menu.hidden && !isOwn) status.close();
      },
      true,
    );
  }
}

function followScreen(menu: StatusMenu, dialog: HTMLElement): void {
  const place = (): void => menu.place();
  // Scroll events of inner elements don't bubble; capture hears them as well. While the menu is
  // hidden, place does nothing.
  dialog.addEventListener('scroll', place, { capture: true, passive: true });
  window.addEventListener('resize', place);
  // An on-screen keyboard or a zoom can change the visible part without a resize of the window.
  for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, place);
}

/** The editor also fills the form without a word to its lists. */
function followForm(menu: StatusMenu, form: HTMLFormElement, dialog: HTMLElement): void {
  const { select } = menu.elements;
  const sync = (): void => menu.sync();
  select.addEventListener('change', sync);
  // The event comes before the fields are put back, so a sync on the spot would still read the old
  // state.
  form.addEventListener('reset', () => queueMicrotask(sync));
  form.addEventListener('posproductloaded', sync);
  // No loop arises from this: sync writes to trigger, toggle and menu, and none of these is
  // observed.
  const changes = new MutationObserver(sync);
  changes.observe(select, { attributes: true, childList: true, subtree: true });
  // A value set by script changes neither attributes nor children of the select, so the observer
  // above can't see it; these marks on the form give the sign instead.
  changes.observe(form, { attributeFilter: formMarks });
  changes.observe(dialog, { attributeFilter: ['open'] });
  // The trigger is built without a label and gets its first one here.
  sync();
}

export function installPosProductStatusPicker(): void {
  const [dialog, form] = [editorDialog(), editorForm()];
  const select = editorField<HTMLSelectElement>('product_form');
  if (!dialog || !form || !select) return;
  const menu = new StatusMenu(buildStatusPicker(dialog, select));
  const { trigger } = menu.elements;
  if (trigger instanceof HTMLInputElement) bindStatusTyping(trigger, menu, dialog);
  bindTrigger(menu);
  closeElsewhere(menu);
  followScreen(menu, dialog);
  followForm(menu, form, dialog);
}
