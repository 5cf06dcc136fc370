/*
 * Publishes window.LumatraPlatform and window.LumatraManualLogout and shows the platform status on
 * the page. The identity is worked out anew at each call, from the user agent first and then from
 * what a desktop launch left in storage; requestHeaders builds on it, and loadStatus sends those
 * headers. One DatabaseEventStream, made at the start, serves both event methods. startPlatform
 * has to run before other code can reach any of this through window.
 */
import { corePaths, headers, type PlatformStatus } from '../../../contract/core';
import { $, whenParsed } from '../dom';
import { withMarkup } from '../later-markup';
import type { ClientIdentity } from '../services';
import { readText, writeText } from '../storage';
import { readBridgeRecord, type VersionInfo } from './bridges';
import { DatabaseEventStream } from './change-stream';
import { manualLogout } from './manual-logout';
import { isWindowsLaunch } from './marks';

declare const __RELEASE_VERSION__: string;

const apiVersion = '1';
const stored = {
  platform: 'lumatraClientPlatform',
  version: 'lumatraClientVersion',
  releasedAt: 'varno-client-released-at',
} as const;

/** The modes whose page says so itself. */
const shownModes: Partial<Record<NonNullable<PlatformStatus['mode']>, { title: string; detail: string }>> = {
  database_host: { title: '数据库主机', detail: '本店的商品资料存放在这台电脑上，其他设备通过它读取和修改。' },
  devices_closed: { title: '其他设备访问尚未开通', detail: '目前只有这台电脑能使用本店资料。' },
};

/** Publishes what the page knows of its client, and reads what this computer is to the shop. */
export function startPlatform(): void {
  const stream = new DatabaseEventStream(() => {
    window.LumatraAppBridge?.notice('本设备对当前商品数据库的访问已被取消，请重新选择数据库或联系店主', true);
  });
  stream.followPage();
  window.LumatraPlatform = {
    API_VERSION: apiVersion,
    clientIdentity,
    requestHeaders,
    loadStatus,
    // Passing stream.connect itself would lose its this, and the private fields with it.
    connectDatabaseEvents: (resourceId) => stream.connect(resourceId),
    closeDatabaseEvents: (keepResource) => stream.close(keepResource),
  };
  window.LumatraManualLogout = manualLogout;
  whenParsed(() => {
    // Without the status the page stays as its markup has it.
    loadStatus().catch(() => undefined);
  });
}

/**
 * The launch is stored first because the same call may read it back below. A token in the user
 * agent outranks storage, and the phone app's token outranks the desktop shell's.
 */
function clientIdentity(): ClientIdentity {
  rememberWindowsLaunch();
  const android = tokenVersion('VarnoAndroid');
  if (android) return { platform: 'ANDROID', version: android, releasedAt: androidReleaseTime(), apiVersion };
  const windows = tokenVersion('VarnoWindows');
  if (windows) return { platform: 'WINDOWS', version: windows, releasedAt: '', apiVersion };
  if (readText(stored.platform) === 'WINDOWS') {
    const version = headerText(readText(stored.version)) || '0';
    return { platform: 'WINDOWS', version, releasedAt: readText(stored.releasedAt), apiVersion };
  }
  return { platform: 'WEB', version: __RELEASE_VERSION__, releasedAt: '', apiVersion };
}

function requestHeaders(): Record<string, string> {
  const { platform, version } = clientIdentity();
  return {
    [headers.apiVersion]: apiVersion,
    [headers.clientPlatform]: platform,
    [headers.clientVersion]: version,
  };
}

/** The desktop shell names itself in the address of its first page only; later pages find it on the device. */
function rememberWindowsLaunch(): void {
  if (!isWindowsLaunch(location.search)) return;
  const query = new URLSearchParams(location.search);
  writeText(stored.platform, 'WINDOWS');
  writeText(stored.version, query.get('version') ?? '');
  writeText(stored.releasedAt, query.get('released_at') ?? '');
}

function tokenVersion(client: 'VarnoAndroid' | 'VarnoWindows'): string {
  // Takes what follows the slash up to white space or a semicolon, in any letter case:
  // varnowindows/2.0.0;x gives 2.0.0. Without a token the text is empty, and clientIdentity goes
  // on to its next source.
  return headerText(new RegExp(`${client}/([^\\s;]+)`, 'i').exec(navigator.userAgent)?.[1] ?? '');
}

/** The address and the device can name any version, but a header with other characters would stop every request. */
function headerText(version: string): string {
  // The range from ! to ~ leaves out spaces and line breaks as well. One bad character drops the
  // whole text; nothing is cut out of it.
  return /^[!-~]*$/.test(version) ? version : '';
}

function androidReleaseTime(): string {
  try {
    const { released_at } = readBridgeRecord<VersionInfo>(window.VarnoAndroid?.getVersionInfo?.());
    return String(released_at ?? '');
  } catch {
    return '';
  }
}

async function loadStatus(): Promise<PlatformStatus> {
  const response = await fetch(corePaths.platformStatus, { cache: 'no-store', headers: requestHeaders() });
  // fetch resolves for an error status too; throwing here keeps the body of an error from being
  // shown as a status.
  if (!response.ok) throw new Error(`平台状态读取失败 (${response.status})`);
  const status: PlatformStatus = await response.json();
  showStatus(status);
  return status;
}

function showStatus({ mode }: PlatformStatus): void {
  document.documentElement.dataset.platformMode = mode ?? 'client';
  $('#hostConfirmationCard')?.classList.toggle('hidden', mode !== 'host_pending');
  const shown = mode && shownModes[mode];
  // For client and host_pending the title and detail stay as they are, even if an earlier status
  // wrote them.
  if (!shown) return;
  withMarkup('settings', () => {
    $('#platformStatus strong')?.replaceChildren(shown.title);
    $('#platformStatus small')?.replaceChildren(shown.detail);
  });
}
