import { corePaths } from '../../../contract/core';
import { connectionErrorText } from '../connection-errors';
import { $ } from '../dom';
import { withMarkup } from '../later-markup';
import { provide, services } from '../services';
import { state } from '../state';
import { leaveBySigningOut } from './leaving';

/** Winds down what belongs to the user on this page, ends the session and leaves for the login page. */
export function logoutCurrentUser(): Promise<void> {
  return leaveBySigningOut(signOut);
}

async function signOut(): Promise<void> {
  // A work session that can't be ended now is ended by the next one; it must not keep anybody signed in.
  await window.VarnoCashierAttendance?.end('logout').catch(() => {});
  services.invalidateTeamPanelViews();
  services.databaseBackupChoice()?.handleHealthy();
  services.stopBarcodeScanner();
  services.scopedCapabilityRuntime.clear({ tutorial: false });
  state.databaseAccessSession = null;
  // They name the shop, its computer and its network: nothing for the next person at this device.
  services.databaseConnectionTrace.clear();

  const offline = window.LumatraOffline;
  if (window.LumatraManualLogout?.isWindows()) {
    await window.LumatraManualLogout.logout(services.api, () => offline?.clear());
    return;
  }
  let isRefused = false;
  try {
    // Without a network the server can't be asked; the session there ends by itself.
    if (!offline?.isOffline) {
      await services.api(corePaths.logout, { method: 'POST', connectionDetection: true });
    }
  } catch (error) {
    isRefused = true;
    throw error;
  } finally {
    await offline?.clear().catch(() => {});
    // A session that is still alive would lead straight back: the sign-in page ends it first, or says that it can't.
    services.openSignInPage({ signedOut: true, reauth: isRefused });
  }
}

function confirmationDialog(): HTMLDialogElement | null {
  return $<HTMLDialogElement>('#accountLogoutConfirmDialog');
}

function openAccountLogoutConfirmation(): void {
  confirmationDialog()?.showModal();
}

function closeAccountLogoutConfirmation(): void {
  const dialog = confirmationDialog();
  if (dialog?.open) dialog.close();
}

async function confirmAccountLogout(): Promise<void> {
  const button = $<HTMLButtonElement>('#confirmAccountLogout');
  if (!button || button.disabled) return;
  button.disabled = true;
  try {
    // Once the session has ended nothing can be saved any more.
    if (await services.mayLeavePage()) await services.logoutCurrentUser();
    else {
      closeAccountLogoutConfirmation();
      button.disabled = false;
    }
  } catch (error) {
    services.notice(connectionErrorText(error) || '退出登录没有完成，请稍后重试', true);
    button.disabled = false;
  }
}

export function startSignOut(): void {
  provide({ logoutCurrentUser });
  withMarkup('settings', bindConfirmation);
}

function bindConfirmation(): void {
  for (const button of document.querySelectorAll('#accountLogoutButton, [data-sign-out]')) {
    button.addEventListener('click', openAccountLogoutConfirmation);
  }
  $('#closeAccountLogoutConfirm')?.addEventListener('click', closeAccountLogoutConfirmation);
  $('#cancelAccountLogout')?.addEventListener('click', closeAccountLogoutConfirmation);
  $('#confirmAccountLogout')?.addEventListener('click', () => void confirmAccountLogout());
  confirmationDialog()?.addEventListener('cancel', (event) => {
    event.preventDefault();
    closeAccountLogoutConfirmation();
  });
}
