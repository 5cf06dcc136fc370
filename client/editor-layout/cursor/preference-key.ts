/*
 * Turns the switch beside the search into a button that shows the preferred cursor field and opens
 * the picker. startPreferenceKey rebuilds the label, publishes resolve, open and sync on window
 * and listens for changes; until it has run, sync does nothing because text is null. sync then
 * rewrites the label from the stored preference whenever the layout, the product or the storage
 * changes.
 */
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { captionOf, fieldNamed, preferredField, preferredName, switchLabel } from './preferred-field';

/** In the phone app the key beside the search says where the cursor will be, and lets the user choose. */

let text: HTMLElement | null = null;

export function sync(): void {
  const label = switchLabel();
  if (!label || !text) return;
  // Names the chosen field even where this product doesn't let the cursor reach it; a name that no
  // usable field has falls back to the cost.
  const caption = captionOf(fieldNamed(preferredName()) ?? fieldNamed('cost_price'));
  const shown = `光标：${caption}`;
  // textContent joins both nodes, so it can be compared with the whole caption and an unchanged
  // label isn't rebuilt.
  if (text.textContent === shown) return;
  // On a narrow phone it breaks there, and not within a word.
  const name = document.createElement('span');
  name.textContent = caption;
  text.replaceChildren('光标：', name);
  label.title = shown;
  label.ariaLabel = `打开商品时的位置，${shown}`;
}

const open = (): void =>
  void services.chooseCursorField().catch((error: unknown) => {
    services.notice(error instanceof Error ? error.message : String(error), true);
  });

function answer(event: Event): void {
  // Other keys return before anything is cancelled, so Tab still moves on.
  if (event instanceof KeyboardEvent && event.key !== 'Enter' && event.key !== ' ') return;
  event.preventDefault();
  event.stopPropagation();
  open();
}

export function startPreferenceKey(): void {
  const [label, form] = [switchLabel(), editorForm()];
  const control = label?.querySelector('input');
  if (!label || !control || !form) return;
  control.hidden = true;
  control.disabled = true;
  text = document.createElement('span');
  // The input stays in the label, hidden and disabled: switchLabel looks upwards from an id, and
  // taking that element out would lose the label.
  label.replaceChildren(control, text);
  Object.assign(label, { role: 'button', tabIndex: 0, ariaHasPopup: 'dialog' });
  label.classList.add('cursor-preference');
  for (const type of ['click', 'keydown']) label.addEventListener(type, answer);
  window.VarnoAndroidFocusPreference = {
    resolve: () => {
      sync();
      return preferredField();
    },
    open,
    sync,
  };
  for (const type of ['poseditorlayoutchange', 'posproductloaded']) form.addEventListener(type, sync);
  // Fires for changes made in other windows, not in this one.
  window.addEventListener('storage', sync);
  sync();
}
