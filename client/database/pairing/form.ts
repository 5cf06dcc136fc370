/*
 * Connects the pairing form and the claim form to the server, the first to issue a code and the
 * second to redeem one. Submitting the pairing form passes a chain of checks, then hands its
 * fields and the collected rights to generateDatabasePairing. The form's dataset carries the state
 * that the handlers share: the chosen database, whether codes are locked or allowed, and the
 * account named last. Claiming a code stores the database it opened and reconnects.
 * startPairingForms has to run once the forms are in the page, because elements that are absent
 * then get no listener.
 */
import { databasePaths } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { isLiveGrant } from '../../core/rights/grant-status';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { reconnectDatabase } from '../checks/reload';
import { saveResourceId } from '../chosen/resource';
import { generateDatabasePairing, hidePairingResult, pairingForm, pairingRefused, rightsNotShown } from './pairing';
import { changeAccess } from './request';

/**
 * A field that is missing from the form reads as an empty string, the same as one left blank.
 */
export const textOf = (form: HTMLFormElement, name: string): string =>
  String(new FormData(form).get(name) ?? '').trim();

async function submitPairing(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const form = pairingForm();
  if (!form) return;
  // This comes before the fields are looked at, so a locked form leads to the set-up page even
  // when it is empty.
  if (form.dataset.codeLocked === 'true') {
    location.assign('/database-setup');
    return;
  }
  const account = form.querySelector<HTMLInputElement>('[name="expected_user_number"]');
  const expected_user_number = account?.value.trim() ?? '';
  if (!expected_user_number) {
    account?.focus();
    services.notice('请填写对方的用户编号或用户名', true);
    return;
  }
  if (form.dataset.authorizationAllowed !== 'true') {
    services.notice(pairingRefused, true);
    return;
  }
  // Without the matrix script, or while it yields no rights or no role, nothing is sent.
  const matrix = window.VarnoDevicePermissionMatrix;
  const rights = matrix?.collect(form);
  const staff_role = matrix?.chosenRole(form);
  if (!rights || !staff_role) {
    services.notice(rightsNotShown, true);
    return;
  }
  const button = form.querySelector<HTMLButtonElement>('[type="submit"]');
  const resourceId = form.dataset.authorizationResource ?? '';
  // When resourceId is not empty, generateDatabasePairing neither asks for a new sign-in nor
  // offers to replace a host; it just shows the failure.
  await generateDatabasePairing({ expected_user_number, expires_minutes: 10, ...rights, staff_role }, button, {
    resourceId,
  });
}

/** What was chosen for one account isn't given to the next; who works in the shop already does so at a further device. */
function accountNamed({ target }: Event): void {
  const form = pairingForm();
  const role = form?.querySelector<HTMLSelectElement>('[name="staff_role"]');
  if (!form || !role || !(target instanceof HTMLInputElement)) return;
  const named = target.value.trim().toLowerCase();
  const known = state.databaseAccess?.grants.find(
    (grant) =>
      isLiveGrant(grant) &&
      String(grant.resource_id) === form.dataset.authorizationResource &&
      [grant.user_number, grant.username.toLowerCase()].includes(named),
  );
  // A live grant on the chosen database brings its own role, or 'external' if it has none. Without
  // such a grant the first name typed leaves the role alone: enter 100001 and the select stays as
  // it was, then change to 100002 and it falls back to 'external'.
  if (known || form.dataset.account) role.value = known?.staff_role ?? 'external';
  form.dataset.account = named;
}

/** Another of the owner's databases: its devices are shown at once, and then read anew. */
async function authorizationResourceChosen({ target }: Event): Promise<void> {
  const form = pairingForm();
  if (!form || !(target instanceof HTMLSelectElement)) return;
  form.dataset.authorizationResource = target.value;
  // A code on display was issued for the database chosen before.
  hidePairingResult();
  const access = state.databaseAccess;
  // Unless grants are kept per database, the list does not depend on this choice and needs no
  // redraw.
  if (access?.grants_per_resource !== true) return;
  services.renderDatabaseAccess(access);
  try {
    await services.loadDatabaseAccess({ trigger: 'resource-selected' });
  } catch (error) {
    showFailure(error);
  }
}

async function claimCode(event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const form = event.currentTarget;
  if (!(form instanceof HTMLFormElement)) return;
  const button = form.querySelector<HTMLButtonElement>('[type="submit"]');
  if (button?.disabled) return;
  const pairing_code = textOf(form, 'pairing_code');
  setWorking(button, true);
  try {
    const reply = await changeAccess<{ message?: string; resource?: { id?: Id } } | null>(
      'POST',
      databasePaths.claimPairingCode,
      { pairing_code },
    );
    form.reset();
    services.notice(reply?.message || '已连接商品数据库');
    // The id is saved before the reconnect, so that the reconnect can already work with the newly
    // opened database.
    if (reply?.resource?.id) saveResourceId(reply.resource.id);
    await reconnectDatabase('authorization-claimed');
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}

export function startPairingForms(): void {
  pairingForm()?.addEventListener('submit', (event) => void submitPairing(event));
  pairingForm()?.querySelector('[name="expected_user_number"]')?.addEventListener('change', accountNamed);
  $('#databaseAuthorizationResource')?.addEventListener('change', (event) => void authorizationResourceChosen(event));
  $('#databaseAccessClaimForm')?.addEventListener('submit', (event) => void claimCode(event));
}
