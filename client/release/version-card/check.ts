/*
 * Runs the check for a newer version and hands the result to the card. On Android the answer comes
 * from the release probe in the page; elsewhere it comes from the server, and on a store computer
 * the desktop service may refine it. The check button serves as the lock: while it is disabled,
 * further calls return at once. A call made before the button exists is remembered and made good
 * when the card is bound.
 */
import { type ClientReleases, type DesktopUpdateStatus, releasePaths } from '../../../contract/release';
import { $ } from '../../core/dom';
import { androidVersion } from '../../core/host/bridges';
import { isAndroidApp, isWindowsProductClient } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readAgainOnceConnected } from '../../ui/look/unread';
import type { RenderedVersion } from '../services';
import { renderClientVersionInfo, showOwnVersion, showState, showStatus } from './card';

interface Check {
  manual?: boolean;
}

let isAwaited = false;

/** The start asks before the settings are in the page: they then have the answer before anybody opens them. */
export async function checkIfAwaited(): Promise<void> {
  if (isAwaited) await loadClientVersionInfo();
}

/** The disabled button says that a check is running. */
export async function loadClientVersionInfo({ manual = false }: Check = {}): Promise<RenderedVersion | undefined> {
  const button = $<HTMLButtonElement>('#checkClientVersion');
  // Set anew by each call: a missing button leaves the check owed, a present one settles it.
  isAwaited = !button;
  if (!button || button.disabled) return undefined;
  // Writing into the inner span keeps the button's other content, such as an icon; without a span
  // the button's own text is used.
  const label = button.querySelector('span') ?? button;
  const resting = label.textContent;
  button.disabled = true;
  label.textContent = '正在检测…';
  showStatus(isAndroidApp() ? '' : '正在检测最新版本…');
  try {
    return renderClientVersionInfo(await readReleases(manual));
  } catch (error) {
    // A failed check still shows the installed version, if no earlier check has filled it in.
    showOwnVersion();
    showState('error', '检测失败');
    showStatus(`没有检测到最新版本：${error instanceof Error ? error.message : error}`, true);
    // Hands over this same function, so the repeated check takes the button and its lock like any
    // other.
    readAgainOnceConnected($('#clientVersionState'), error, loadClientVersionInfo);
    return undefined;
  } finally {
    button.disabled = false;
    label.textContent = resting;
  }
}

async function readReleases(manual: boolean): Promise<ClientReleases> {
  if (androidVersion()) {
    // Without a probe or a result the answer is empty, and the card is drawn from what the app
    // knows.
    const android = await window.VarnoAndroidReleaseProbe?.read({ manual });
    return android ? { android } : {};
  }
  // Asked first: in the Windows client a failure here ends the check before the server is called.
  const desktop = await readDesktopStatus(manual);
  const releases = await services.api<ClientReleases>(`${releasePaths.clientReleases}?now=${Date.now()}`, {
    cache: 'no-store',
  });
  return withDesktopStatus(releases, desktop);
}

/** On the store's computer its own service knows what is installed. In a browser there it's no loss when it doesn't answer. */
async function readDesktopStatus(manual: boolean): Promise<DesktopUpdateStatus | null> {
  const isShell = isWindowsProductClient();
  // A browser on the store computer asks only when the user pressed the button; the Windows client
  // asks each time.
  if (!(manual || isShell) || !state.account?.is_store_computer) return null;
  try {
    return await services.api<DesktopUpdateStatus>(releasePaths.desktopUpdate, { connectionDetection: true });
  } catch (error) {
    if (isShell) throw error;
    return null;
  }
}

function withDesktopStatus(releases: ClientReleases, desktop: DesktopUpdateStatus | null): ClientReleases {
  const { windows } = releases;
  if (!desktop?.latest || !windows) return releases;
  const known = {
    version: desktop.latest.version,
    released_at: desktop.latest.released_at,
    installed_version: desktop.installed_version,
    installed_released_at: desktop.installed_released_at,
  };
  // Empty values are dropped so they can't wipe out what the server sent: a desktop answer without
  // a release date keeps the server's date.
  const given = Object.fromEntries(Object.entries(known).filter(([, value]) => value));
  return { ...releases, windows: { ...windows, ...given } };
}
