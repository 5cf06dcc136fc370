import { csrfCookie } from '../../../contract/core';
import { type DatabaseAccessData, type DeviceGrantRecord, databasePaths } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { isLiveGrant } from '../../core/rights/grant-status';
import { services } from '../../core/services';
import { cookieValue } from '../../core/sessions/cookie-value';
import { state } from '../../core/state';
import type { DevicePermissionMatrix } from '../../team/services';
import { databasePairingScope, pairingForm } from '../pairing/pairing';

const outdated = '此授权已有变化，请刷新后核对。';

export const grantPath = (id: Id): string => `${databasePaths.grants}/${encodeURIComponent(id)}`;

/** Whose grants, under which sign-in and beside which database: what a change of a grant depends on. */
export function grantScope(): string {
  const resourceId = String(services.selectedDatabaseResource()?.id ?? '');
  return JSON.stringify([databasePairingScope(), cookieValue(csrfCookie), resourceId]);
}

/** Nothing below the root can be pressed until the answer is called. */
export function lockControls(root: ParentNode): () => void {
  const controls = [
    ...root.querySelectorAll<HTMLInputElement | HTMLSelectElement | HTMLButtonElement>('input, select, button'),
  ];
  const open = controls.filter(({ disabled }) => !disabled);
  for (const control of open) control.disabled = true;
  return () => {
    for (const control of open) control.disabled = false;
  };
}

type May = (grant: DeviceGrantRecord, access: DatabaseAccessData) => boolean;

/** A change that the owner makes on the card of one device. */
export class GrantOperation {
  /** False once another account, sign-in or database stands on the page: what comes then is dropped. */
  readonly isCurrent = holdCurrent(grantScope);
  readonly matrix: DevicePermissionMatrix;
  readonly id: Id;
  readonly #may: May;
  #card: HTMLElement;

  constructor(matrix: DevicePermissionMatrix, card: HTMLElement, id: Id, may: May) {
    this.matrix = matrix;
    this.#card = card;
    this.id = id;
    this.#may = may;
  }

  /** The card as it stands now: the list may have been drawn anew since the button was pressed. */
  get card(): HTMLElement {
    if (this.#card.isConnected) return this.#card;
    const { deviceGrantEdit, databaseResourceId, deviceGrantGeneration } = this.#card.dataset;
    const cards = document.querySelectorAll<HTMLElement>('[data-device-grant-edit]');
    const same = [...cards].find(
      ({ dataset }) =>
        dataset.deviceGrantEdit === deviceGrantEdit &&
        dataset.databaseResourceId === databaseResourceId &&
        dataset.deviceGrantGeneration === deviceGrantGeneration,
    );
    this.#card = same ?? this.#card;
    return this.#card;
  }

  /** The grant as the server last told it. Fails when it can't be changed any more. */
  grant(): DeviceGrantRecord {
    const access = state.databaseAccess;
    const grant = access?.grants.find(({ id }) => String(id) === this.id);
    const { card } = this;
    const resourceId = String(grant?.resource_id ?? '');
    const isHere =
      resourceId === card.dataset.databaseResourceId && resourceId === pairingForm()?.dataset.authorizationResource;
    const isChangeable = this.isCurrent() && this.matrix.isCurrentGrantEditor(card) && isHere;
    if (!access || !grant || !isChangeable || !isLiveGrant(grant) || !this.#may(grant, access)) {
      throw new Error(outdated);
    }
    return grant;
  }
}
