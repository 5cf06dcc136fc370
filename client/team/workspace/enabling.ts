/*
 * Puts a single button where the people would be when a store has no team, and on its click
 * creates the store, enables its team, reads the workspace anew and opens the form for the first
 * person. The second request needs the store_id that the first returns, so they run one after the
 * other. A check built on peopleScope is repeated between the steps: once account, sign-in or
 * database has changed, the run ends without touching the page.
 */
import type { DatabaseResource } from '../../../contract/database';
import { peoplePaths, type StaffWorkspaceReply } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { addCardBody, showDeviceAddStatus } from './add-card';
import { peopleList, peopleScope, releasePeople, setStatus, showPeople } from './view';

/** The first step of a shop that has no team yet: its owner opens one, and goes on with the first person. */
export function offerEnabling(
  { can_enable }: StaffWorkspaceReply,
  resource: Pick<DatabaseResource, 'id' | 'name' | 'database_name'>,
): void {
  // Must come before the button is placed: without an add card body it goes into the people list,
  // which this empties.
  releasePeople();
  if (can_enable !== true) {
    setStatus('本店还没有启用店内人员。');
    showDeviceAddStatus('请联系本店店主启用人员管理。');
    return;
  }
  const place = addCardBody() ?? peopleList();
  const key = html`<button class="key main tall" type="button" data-enable-team>启用店内人员</button>`;
  setHtml(place, html`<div class="store-device-add-status">${key}</div>`);
  showPeople(true);
  setStatus('还没有店内人员。先启用，再添加第一位：每人一个编号，只看到您开放的功能。');
  const card = $<HTMLDetailsElement>('#storeDeviceAddCard');
  if (card) card.open = true;
  const button = place?.querySelector('button');
  const isSameShop = holdCurrent(peopleScope);
  button?.addEventListener('click', () => {
    if (!button.disabled && isSameShop()) void enable(button, resource, isSameShop);
  });
}

async function enable(
  button: HTMLButtonElement,
  resource: Pick<DatabaseResource, 'id' | 'name' | 'database_name'>,
  isSameShop: () => boolean,
): Promise<void> {
  setWorking(button, true);
  try {
    // The || also passes over empty strings: name '' with database_name 'db1' sends 'db1'.
    const store = await services.teamPeopleApi<{ store_id: Id }>(peoplePaths.createStore, {
      resource_id: String(resource.id),
      display_name: resource.name || resource.database_name || '本店',
    });
    if (!isSameShop()) return;
    await services.teamPeopleApi(peoplePaths.enable, { store_id: store.store_id });
    if (!isSameShop()) return;
    // A check that began before knows of no team.
    state.staffWorkspaceRead = null;
    // Had the slot above kept a running read of the same scope, this would only return that read's
    // promise.
    const checked = await services.loadStaffWorkspace();
    const list = peopleList();
    if (checked && isSameShop() && list) window.VarnoTeamPeople?.openCreator(list);
  } catch (error) {
    if (!isSameShop()) return;
    setStatus(`没有启用成功：${errorMessage(error)}`);
    // Only a failure in the same shop ends the working state here.
    setWorking(button, false);
  }
}
