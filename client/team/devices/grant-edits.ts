import type { DeviceGrantPermissions, DeviceGrantRecord, ShopRole } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { isLiveGrant } from '../../core/rights/grant-status';
import { randomUuid } from '../../core/values/random-uuid';
import type { GrantDeleteIntent, GrantEditToken, GrantStateIntent } from '../services';
import { collect } from './grant-matrix';
import { changedRole } from './shop-role';

/**
 * What the user has begun on the card of each grant: it outlives the card, which is drawn anew with every reading of the
 * grants. Switching a device off or removing it is kept as an intent until the server's answer is known, so that pressing
 * again repeats the same operation and never starts a second one.
 */

export interface CardState {
  opened: boolean;
  dirty: boolean;
  selected?: DeviceGrantPermissions;
  role?: ShopRole;
  pending: GrantEditToken | null;
  stateIntent: GrantStateIntent | null;
  deleteIntent: GrantDeleteIntent | null;
}

const changed = '账号或门店已变化，请刷新后核对。';

let scope: string | null = null;
let generation = 0;
const states = new Map<string, CardState>();

const keyOf = (resourceId: Id, id: Id): string => `${resourceId}|${id}`;
const keyOfCard = ({ dataset }: HTMLElement): string =>
  keyOf(dataset.databaseResourceId ?? '', dataset.deviceGrantEdit ?? '');

export const cardGeneration = (): string => String(generation);
export const cardState = (grant: DeviceGrantRecord): CardState | undefined =>
  states.get(keyOf(grant.resource_id, grant.id));

/** Another account or sign-in forgets everything; a grant that can't be edited any more is forgotten by itself. */
export function setGrantScope(wanted: string, grants: readonly DeviceGrantRecord[]): void {
  if (wanted !== scope) {
    scope = wanted;
    generation += 1;
    states.clear();
  }
  for (const grant of grants) {
    if (grant.can_edit !== true || !isLiveGrant(grant)) states.delete(keyOf(grant.resource_id, grant.id));
  }
}

export function isCurrentGrantEditor(card: HTMLElement): boolean {
  return card.isConnected && card.dataset.deviceGrantGeneration === cardGeneration();
}

/** Notes how the card stands, and with `isChanged` what is ticked on it. */
export function recordCard(card: HTMLElement, isChanged = false): CardState | null {
  if (!isCurrentGrantEditor(card)) return null;
  const key = keyOfCard(card);
  const state = states.get(key) ?? {
    opened: false,
    dirty: false,
    pending: null,
    stateIntent: null,
    deleteIntent: null,
  };
  states.set(key, state);
  state.opened = card instanceof HTMLDetailsElement && card.open;
  if (isChanged) {
    state.dirty = true;
    state.selected = collect(card);
    state.role = changedRole(card);
  }
  return state;
}

export function beginGrantEdit(card: HTMLElement): GrantEditToken {
  // Ticks that the user left alone aren't kept as a choice: they would hide what somebody else changes meanwhile.
  const state = recordCard(card);
  if (!state) throw new Error('这张授权卡已更新，请核对后重新操作。');
  if (state.pending) throw new Error('这项权限正在保存，请稍候。');
  state.pending = { key: keyOfCard(card), generation };
  return state.pending;
}

export function finishGrantEdit(token: GrantEditToken | null | undefined, forget = false): void {
  const state = token && states.get(token.key);
  if (!state || token.generation !== generation || state.pending !== token) return;
  state.pending = null;
  if (forget) states.delete(token.key);
  for (const card of document.querySelectorAll<HTMLElement>('[data-device-grant-edit]')) {
    if (isCurrentGrantEditor(card) && keyOfCard(card) === token.key) showIntents(card, forget ? undefined : state);
  }
}

/** With an operation under way whose outcome is unknown, the card offers nothing but to repeat it. */
function showIntents(card: HTMLElement, state: CardState | undefined): void {
  const { stateIntent = null, deleteIntent = null } = state ?? {};
  for (const control of card.querySelectorAll<HTMLInputElement | HTMLSelectElement | HTMLButtonElement>(
    'input, select, button',
  )) {
    const isState = control.matches('[data-database-grant-state]');
    const isDelete = control.matches('[data-database-grant-delete]');
    control.disabled = (stateIntent !== null && !isState) || (deleteIntent !== null && !isDelete);
    if (isState && stateIntent) control.textContent = stateActionText(stateIntent.enabled, stateIntent);
    if (isDelete) control.textContent = deleteActionText(deleteIntent);
  }
}

export function stateActionText(enabling: boolean, intent: GrantStateIntent | null): string {
  if (intent) return `重试${intent.enabled ? '启用' : '停用'}`;
  return enabling ? '启用此设备' : '停用此设备';
}

export const deleteActionText = (intent: GrantDeleteIntent | null): string => (intent ? '重试原删除' : '删除此设备');

function currentState(card: HTMLElement): CardState {
  const state = recordCard(card);
  if (!state) throw new Error(changed);
  return state;
}

const isVersion = (version: number): boolean => Number.isInteger(version) && version >= 1;

export function prepareGrantState(card: HTMLElement, enabled: boolean, version: number): GrantStateIntent {
  const state = currentState(card);
  if (state.deleteIntent) throw new Error('删除结果尚未确认，请先重试原删除。');
  if (state.stateIntent) return state.stateIntent;
  if (!isVersion(version)) throw new Error('当前授权版本不完整，请刷新后重试。');
  state.stateIntent = Object.freeze({ enabled, expected_grant_version: version, operation_id: randomUuid() });
  return state.stateIntent;
}

export function prepareGrantDelete(card: HTMLElement, resourceId: Id, version: number): GrantDeleteIntent {
  const state = currentState(card);
  if (state.stateIntent) throw new Error('启停结果尚未确认，请先重试原操作。');
  if (state.deleteIntent) return state.deleteIntent;
  if (!isVersion(version) || String(resourceId) !== card.dataset.databaseResourceId)
    throw new Error('当前授权版本或门店不完整，请刷新后重试。');
  state.deleteIntent = Object.freeze({
    resource_id: String(resourceId),
    expected_grant_version: version,
    operation_id: randomUuid(),
  });
  return state.deleteIntent;
}

const stateOfCard = (card: HTMLElement): CardState | undefined => states.get(keyOfCard(card));

export const getGrantStateIntent = (card: HTMLElement): GrantStateIntent | null =>
  stateOfCard(card)?.stateIntent ?? null;
export const getGrantDeleteIntent = (card: HTMLElement): GrantDeleteIntent | null =>
  stateOfCard(card)?.deleteIntent ?? null;

export function clearGrantStateIntent(card: HTMLElement): void {
  const state = stateOfCard(card);
  if (state) state.stateIntent = null;
}

export function clearGrantDeleteIntent(card: HTMLElement): void {
  const state = stateOfCard(card);
  if (state) state.deleteIntent = null;
}
