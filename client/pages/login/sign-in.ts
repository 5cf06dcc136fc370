import { corePaths, type SignInReply, type SignInRequest, type User } from '../../../contract/core';
import { acceptSigningKey } from '../../core/offline/accepted-key';
import { rememberLoginIdentifier } from '../../core/sign-in/last-identifier';
import { loginDeviceIdentity } from '../../core/sign-in/login-device-sign-in';
import { completeDesktopAuthorization, isDesktopSignIn } from './desktop-authorization';
import { leave, page } from './page';
import { currentUserAfterLogin, isNetworkRequestError, request } from './requests';
import { employeeEntry } from './staff-entry';

const identityFields = ['id', 'username', 'user_number', 'role'] as const;

function homeAfterLogin(): string {
  return page.nextAfterLogin + location.hash;
}

/** Leaves for the main page, or back to the desktop shell that sent the user here. */
export async function finishLogin(): Promise<void> {
  if (employeeEntry()) return;
  if (isDesktopSignIn()) return completeDesktopAuthorization();
  window.LumatraManualLogout?.release();
  // In place of this page, which would only lead forward again whoever comes back to it.
  leave('replace', homeAfterLogin());
}

/** Signs in, or makes the first account of a new server and signs it in. */
export async function signIn(identifier: string, password: string): Promise<void> {
  const device = await loginDeviceIdentity();
  const body: SignInRequest = { username: identifier, password, ...device };
  const reply = await request<SignInReply>(page.setupMode ? corePaths.setup : corePaths.login, {
    method: 'POST',
    json: body,
  });
  // A device without room for it works online.
  if (reply.lease_signing_key) await acceptSigningKey(reply.lease_signing_key).catch(() => {});
  if (reply.next === '/database-setup') page.nextAfterLogin = '/database-setup';

  let user: Partial<User>;
  try {
    user = await currentUserAfterLogin();
  } catch (error) {
    // The server has accepted the sign-in; the main page reads the user again when the network is back.
    if (isNetworkRequestError(error) && reply.user?.id) return finishLogin();
    throw error;
  }
  await confirmIdentity(reply.user, user);
  rememberLoginIdentifier(identifier);
  await finishLogin();
}

/** Another tab may have signed someone else in between the two answers. */
async function confirmIdentity(signedIn: Partial<User> | undefined, user: Partial<User>): Promise<void> {
  const isSame = identityFields.every((field) => String(signedIn?.[field] ?? '') === String(user[field] ?? ''));
  if (user.id && isSame) return;
  await signOut().catch(() => undefined);
  throw new Error('登录身份不一致，已为您退出，请重新登录。');
}

export async function signOut(): Promise<void> {
  await request(corePaths.logout, { method: 'POST' });
}
