import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';

/** What the page shows of the shop's people, and for which sign-in, store and rights. */

let generation = 0;
/** Whose people are on screen; empty when there are none. */
let shownPeople = '';

export const checkGeneration = (): number => generation;

/** Whoever still works for an earlier check drops its result. */
export function beginCheck(): void {
  generation += 1;
}

export const peopleList = (): HTMLElement | null => $('#storeStaffList');

export const presentResourceId = (): string =>
  String(services.selectedDatabaseResource(state.databaseAccess)?.id ?? '');

/**
 * Account, sign-in and database of the team panel's scope. What somebody types, and a creation whose answer was lost with
 * the line, outlive a change of the way to the store; rights are looked at by each check.
 */
export function peopleScope(): string {
  const parts: unknown = JSON.parse(services.teamPanelScope());
  return JSON.stringify(Array.isArray(parts) ? parts.slice(0, 3) : []);
}

export function rememberShown(): void {
  shownPeople = peopleScope();
}

/** The people on screen are those of the present store. */
export const areShown = (): boolean => shownPeople === peopleScope() && hasContent();

/** From whoever doesn't look after the people; he needn't hear either that they weren't read. */
export const isTeamHidden = (): boolean => $('#teamWorkspace')?.classList.contains('hidden') === true;

export const hasContent = (): boolean => Boolean(peopleList()?.childElementCount);

export function showPeople(isShown: boolean): void {
  const list = peopleList();
  if (list) list.hidden = !isShown;
}

export function setReading(isReading: boolean): void {
  const list = peopleList();
  if (list) list.ariaBusy = String(isReading);
}

export function releasePeople(): void {
  const list = peopleList();
  if (!list) return;
  window.VarnoTeamPeople?.dispose(list);
  list.replaceChildren();
}

/** People who are asked about are there to read only. What the phone has kept is so anyway, and can be searched. */
export function lockPeople(): void {
  const list = peopleList();
  if (list?.querySelector('.team-people-workspace')) window.VarnoTeamPeople?.setChecking(list, true);
}

export function setStatus(text: string): void {
  const line = $('#storeStaffStatus');
  if (!line) return;
  line.textContent = text;
  line.hidden = text === '';
}

/** In the card's heading, where it moves nothing. */
export function setCheckingMark(text: string): void {
  setOptionalTextContent('storeStaffChecking', text);
}

/** The page belongs to another account, store or right by now: nothing of the old stays on it. */
export function invalidateTeamPanelViews(): void {
  const isAwaited = hasContent() || Boolean(state.staffWorkspaceRead);
  lockPeople();
  releasePeople();
  showPeople(false);
  shownPeople = '';
  state.staffWorkspaceVerifiedStore = null;
  // Nobody gets its answer any more: whoever asks from now on begins anew.
  state.staffWorkspaceRead = null;
  beginCheck();
  setCheckingMark('');
  setReading(false);
  if (isAwaited) setStatus('与门店的连接已变化，请点“刷新”重新核对。');
  window.VarnoTeamBackup?.invalidate();
}
