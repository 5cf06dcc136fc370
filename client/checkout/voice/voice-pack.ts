/*
 * Runs the part of the settings where more voices are obtained. On the desktop it shows the state
 * of the shop's speech pack and lets the cashier download or remove it; elsewhere it opens the
 * phone's own installer or a help dialog. After each download or removal the state is read from
 * the server again, so the keys follow what is really installed and not what was asked for.
 * Several steps write the same status line, and the order of the calls decides which text stays.
 */
import { checkoutPaths, type SpeechPack } from '../../../contract/checkout';
import { isAbortError } from '../../core/connection-errors';
import { $, setOptionalTextContent } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { setWorking } from '../../ui/working-button';
import { askPatiently, checkoutApi } from '../session/request';
import { renderSpeechSettings, setSpeechStatus } from './speech-settings';
import { spanishSpeechVoices } from './voices';

/** More voices: phones have them in their own settings, the desktop shell gets them from the shop's server. */

export const isWindowsClient = (): boolean => window.LumatraPlatform?.clientIdentity().platform === 'WINDOWS';

const downloadKey = (): HTMLButtonElement | null => $('#downloadOutageWindowsSpeechPack');
const removeKey = (): HTMLButtonElement | null => $('#removeOutageWindowsSpeechPack');
const setPackStatus = (text: string): void => setOptionalTextContent('outageWindowsSpeechPackStatus', text);

/**
 * Takes null, so callers need not check whether the page has the element.
 */
function show(element: HTMLElement | null, isShown: boolean): void {
  if (element) element.hidden = !isShown;
}

async function refreshWindowsSpeechPack(): Promise<void> {
  // Off the desktop the section is hidden and the server is not asked at all.
  const isWindows = isWindowsClient();
  show($('#outageWindowsSpeechPack'), isWindows);
  if (!isWindows) return;
  // Hidden before the request, so it stays away even when the state cannot be read.
  show($('#openOutageVoicePackHelp'), false);
  try {
    showPack(await checkoutApi<SpeechPack>(checkoutPaths.speechPack));
  } catch (error) {
    // The next look at the settings reads it for whoever is here by then.
    if (isAbortError(error)) return;
    // With the state unknown the download key is offered and the remove key is not.
    showKeys(false);
    setPackStatus(`语音包状态没有读到：${errorMessage(error)}`);
  }
}

function showPack({ installed, size_bytes, supported, download_available }: SpeechPack): void {
  showKeys(installed);
  const download = downloadKey();
  // Set on each reading, because a pack may become available, or stop being so, while the page is
  // open.
  if (download) download.disabled = !download_available;
  // Rounded up to whole megabytes: one byte more than 20 MB is shown as 21, and a tiny pack as 1
  // and not 0.
  if (installed) setPackStatus(`阿根廷西班牙语语音包已安装，占用 ${Math.ceil(size_bytes / 1024 / 1024)} MB。`);
  else setPackStatus(supported ? '还没有安装语音包。' : '这里没有可下载的语音包；播报使用电脑自带的西班牙语声音。');
}

/**
 * Exactly one of the two keys is shown at a time.
 */
function showKeys(isInstalled: boolean): void {
  show(downloadKey(), !isInstalled);
  show(removeKey(), isInstalled);
}

/**
 * Shared by download and removal. The failure text is the beginning of the message, and the
 * error's own text is added to it.
 */
async function change(key: HTMLButtonElement | null, path: string, method: string, failure: string): Promise<void> {
  let message = '';
  setWorking(key, true);
  try {
    await askPatiently(path, { method });
  } catch (error) {
    // An aborted request leaves the message empty, so the cashier sees the refreshed state and no
    // failure.
    if (!isAbortError(error)) message = failure + errorMessage(error);
  } finally {
    setWorking(key, false);
  }
  // Also done after a failure, since the server may have changed something all the same.
  await refreshWindowsSpeechPack();
  // Comes after the refresh, which writes the same line and would otherwise wipe out the failure.
  if (message) setPackStatus(message);
}

const download = (): Promise<void> =>
  change(downloadKey(), `${checkoutPaths.speechPack}/download`, 'POST', '语音包没有下载成功：');

async function remove(): Promise<void> {
  // Where the page has no dialog helper the answer is undefined, and nothing is deleted.
  const isSure = await window.LumatraDialog?.confirm({
    icon: '删',
    title: '删除语音包？',
    message: '删除后，播报改用电脑自带的西班牙语声音。',
    confirmText: '删除',
  });
  if (isSure) await change(removeKey(), checkoutPaths.speechPack, 'DELETE', '语音包没有删除：');
}

const helpDialog = (): HTMLDialogElement | null => $('#outageVoicePackDialog');

function openHelp(): void {
  // The phone app's own installer comes first; the help dialog is for browsers without it. Calling
  // showModal on a dialog that is already open modally may throw in some browsers, hence the
  // check.
  if (window.VarnoAndroid?.installSpanishVoicePack) window.VarnoAndroid.installSpanishVoicePack();
  else if (!helpDialog()?.open) helpDialog()?.showModal();
}

async function lookAgain(): Promise<void> {
  renderSpeechSettings();
  await refreshWindowsSpeechPack();
  const { length: count } = spanishSpeechVoices();
  // Written last, because rendering the settings sets the same line and the count found is what
  // the cashier asked for.
  setSpeechStatus(count ? `检测到 ${count} 个西班牙语声音。` : '没有检测到西班牙语声音，请先在系统里安装。');
}

export function bindVoicePack(): void {
  const dialog = helpDialog();
  const close = (): void => dialog?.close();
  $('#openOutageVoicePackHelp')?.addEventListener('click', openHelp);
  $('#closeOutageVoicePack')?.addEventListener('click', close);
  $('#confirmOutageVoicePack')?.addEventListener('click', close);
  dialog?.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as its target, while one on its contents has
    // an inner element.
    if (target === dialog) close();
  });
  $('#refreshOutageVoices')?.addEventListener('click', () => void lookAgain());
  downloadKey()?.addEventListener('click', () => void download());
  removeKey()?.addEventListener('click', () => void remove());
  const section = $<HTMLDetailsElement>('#outageSpeechSettings');
  section?.addEventListener('toggle', () => {
    // Read at each opening, as the pack may have been changed from elsewhere since.
    if (section.open) void refreshWindowsSpeechPack();
  });
  // The first reading, so that the section and the help key are right before anybody opens the
  // settings.
  void refreshWindowsSpeechPack();
}
