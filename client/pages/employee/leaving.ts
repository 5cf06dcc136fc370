import { staffPaths } from '../../../contract/staff-page';
import { leaveFrontmost, leaveWithinPage } from '../../core/back-key/step-back';
import { $ } from '../../core/dom';
import { clearMessages, reportStaffError, tellStaff } from './message';
import { forgetPerson, staff, staffRequest } from './session';
import { resetStaffView } from './session-view';
import { emptyCode, emptyPasswords, setAccountMode } from './sign-in-card';

export type StaffEnding = 'lock' | 'switch' | 'logout';

/** Nothing of the person stays on the page, and nothing that is still on its way reaches it. */
export function leaveStaffSession(): void {
  window.VarnoLabelPrinting?.leave();
  forgetPerson();
  window.NativeIdentity?.invalidate().catch(() => {});
  window.VarnoEmployeeScanner?.stop();
  emptyPasswords();
  emptyCode();
  clearMessages();
  $('#staffIdentity')?.replaceChildren();
  $('#staffSession')?.setAttribute('hidden', '');
  resetStaffView();
}

/** The password brings the same person back. */
export function askForPasswordAgain(reason: unknown): void {
  leaveStaffSession();
  setAccountMode('restore');
  $('#staffCard')?.removeAttribute('hidden');
  reportStaffError(reason);
}

/** The next one comes through the login page, whatever becomes of the request. */
export async function endStaffSession(ending: StaffEnding): Promise<void> {
  const wasSignedIn = staff.token !== null;
  leaveStaffSession();
  // A bad line takes its time.
  tellStaff('正在返回登录页…');
  if (wasSignedIn) await staffRequest(staffPaths.session + ending).catch((error: unknown) => reportStaffError(error));
  await returnToLogin();
}

/** The device's program leads there; until it does, nothing else can be pressed. */
export async function returnToLogin(): Promise<void> {
  if (staff.busy) return;
  const button = $<HTMLButtonElement>('#staffReturn');
  staff.busy = true;
  if (button) button.disabled = true;
  try {
    await window.NativeIdentity?.call('identity.return');
  } catch (error) {
    staff.busy = false;
    if (button) button.disabled = false;
    reportStaffError(error);
  }
}

/** True when the page has done what the phone's back key asked for. */
export function consumeBackKey(): boolean {
  if (leaveFrontmost()) return true;
  if (!staff.centralAccount || staff.token !== null) return leaveWithinPage(document.body);
  void returnToLogin();
  return true;
}
