import { applyDeviceVisibility } from '../core/rights/capability-visibility';
import { choices, project, requestPermission, summary } from '../core/rights/device-permissions';
import { provide, services } from '../core/services';
import { state } from '../core/state';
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

function cardOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-device-grant-edit]') : null;
}

function choiceChanged({ target }: Event): void {
  if (!(target instanceof HTMLInputElement) || !target.dataset.deviceChoice) return;
  linkRights(target);
  const card = cardOf(target);
  if (card) recordCard(card, true);
}

/** The devices that use a store's database, and what its owner lets each of them do. */
export function start(): void {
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
    applyVisibility: applyDeviceVisibility,
  });
  document.addEventListener('change', choiceChanged);
  // These two events don't rise, so they are caught on their way down.
  document.addEventListener(
    'toggle',
    ({ target }) => {
      const card = cardOf(target);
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
  // The cards of the devices are all that the page of devices and accounts has so far, and they are drawn from what
  // the page already knows.
  provide({ loadStaffWorkspace: async () => {} });
  init();
  if (state.databaseAccess) services.renderDatabaseAccess(state.databaseAccess);
}
