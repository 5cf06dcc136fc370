/*
 * Fills the version card in the settings from one answer about releases, and lights the reminder
 * on the tab that leads there. A render first turns the answer into a context, adds whether the
 * newest version is newer than the running one, and hands that to small functions that each write
 * their own elements. Order matters: the general state and an empty status line come first, so
 * that the Android step can write over them. A failed check skips the render and uses the exported
 * state, status and own-version functions instead.
 */
import type { ClientReleases } from '../../../contract/release';
import { $, html, rawHtml, setHtml, setOptionalTextContent } from '../../core/dom';
import { type IconName, icon } from '../../ui/look/icons';
import { isReleaseVersion } from '../android-release/record';
import type { ClientVersionContext, RenderedVersion } from '../services';
import { clientVersionContext, webLabel } from './context';
import { formatClientPackageSize, isNewerClientVersion } from './versions';

const looks = {
  checking: { tone: 'plain' },
  current: { tone: 'ok', sign: 'check' },
  available: { tone: 'wait', sign: 'download' },
  error: { tone: 'bad', sign: 'warn' },
} as const satisfies Record<string, { tone: string; sign?: IconName }>;

/**
 * Takes off a leading "v" or "V" before adding its own, so "1.4", "v1.4" and "V1.4" all come out
 * as "v1.4".
 */
const withV = (version: string): string => `v${version.replace(/^v/i, '')}`;

/** Draws the whole card anew and tells what it shows. */
export function renderClientVersionInfo(releases: ClientReleases): RenderedVersion {
  const found = clientVersionContext(releases);
  // The comparison is made once, here; state, link, card and reminder all read this flag and so
  // can't disagree.
  const context = { ...found, available: isNewerClientVersion(found.latestVersion, found.currentVersion) };
  showPlatform(context);
  showInstalled(context);
  showNewest(context);
  showState(context.available ? 'available' : 'current', context.available ? '有新版本' : '已是最新版本');
  // Clears what a running or failed check has written, its error mark included.
  showStatus('');
  showWayToUpdate(context);
  // Must come after the state and the status are set, because it replaces them when the installed
  // version can't be read.
  if (context.platform === 'ANDROID') explainAndroidVersion(context);
  renderClientReleaseNotes();
  updateClientVersionReminder(context);
  window.VarnoClientUpdateUI?.rendered(context);
  return context;
}

function showPlatform({ platform, platformLabel, icon: sign }: ClientVersionContext): void {
  const badge = $('#clientVersionPlatformIcon');
  badge?.classList.toggle('is-android', platform === 'ANDROID');
  // The phone sign is ready markup and goes in raw; the other platforms have a single character
  // from the context.
  setHtml(badge, platform === 'ANDROID' ? rawHtml(icon('phone')) : html`${sign}`);
  setOptionalTextContent('clientVersionPlatformLabel', platformLabel || webLabel);
  setOptionalTextContent('clientVersionTitle', '');
}

/** What the device knows by itself. A check that fails leaves what an earlier one has found. */
export function showOwnVersion(): void {
  // The dash stands for "nothing filled in yet". Once a render has put a version there, a later
  // failure must not replace it with the poorer answer below.
  if ($('#clientCurrentVersion')?.textContent !== '—') return;
  // Without releases the context holds just what the app or the page reports about itself; the
  // newest version stays empty and isn't drawn here.
  const context = clientVersionContext({});
  showPlatform(context);
  showInstalled(context);
}

function showInstalled({ platform, packageSize, currentVersion, currentReleasedAt }: ClientVersionContext): void {
  const size = platform === 'WEB' ? '无需安装包' : formatClientPackageSize(packageSize);
  setOptionalTextContent('clientPackageSize', size);
  setOptionalTextContent('clientCurrentVersion', withV(currentVersion));
  setOptionalTextContent('clientCurrentReleasedAt', versionMinuteTime(currentReleasedAt, '—'));
}

function showNewest({ latestVersion, latestReleasedAt }: ClientVersionContext): void {
  setOptionalTextContent('clientLatestVersion', latestVersion ? withV(latestVersion) : '暂无发布');
  setOptionalTextContent('clientLatestReleasedAt', versionMinuteTime(latestReleasedAt, '—'));
}

/**
 * Gives the fallback for an empty value, for a page without the time helper, and when the helper
 * itself answers "未知".
 */
function versionMinuteTime(value: string, fallback: string): string {
  const time = value && window.VarnoUpdateTime?.release(value);
  return !time || time === '未知' ? fallback : time;
}

export function showState(look: keyof typeof looks, text: string): void {
  const state = $('#clientVersionState');
  if (!state) return;
  // The wider type is needed because "checking" has no sign, and the exact type of the table would
  // not let it be read.
  const { tone, sign }: { tone: string; sign?: IconName } = looks[look];
  // Replaces the whole class list, so the tone of the former state can't linger beside the new
  // one.
  state.className = `state ${tone}`;
  state.dataset.look = look;
  setHtml(state, html`${sign && rawHtml(icon(sign))}${text}`);
}

export function showStatus(text: string, isError = false): void {
  const line = $('#clientVersionCheckStatus');
  line?.classList.toggle('is-error', isError);
  if (line) line.textContent = text;
}

/** Opens the card when there is something to do, once for each version: who closes it has seen it. */
function showWayToUpdate({ platform, downloadUrl, latestVersion, available }: RenderedVersion): void {
  // A browser has nothing to download; its way to update is the refresh button further down.
  const isOffered = available && downloadUrl !== '' && platform !== 'WEB';
  const link = $<HTMLAnchorElement>('#downloadLatestClient');
  if (link) {
    link.hidden = !isOffered;
    link.dataset.platform = platform;
    // The click handler for downloads reads platform and availability back from these attributes,
    // as text: "true" or "false".
    link.dataset.available = String(available);
    if (isOffered) {
      link.href = downloadUrl;
      link
        .querySelector('span:last-of-type')
        ?.replaceChildren(platform === 'ANDROID' ? '下载安卓最新版' : '下载电脑最新版');
    }
  }
  // In a browser, loading the page anew is all that it takes.
  $('#refreshWebVersion')?.classList.toggle('main', available && platform === 'WEB');
  const card = $<HTMLDetailsElement>('#accountVersionCard');
  // If the card was opened for 1.4 and then closed, another check that finds 1.4 leaves it closed,
  // while 1.5 opens it again. The mark sits on the element and lasts as long as that does.
  if (!card || !available || card.dataset.openedFor === latestVersion) return;
  card.dataset.openedFor = latestVersion;
  card.open = true;
}

function explainAndroidVersion({ currentVersion, latestVersion, available }: RenderedVersion): void {
  if (isReleaseVersion(currentVersion)) {
    if (available) showStatus(`发现新版本 ${withV(latestVersion)}`);
    return;
  }
  // An unreadable version such as "—" yields no numbers, so the comparison says "not newer" and
  // the card has just been marked as up to date. That claim has to be replaced here.
  showState('error', '版本无法识别');
  if (latestVersion) showStatus(`最新版本是 ${withV(latestVersion)}，请下载安装，以便以后自动识别。`);
}

/** The notes of a release are told on its own page; here they would push the keys away. */
function renderClientReleaseNotes(): void {
  const notes = $('#clientReleaseNotes');
  if (notes) notes.hidden = true;
  $('#clientReleaseNotesList')?.replaceChildren();
}

/** Marks the tab that leads to the card. */
function updateClientVersionReminder({ available }: Pick<RenderedVersion, 'available'>): void {
  // Looks for the tab by the badge inside it, so nothing is marked when the profile tab has no
  // badge.
  const tab = $('[data-management-tab="profile"]:has(#accountUpdateBadge)');
  tab?.classList.toggle('has-client-update', available);
  // The label replaces the tab's content for screen readers, so the news has to be part of it.
  tab?.setAttribute('aria-label', available ? '基础设置，有新版本' : '基础设置');
  $('#accountUpdateBadge')?.setAttribute('aria-hidden', String(!available));
}
