/*
 * Carries an update from the version check to the restart and reports through two window events,
 * one for release metadata and one for state and percentage. Checking and downloading both refuse
 * a release without a checksum, while a plain metadata request passes on whatever was read. A
 * finished download is remembered in module memory, and installing works from that memory. Stored
 * records can replace the server's answer or spoil a download.
 */
import { connectionErrorText } from '../client/core/connection-errors';
import type { ReleaseMetadata, UpdateProgressReport } from '../client/release/services';
import { type AndroidRelease, releasePaths } from '../contract/release';
import { versionInfo } from './device';
import { readRecord, writeRecord } from './records';

/** The app's part of an update: it finds the newest package, downloads and checks it, and installs it. */

let downloaded: AndroidRelease | null = null;
/**
 * The last state sent, which lets a later check see that a failure is still being shown.
 */
let told: UpdateProgressReport['state'];

/**
 * An empty state or message is left out of the event, but percent is there even at 0.
 */
function tell(state: UpdateProgressReport['state'], percent = 0, message = ''): void {
  told = state;
  const detail: UpdateProgressReport = { ...(state && { state }), percent, ...(message && { message }) };
  window.dispatchEvent(new CustomEvent('varno-update-state', { detail }));
}

function announce(detail: ReleaseMetadata): void {
  window.dispatchEvent(new CustomEvent('varno-release-metadata', { detail }));
}

/** A release that no file stands behind. */
function pretended(version_name: string): AndroidRelease {
  // Version 2.13.4 becomes 2013004, and missing parts count as 0. The codes sort correctly as long
  // as minor and patch stay below 1000.
  const [major = 0, minor = 0, patch = 0] = version_name.split('.').map(Number);
  return {
    platform: 'android',
    version_name,
    version_code: major * 1_000_000 + minor * 1000 + patch,
    size: 24_117_248,
    sha256: '0'.repeat(64),
    released_at: versionInfo().released_at,
    download_url: '',
    release_notes: [],
    release_history: [],
  };
}

async function newestRelease(): Promise<AndroidRelease> {
  const installed = pretended(versionInfo().version_name);
  const kind = readRecord<string>('release', '');
  if (kind === 'newer') return pretended('99.0.0');
  if (kind === 'older') return pretended('1.0.0');
  if (kind === 'incomplete') return { ...installed, sha256: '' };
  // This promise never settles, so whoever awaits it stays in the state told last.
  if (kind === 'silent') return new Promise(() => {});
  const response = await fetch(releasePaths.androidRelease, { cache: 'no-store' });
  // No published release counts as the installed one, so a check finds equal codes and tells
  // 'current' instead of a failure.
  if (response.status === 404) return installed;
  if (!response.ok) throw new Error(`版本信息读取失败 (${response.status})`);
  return response.json();
}

/** The app downloads nothing that it couldn't check afterwards. */
async function newestWholeRelease(): Promise<AndroidRelease> {
  const release = await newestRelease();
  if (!release.sha256) throw new Error('版本服务器返回的信息不完整，请重试');
  return release;
}

export async function requestLatestRelease(request_id: string): Promise<void> {
  try {
    announce({ request_id, release: await newestRelease() });
  } catch (error) {
    announce({ request_id, error: connectionErrorText(error) });
  }
}

export async function checkForUpdates(): Promise<void> {
  try {
    const release = await newestWholeRelease();
    announce({ release });
    // An equal code counts as current. For a newer release the state changes only after a failure,
    // so a check doesn't disturb a download that is running or ready.
    if (release.version_code <= pretended(versionInfo().version_name).version_code) tell('current', 100);
    else if (told === 'failed') tellWhatIsReady();
  } catch (error) {
    tell('failed', 0, `没有检测到新版本：${connectionErrorText(error)}`);
  }
}

export async function downloadLatestUpdate(): Promise<void> {
  tell('preparing');
  try {
    const release = await newestWholeRelease();
    const file = release.download_url ? await download(release) : await pretendDownload();
    tell('verifying', 100);
    if (file && (await digestOf(file)) !== release.sha256)
      throw new Error('安装包与发布的不一致，没有安装，请重新下载');
    // Remembered only once the digest comparison is behind it. A failed attempt leaves an earlier
    // download in place.
    downloaded = release;
    tellWhatIsReady();
  } catch (error) {
    tell('failed', 0, connectionErrorText(error));
  }
}

function tellWhatIsReady(): void {
  if (!downloaded) tell('idle');
  else tell(readRecord('may-install', false) ? 'ready' : 'permission', 100);
}

/** Slow enough to be seen. */
async function pretendDownload(): Promise<null> {
  for (const percent of [25, 50, 75, 100]) {
    tell('downloading', percent);
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
  return null;
}

async function download({ download_url, size }: AndroidRelease): Promise<Blob> {
  const fault = readRecord<string>('download', '');
  // Cleared before the fetch, so the fault spoils one attempt and the next one runs normally.
  if (fault) writeRecord('download', '');
  const response = await fetch(download_url, { cache: 'no-store' });
  if (!response.ok || !response.body) throw new Error('安装包暂时不能下载，请稍后重试');
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let received = 0;
  for (const reader = response.body.getReader(); ; ) {
    const { done, value } = await reader.read();
    if (done) break;
    parts.push(value);
    received += value.length;
    // The total comes from the release, not from the response: 6 MB received of 24 MB tells 25.
    tell('downloading', (received / size) * 100);
    if (fault === 'cut') throw new Error('网络中断，安装包没有下载完整，请重新下载');
  }
  // One extra character changes the digest, so the comparison in downloadLatestUpdate fails.
  return new Blob(fault === 'altered' ? [...parts, '!'] : parts);
}

async function digestOf(file: Blob): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer());
  // Without the padding byte 10 would give 'a' instead of '0a'. The 32 bytes become 64 lowercase
  // digits, and the comparison is case-sensitive.
  return [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** The system asks once whether this app may install others; then it puts the package in and starts it. */
export function installReadyUpdate(): void {
  if (!downloaded) return;
  if (!readRecord('may-install', false)) {
    writeRecord('may-install', true);
    tell('ready', 100);
    return;
  }
  const { version_name, released_at } = downloaded;
  // Written before the reload, which discards the remembered download.
  writeRecord('installed', { version_name, released_at });
  location.reload();
}
