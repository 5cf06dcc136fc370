import { withMarkup } from '../core/later-markup';
import { applyDeviceVisibility } from '../core/rights/capability-visibility';
import { choices, project, requestPermission, summary } from '../core/rights/device-permissions';
import { provide, services } from '../core/services';
import { state } from '../core/state';
import { publishPaymentTerminalLinks } from './card-reader/publish';
import { grantCard } from './devices/grant-card';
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
} from './devices/grant-edits';
import { collect, editor, grid, init, linkRights, markup } from './devices/grant-matrix';
import { followLastUsed } from './devices/last-used';
import { changedRole, chosenRole, roleField } from './devices/shop-role';
import { publishTeamPeople } from './people/publish';
import { publishEmployeeCard } from './people-card/publish';
import { publishPersonProfiles } from './profile/publish';
import { bindWorkspace } from './workspace/listeners';
import { loadStaffWorkspace } from './workspace/load';
import { teamPeopleApi } from './workspace/request';
import { invalidateTeamPanelViews } from './workspace/view';

function cardOf(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>('[data-device-grant-edit]') : null;
}

function choiceChanged({ target }: Event): void {
  const isRight = target instanceof HTMLInputElement && target.dataset.deviceChoice !== undefined;
  const isRole = target instanceof HTMLSelectElement && target.dataset.shopRole !== undefined;
  if (!isRight && !isRole) return;
  if (isRight) linkRights(target);
  const card = cardOf(target);
  if (card) recordCard(card, true);
}

/**
 * Who works in the shop, at which device; and which devices of other accounts use its database.
 *
 * - `workspace/` The page of the shop's people: is there a team, and who may look after it?
 * - `people/` Who works here?
 * - `people-card/` One of them at a glance
 * - `people-creation/` Somebody new, or a new till
 * - `profile/` One person: what she may do, her device, her one-time code, shutting her out
 * - `fields/` What can be typed about people
 * - `devices/` What may the devices of other accounts do in this shop?
 * - `roster-copy/` The list of people on this device, for when the store can't be reached
 * - `card-reader/` Which card terminal belongs to which till?
 * - `account/` The user himself: name, password, and where he is signed in
 * - `account-picture/` The picture by which others know him
 */
export function start(): void {
  window.VarnoDevicePermissionMatrix = Object.freeze({
    choices,
    markup,
    collect,
    editor,
    summary,
    grid,
    init,
    roleField,
    chosenRole,
    changedRole,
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
  publishEmployeeCard();
  publishPersonProfiles();
  publishPaymentTerminalLinks();
  publishTeamPeople();
  provide({ loadStaffWorkspace, teamPeopleApi, invalidateTeamPanelViews });
  withMarkup('settings', () => {
    bindWorkspace();
    followLastUsed();
  });
  init();
  if (state.databaseAccess) services.renderDatabaseAccess(state.databaseAccess);
}
