import type { StaffLoginContext, StaffModule, StaffSession } from '../../../contract/staff-page';
import type { Id } from '../../../contract/values';
import { followSteps } from '../../core/back-key/step-back';
import { $ } from '../../core/dom';
import type { NativeIdentityChannel } from '../../core/sign-in/native-identity';
import { openLabels, publishStaffLabels } from './labels';
import {
  askForPasswordAgain,
  consumeBackKey,
  endStaffSession,
  leaveStaffSession,
  returnToLogin,
  type StaffEnding,
} from './leaving';
import { runReported, tellStaff } from './message';
import { openStaffModule } from './modules/panel';
import { migratePendingWork } from './pending-work';
import { shownBarcode } from './products/card';
import { followProducts } from './products/workbench';
import { type CardMode, followLostSession, requireSamePerson, staff } from './session';
import { applyLoginContext, applyStaffSession, readRightsAnew } from './session-view';
import { submitStaffSignIn } from './sign-in';
import { followSignInCard, setAccountMode, showAccount, signInForm } from './sign-in-card';

/** Who works at the device, as its own program knows it. */
interface RestoredIdentity {
  can_restore: boolean;
  account?: string;
  mode?: CardMode;
  can_resume?: boolean;
}

interface ResumedSession {
  device_id: Id;
  store_id: Id;
  login_context: StaffLoginContext;
  session: StaffSession;
}

const insecure = '请使用本机或已验证的 HTTPS 店内入口';

/** The device's program leads to the login page; where it can't, the page goes there by itself. */
function leaveUnused(channel: NativeIdentityChannel, toLogin: () => void): void {
  setTimeout(() => channel.call('identity.return').catch(toLogin));
}

async function restoreStaffIdentity(channel: NativeIdentityChannel, toLogin: () => void): Promise<void> {
  const checkPerson = requireSamePerson();
  if (!window.isSecureContext || !window.crypto?.subtle) throw new Error(insecure);
  const identity = await channel.call<RestoredIdentity>('identity.restore');
  checkPerson();
  if (identity?.can_restore !== true) {
    leaveUnused(channel, toLogin);
    return;
  }
  await migratePendingWork();
  checkPerson();
  staff.centralAccount = true;
  staff.account = identity.account ?? '';
  showAccount(staff.account);
  setAccountMode(identity.mode ?? 'activate');
  try {
    if (identity.can_resume) await resumeSession(channel, checkPerson);
  } finally {
    // Not before: whoever has just typed her password would be asked for it again while a slow line answers.
    $('#staffCard')?.toggleAttribute('hidden', staff.token !== null);
  }
}

async function resumeSession(channel: NativeIdentityChannel, checkPerson: () => void): Promise<void> {
  tellStaff('正在登录…');
  const resumed = await channel.call<ResumedSession>('identity.resume');
  checkPerson();
  Object.assign(staff, { device: resumed.device_id, store: resumed.store_id });
  applyLoginContext(resumed.login_context);
  applyStaffSession(resumed.session, checkPerson);
}

function followKeys(): void {
  signInForm()?.addEventListener('submit', (event) => {
    event.preventDefault();
    void submitStaffSignIn();
  });
  $('#staffReturn')?.addEventListener('click', () => void returnToLogin());
  for (const key of document.querySelectorAll<HTMLElement>('[data-staff-ending]')) {
    key.addEventListener('click', () => void endStaffSession(key.dataset.staffEnding as StaffEnding));
  }
  for (const key of document.querySelectorAll<HTMLElement>('[data-staff-module]')) {
    key.addEventListener('click', () => void openStaffModule(key.dataset.staffModule as StaffModule));
  }
  // The session is read anew, and with it what is open here.
  $('#staffRetry')?.addEventListener('click', () => location.reload());
  $('#staffLabels')?.addEventListener('click', () => void openLabels());
  $('#staffPrintProduct')?.addEventListener('click', () => void openLabels(shownBarcode()));
}

/** `toLogin` replaces the page where no device program can lead away from it. */
export function startStaffPage(toLogin = () => location.replace('/login')): void {
  const channel = window.NativeIdentity;
  if (!channel) {
    toLogin();
    return;
  }
  if (new URLSearchParams(location.hash.slice(1)).has('return-to-login')) {
    leaveUnused(channel, toLogin);
    return;
  }
  publishStaffLabels();
  followSteps();
  window.VarnoNativeBack = { consume: consumeBackKey };
  followSignInCard();
  followProducts();
  followKeys();
  followLostSession(askForPasswordAgain);
  // A phone comes back to the page; on a computer it is seen all day, and people come back to its window.
  document.addEventListener('visibilitychange', () => !document.hidden && void readRightsAnew());
  window.addEventListener('focus', () => void readRightsAnew());
  window.addEventListener('pagehide', leaveStaffSession);
  // Kept by the browser, the page would come back without its person.
  window.addEventListener('pageshow', ({ persisted }) => {
    if (persisted) location.reload();
  });
  void runReported(() => restoreStaffIdentity(channel, toLogin));
}
