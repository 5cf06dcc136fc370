import {
  corePaths,
  type DesktopAuthorizeReply,
  type DesktopAuthorizeRequest,
  desktopCallbackPath,
} from '../../../contract/core';
import { fragmentWithKey } from '../../core/offline/accepted-key';
import { addressParameter, leave, page } from './page';
import { request } from './requests';

/** The ports that the desktop shell's own service may take. */
const isShellPort = (port: number): boolean => port >= 3001 && port <= 3011;
/** Whatever begins with 127 is this computer. */
const loopback = /^127(\.\d{1,3}){3}$/;

/** The desktop shell has sent its user here to sign in. */
export function isDesktopSignIn(): boolean {
  return addressParameter('state') !== null;
}

/** The shell wants the user to read a notice before it takes over a session that is already there. */
export function hardwareNoticeRequired(): boolean {
  return isDesktopSignIn() && addressParameter('hardware_notice') === '1';
}

/** Hands the sign-in to the shell, at the address of this computer where it listens and nowhere else. */
export async function completeDesktopAuthorization(): Promise<void> {
  const body: DesktopAuthorizeRequest = {
    state: addressParameter('state') ?? '',
    challenge: addressParameter('challenge') ?? '',
    port: Number(addressParameter('port')),
    ...(hardwareNoticeRequired() ? { hardware_notice_version: 1 } : {}),
  };
  const reply = await request<DesktopAuthorizeReply>(corePaths.desktopAuthorize, { method: 'POST', json: body });
  if (!isShellCallback(reply.redirect_url)) throw new Error('客户端登录返回地址无效');
  window.LumatraManualLogout?.release();
  leave('replace', reply.redirect_url + (await fragmentWithKey()));
}

function isShellCallback(address: string | undefined): address is string {
  try {
    const { protocol, hostname, port, pathname } = new URL(address ?? '');
    return (
      protocol === 'http:' && loopback.test(hostname) && isShellPort(Number(port)) && pathname === desktopCallbackPath
    );
  } catch {
    return false;
  }
}

/** The set-up page that the desktop shell serves on this computer; empty outside the shell. */
function databaseSetupReturnUrl(userAgent = navigator.userAgent): string {
  if (!userAgent.includes('VarnoWindows/')) return '';
  const port = Number(/VarnoLocalPort\/(\d+)/.exec(userAgent)?.[1] ?? 0);
  return isShellPort(port) ? `http://127.0.0.1:${port}/database-setup` : '';
}

export function initializeDatabaseSetupReturn(): void {
  const address = databaseSetupReturnUrl();
  if (!address || addressParameter('next') !== 'database-setup') return;
  page.databaseSetupReturn.classList.remove('hidden');
  page.databaseSetupReturn.addEventListener('click', () => leave('open', address));
}
