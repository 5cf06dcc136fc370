/*
 * Gathers the functions for device rights into one frozen object on window and connects the page's
 * events to them. A changed tick first adjusts its partner and is then recorded with its card,
 * while opening or folding a card records only how it stands. Listeners sit on the document, so
 * cards drawn later are covered without being wired up themselves.
 */
import type { DatabaseResource } from '../../contract/database';
import { whenParsed } from '../core/dom';
import { grantCard } from './device-grant-card';
import {
  beginGrantEdit,
  clearGrantDeleteIntent,
  clearGrantStateIntent,
  finishGrantEdit,
  getGrantDeleteIntent,
  getGrantStateIntent,
  isCurrentGrantEditor,
  prepareGrantDelete,
  prepareGrantState,
  recordCard,
  setGrantScope,
} from './device-grant-edits';
import { collect, editor, grid, init, linkRights, markup } from './grant-matrix';
import { choices, project, requestPermission, summary } from './grant-permissions';

function applyVisibility(
  resource: (DatabaseResource & { effective_permissions?: readonly string[] }) | null,
  root: ParentNode = document,
): void {
  // Restriction needs network_permissions on a database the user doesn't own. Such a resource with
  // view_sales among its effective_permissions hides only the owner marks; without view_sales the
  // sales marks are hidden too.
  const isRestricted = Boolean(resource?.network_permissions) && !resource?.is_owner;
  const seesSales = !isRestricted || resource?.effective_permissions?.includes('view_sales') === true;
  const hide = (mark: string, isHidden: boolean) => {
    for (const element of root.querySelectorAll(`[data-device-permission="${mark}"]`)) {
      element.toggleAttribute('data-device-permission-hidden', isHidden);
    }
  };
  hide('owner', isRestricted);
  hide('sales', !seesSales);
}

function cardOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-device-grant-edit]') : null;
}

function choiceChanged({ target }: Event): void {
  // Other controls end here, the role's select among them, as it is no input element.
  if (!(target instanceof HTMLInputElement) || !target.dataset.deviceChoice) return;
  // The partner tick has to move first, because recordCard collects the ticks as they stand at
  // that moment.
  linkRights(target);
  const card = cardOf(target);
  if (card) recordCard(card, true);
}

/** Which rights a device has in a store's database: for the owner to choose, and for this page to respect. */
export function startDevicePermissionMatrix(): void {
  window.VarnoDevicePermissionMatrix = Object.freeze({
    choices,
    markup,
    collect,
    editor,
    summary,
    grid,
    init,
    grantCard,
    setGrantScope,
    isCurrentGrantEditor,
    beginGrantEdit,
    finishGrantEdit,
    getGrantStateIntent,
    prepareGrantState,
    clearGrantStateIntent,
    getGrantDeleteIntent,
    prepareGrantDelete,
    clearGrantDeleteIntent,
    project,
    requestPermission,
    applyVisibility,
  });
  document.addEventListener('change', choiceChanged);
  // These two events don't rise, so they are caught on their way down.
  document.addEventListener(
    'toggle',
    ({ target }) => {
      const card = cardOf(target);
      // A details element nested in a card is also caught here; only the card's own toggle counts.
      if (card && card === target) recordCard(card);
    },
    true,
  );
  document.addEventListener(
    'error',
    ({ target }) => {
      // The first letter of the name stands behind the picture.
      if (target instanceof HTMLImageElement && target.matches('.database-grant-avatar-image')) target.hidden = true;
    },
    true,
  );
  whenParsed(() => init());
}
