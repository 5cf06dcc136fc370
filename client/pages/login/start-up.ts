import { type AuthStatus, corePaths } from '../../../contract/core';
import { fragmentWithTicket } from '../../core/offline/accepted-key';
import { refusals } from '../../core/requests/refusals';
import { loginDeviceIdentity } from '../../core/sign-in/login-device-sign-in';
import { hardwareNoticeRequired } from './desktop-authorization';
import { setMode } from './mode-switch';
import { describe, showFailure, showNotice } from './notice';
import { addressParameter, leave, page } from './page';
import { readStatus, request } from './requests';
import { showSetup } from './setup-form';
import { finishLogin, signOut } from './sign-in';
import { employeeEntry } from './staff-entry';

const askAgainMs = 4000;

/** Asks the server once where things stand: someone may be signed in, or nobody may have an account yet. */
export async function initializePage(): Promise<void> {
  const epoch = page.authEpoch;
  try {
    await loginDeviceIdentity();
    if (employeeEntry()) return;
    // A sign-in waits for it: the late end of the old session would take the new one along.
    const status = await readStatus(addressParameter('reauth') === '1' ? signOutFirst() : undefined);
    if (!employeeEntry()) await followStatus(status);
  } catch (error) {
    if (epoch === page.authEpoch) showFailure(error);
  }
}

/** Why somebody stands here who was signed in a moment ago; he may read it much later. */
export function showReasonOfArrival(): void {
  if (addressParameter('signed_out') === 'elsewhere') showNotice(refusals.signedOut, true, 'sheet');
}

async function signOutFirst(): Promise<void> {
  try {
    await signOut();
  } catch (error) {
    const reason = error instanceof Error ? error.message : '';
    showNotice(`退出登录没有完成，账号还在登录中。刷新本页可以再试一次。\n${reason}`, true, 'sheet');
    throw new DOMException('the notice stands', 'AbortError');
  }
  const query = new URLSearchParams(location.search);
  query.delete('reauth');
  const search = query.size ? `?${query}` : '';
  history.replaceState(history.state, '', location.pathname + search + location.hash);
}

async function followStatus(status: Partial<AuthStatus>): Promise<void> {
  document.body.classList.toggle('client-surface', status.client_surface?.enabled === true);

  const mayGoOn = !window.LumatraManualLogout?.shouldStay();
  // The answer may be slower than the user, who has turned to another form or signs in as somebody else.
  const isUntouched = page.mode === 'login' && !page.ownerSubmitting;
  if (status.authenticated && isUntouched) {
    if (hardwareNoticeRequired()) offerHardwareNotice();
    else if (mayGoOn) return finishLogin();
  }
  if (status.official_account_required && mayGoOn)
    return leave('replace', corePaths.desktopStart + fragmentWithTicket());

  if (isUntouched && addressParameter('signed_out') === '1') showNotice('您已退出登录。', false);
  if (page.setupMode) void waitForFirstAccount();
  if (page.setupMode && status.setup_allowed) openSetup();
  else if (page.setupMode) showSetupElsewhere();
  else if (page.localStoreMode && page.mode === 'login') page.authTitle.textContent = '登录本店柏砚';
}

/** Somebody else makes it, at another device. Then this is the wrong form, and a desktop shell has no key to load the page anew. */
async function waitForFirstAccount(): Promise<void> {
  for (;;) {
    await new Promise((resolve) => window.setTimeout(resolve, askAgainMs));
    if (page.isLeaving) return;
    const { has_accounts } = await request<AuthStatus>(corePaths.authStatus).catch(() => ({ has_accounts: false }));
    if (has_accounts && !page.ownerSubmitting && !page.isLeaving)
      return leave('replace', location.pathname + location.search);
  }
}

/** No other form is of use before the first account. */
function openSetup(): void {
  if (page.mode === 'login') showSetup();
  else setMode('login');
}

/** One key in place of the form: the session is there, the user only has to agree. It alone says to what. */
function offerHardwareNotice(): void {
  const button = document.createElement('button');
  button.type = 'button';
  button.className = 'key main tall';
  button.textContent = '用当前账号登录这台电脑上的柏砚';
  button.addEventListener('click', async () => {
    button.disabled = true;
    try {
      await finishLogin();
    } catch (error) {
      showFailure(error);
      button.disabled = false;
    }
  });
  page.authForm.classList.add('hidden');
  page.authForm.before(button);
}

function showSetupElsewhere(): void {
  page.authForm.classList.add('hidden');
  page.authTitle.textContent = '柏砚还没有设置';
  describe('第一个账号只能在运行柏砚服务的电脑上建立。请在那台电脑上打开本页，设置后再回来登录。');
}
