/*
 * Brings three kinds of client to one shape that the card can draw without knowing where a value
 * came from. The Android bridge is asked first, then the page's identity decides between Windows
 * and web. Values the client reports about itself go before those from the releases. Missing texts
 * become an empty string, "—" or "未知".
 */
import { type ClientReleases, releasePaths } from '../../../contract/release';
import { androidVersion, type VersionInfo } from '../../core/host/bridges';
import type { ClientIdentity } from '../../core/services';
import { isReleaseVersion } from '../android-release/record';
import type { ClientVersionContext } from '../services';

export const webLabel = '柏砚网页版';

export function clientVersionContext(releases: ClientReleases): ClientVersionContext {
  const identity = window.LumatraPlatform?.clientIdentity();
  const app = androidVersion();
  // The bridge outranks the identity: where it reports a version, the client counts as Android
  // whatever platform the identity names.
  if (app) return androidContext(app, identity, releases);
  return identity?.platform === 'WINDOWS' ? windowsContext(identity, releases) : webContext(identity, releases);
}

function androidContext(
  app: Partial<VersionInfo>,
  identity: ClientIdentity | undefined,
  { android }: ClientReleases,
): ClientVersionContext {
  // The update UI may choose a release; if it is absent or chooses none, the one from the answer
  // is taken.
  const release = window.VarnoClientUpdateUI?.selectRelease(android) ?? android;
  return {
    platform: 'ANDROID',
    platformLabel: '柏砚安卓版',
    title: '',
    icon: '',
    currentVersion: app.version_name || identity?.version || '—',
    currentReleasedAt: app.released_at || identity?.releasedAt || '',
    latestVersion: release?.version_name ?? '',
    latestReleasedAt: release?.released_at ?? '',
    packageSize: release?.size,
    releaseNotes: release?.release_notes,
    releaseHistory: release?.release_history,
    downloadUrl: release?.download_url || releasePaths.androidPackage,
  };
}

function windowsContext(identity: ClientIdentity, { windows }: ClientReleases): ClientVersionContext {
  // An identity version that isn't in release form is passed over in favour of the one the
  // releases name as installed.
  const own = isReleaseVersion(identity.version) ? identity.version : '';
  const currentVersion = own || windows?.installed_version || '—';
  // The installed date belongs to the installed version. If the client reports 1.3 while 1.4 is
  // named as installed, that date is left out rather than shown beside 1.3.
  const isInstalled = currentVersion === windows?.installed_version;
  return {
    platform: 'WINDOWS',
    platformLabel: '柏砚电脑版',
    title: '',
    icon: '窗',
    currentVersion,
    currentReleasedAt: identity.releasedAt || (isInstalled && windows?.installed_released_at) || '',
    latestVersion: windows?.version ?? '',
    latestReleasedAt: windows?.released_at ?? '',
    packageSize: windows?.size,
    downloadUrl: windows?.download_url || releasePaths.windowsInstaller,
  };
}

function webContext(identity: ClientIdentity | undefined, { web }: ClientReleases): ClientVersionContext {
  // A page carries the date of the newest release only when it runs that very version; otherwise
  // the date stays empty unless the identity has its own.
  const isNewest = identity !== undefined && identity.version === web?.version;
  return {
    platform: 'WEB',
    platformLabel: webLabel,
    title: '',
    icon: '网',
    currentVersion: identity?.version || '未知',
    currentReleasedAt: identity?.releasedAt || (isNewest && web?.released_at) || '',
    latestVersion: web?.version ?? '',
    latestReleasedAt: web?.released_at ?? '',
    downloadUrl: '',
  };
}
