/*
 * Connects the account forms of the settings to their handlers. The two loaders are provided as
 * services first, then bindForms is handed to withMarkup, because the fields it looks up belong to
 * the settings markup. A field that isn't there is skipped.
 */
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { provide } from '../../core/services';
import { startAccountPicture } from '../account-picture/start';
import { bindAccountHelp, startAccountHelp } from './help';
import { loadAccount, showAccount } from './load-account';
import { passwordTyped, submitPasswordChange } from './password';
import { loadAccountTerminals, signOutOtherTerminals } from './terminals';
import { submitUsernameChange, usernameTyped } from './username';

/** The signed-in account: who it is, its name and password, and where it is in use. */
export function start(): void {
  provide({ loadAccount, loadAccountTerminals });
  startAccountHelp();
  withMarkup('settings', bindForms);
}

function bindForms(): void {
  bindAccountHelp();
  $('#profileUsername')?.addEventListener('input', usernameTyped);
  // usernameTyped passes over input events while a Chinese name is being composed, so the end of
  // composing has to start the check itself.
  $('#profileUsername')?.addEventListener('compositionend', usernameTyped);
  $('#profileUsernameForm')?.addEventListener('submit', (event) => void submitUsernameChange(event));
  $('#profilePasswordForm')?.addEventListener('input', passwordTyped);
  $('#profilePasswordForm')?.addEventListener('submit', (event) => void submitPasswordChange(event));
  $('#logoutOtherTerminals')?.addEventListener('click', () => void signOutOtherTerminals());
  startAccountPicture();
  showAccount();
}
