import { corePaths } from '../../../contract/core';
import type { Account } from '../../../contract/team';
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { showSignedInUser } from '../../core/sign-in/shown-user';
import { state } from '../../core/state';
import { renderUsernameChangeState } from './username';

let lastAccount: Account | null = null;
let questions = 0;
let answered = 0;

/** Reads who is signed in and draws what the page says of him and of the computer with the shop's database. */
export async function loadAccount(): Promise<void> {
  questions += 1;
  const question = questions;
  const account = await services.api<Account>(corePaths.account);
  // A later question, such as that after a change, has been answered already.
  if (question < answered) return;
  answered = question;
  await services.assertCanonicalIdentity(account);
  state.account = account;
  services.synchronizeDatabaseBackupScope();
  void services.refreshCurrentLoginDeviceInfo(account);
  lastAccount = account;
  showAccount();
  // Draws the surface as well
  services.renderOwnDatabaseStatus({ ...state.dashboard, current_user: account });
  // The last step: what was drawn anew may not be for this user.
  services.scopedCapabilityRuntime.apply();
}

/** Also once the settings come, which may be later. */
export function showAccount(): void {
  const account = lastAccount;
  if (!account) return;
  showSignedInUser(account);
  renderUsernameChangeState(account);
  showHostOwner(account);
}

/** At the store's computer the shop's products belong to one account, whoever has signed in there. */
function showHostOwner({ username, user_number, host_owner }: Account): void {
  const isOther = host_owner?.is_other_account === true;
  $('#storeHostOwner')?.classList.toggle('hidden', !isOther);
  if (!isOther) return;
  setOptionalTextContent('storeHostSignedIn', username || user_number || '未知');
  setOptionalTextContent('storeHostOwnerName', host_owner.username || host_owner.user_number || '未知');
}
