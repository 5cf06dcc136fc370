/*
 * Publishes the phone's list as window.VarnoMPActivity, and on a phone also installs its upkeep in
 * this window; the account switch is added where the phone shell is present.
 */
import { whenParsed } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { isPhone } from '../console-state/place';
import { startAccountSwitch } from './account-switch';
import { keepAmountsFitting } from './amount-fit';
import { activityDays } from './days';
import { renderActivity } from './list';

/** The drawing below it says enough. */
function removeBrokenPicture({ target }: Event): void {
  if (target instanceof HTMLImageElement && target.matches('[data-mp-activity-avatar]')) target.remove();
}

function install({ document: page }: Window): void {
  // An image's error event doesn't bubble, so it is caught in the capture phase. One listener on
  // the document also serves rows drawn later.
  page.addEventListener('error', removeBrokenPicture, true);
  whenParsed(keepAmountsFitting);
}

/** The movements as a phone shows them. */
export function startPhoneList(): void {
  window.VarnoMPActivity = { model: activityDays, render: renderActivity, install };
  if (isPhone()) install(window);
  if (hasPhoneShell()) startAccountSwitch();
}
