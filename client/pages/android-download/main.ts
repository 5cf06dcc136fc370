/*
 * Fills the download page with the newest Android release. Once the page is parsed, the release
 * record is fetched, its texts are written, and the button gets its address last. A failure at any
 * of these steps ends in one catch, which tells the reason and marks the page as being without a
 * release.
 */
import { type AndroidRelease, releasePaths } from '../../../contract/release';
import { $, whenParsed } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { startDatePicker } from '../../ui/dates/picker';
import { packageSizeText, releaseTimeText } from './release-text';

const shownNotes = 6;

startDatePicker();
whenParsed(() => {
  write('siteName', location.host);
  $('#androidDownload')?.addEventListener('click', (event) => {
    // A link follows its address even when it is marked as disabled, so the click is cancelled
    // until offer() removes the mark.
    if (event.currentTarget instanceof Element && event.currentTarget.ariaDisabled) event.preventDefault();
  });
  void showNewestRelease();
});

function write(id: string, text: string): void {
  $(`#${id}`)?.replaceChildren(text);
}

async function showNewestRelease(): Promise<void> {
  try {
    const release = await readRelease();
    write('versionName', `v${release.version_name}`);
    write('releaseTime', releaseTimeText(release.released_at));
    write('releaseSize', packageSizeText(release.size));
    showNotes(Array.isArray(release.release_notes) ? release.release_notes : []);
    offer(release);
  } catch (error) {
    write('releaseStatus', `现在还不能下载：${errorMessage(error)}`);
    write('androidDownload', '暂时不能下载');
    document.body.classList.add('without-release');
  }
}

async function readRelease(): Promise<AndroidRelease> {
  const reply = await fetch(releasePaths.androidRelease, { cache: 'no-store' });
  // A body that isn't JSON counts as an empty record, so a failed reply still gets the general
  // message.
  const record = await reply.json().catch(() => ({}));
  if (!reply.ok) throw new Error(record?.detail || '没有读到版本信息，请稍后刷新。');
  return record;
}

function showNotes(notes: readonly string[]): void {
  // Of 8 notes, 6 go to the summary and 2 to the archive; with 6 or fewer the details are hidden.
  fill('releaseNotesSummary', notes.slice(0, shownNotes));
  fill('releaseNotesArchive', notes.slice(shownNotes));
  $('#releaseNotesDetails')?.toggleAttribute('hidden', notes.length <= shownNotes);
}

function fill(id: string, notes: readonly string[]): void {
  const items = notes.map((note) => Object.assign(document.createElement('li'), { textContent: note }));
  $(`#${id}`)?.replaceChildren(...items);
}

function offer({ version_name, download_url }: AndroidRelease): void {
  // A relative address is resolved against the page. One that can't be parsed throws here and
  // reaches the same catch.
  const address = new URL(download_url, document.baseURI);
  const button = $<HTMLAnchorElement>('#androidDownload');
  if (!button || !version_name || !/^https?:$/.test(address.protocol)) throw new Error('版本信息不完整，请稍后刷新。');
  button.href = address.href;
  button.textContent = `下载安卓 v${version_name}`;
  button.classList.remove('off');
  button.removeAttribute('aria-disabled');
  write('releaseStatus', '下载完成后，点开安装包就能安装。');
}
