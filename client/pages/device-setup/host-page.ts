/*
 * Shows whether this computer's product database is verified and prepares the connection to a
 * managing account. startHostPage reads the status, has the database configured if it is not
 * verified, and then asks for a pairing code by itself when the computer is unbound and the user
 * did not come from the assistant. Each successful read goes through loadStatus into latestStatus
 * and is drawn by render, while pairingRequestInFlight keeps the pair button locked during a
 * request. The code is handed on as a link to the main page.
 */
import {
  type HostPairingReply,
  type HostPairingRequest,
  type HostStatus,
  storeHostPaths,
} from '../../../contract/store-host';
import { $, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { deviceTime } from '../../ui/dates/values';
import { stockShelves } from '../database-setup/shelves';
import { request } from './requests';
import { boundAccount, isVerified, viewOfHost } from './status-view';

/**
 * With a pause of one second after each read, a check that finds nothing lasts about 15 seconds
 * plus the time of the requests.
 */
const readsWhileChecking = 15;
const betweenReadsMs = 1000;
/** The set-up assistant's link; who comes from there decides himself when to connect an account. */
const fromAssistant = 'database-setup';
const notVerified = '尚未确认：本机未安装数据库主机，或不存在商品数据库。识别成功后才可生成数据库主机归属连接码。';

/**
 * Throws on a missing element, so markup and code that have drifted apart show up at the first use
 * and not as a null later on.
 */
function part<T extends HTMLElement = HTMLElement>(id: string): T {
  const found = $<T>(`#${id}`);
  if (!found) throw new Error(`The page has no #${id}.`);
  return found;
}

/**
 * The last status that could be read. A failed read leaves it as it was, although loadStatus then
 * returns null.
 */
let latestStatus: Partial<HostStatus> | null = null;
let pairingRequestInFlight = false;

function say(id: string, message: string, isError = false): void {
  const line = part(id);
  line.textContent = message;
  line.classList.toggle('error', isError);
}

const showStatus = (message: string, isError = false): void => say('pairingStatus', message, isError);

/**
 * Never rejects because of a failed request: the message goes to the pairing line and the caller
 * gets null, which isVerified treats as not verified. That lets the polling loop carry on after a
 * failed read.
 */
export async function loadStatus(): Promise<Partial<HostStatus> | null> {
  try {
    latestStatus = await request<HostStatus>(storeHostPaths.status, { cache: 'no-store' });
  } catch (error) {
    showStatus(errorMessage(error), true);
    return null;
  }
  render(latestStatus);
  return latestStatus;
}

function render(status: Partial<HostStatus>): void {
  const verified = isVerified(status);
  const view = viewOfHost(status);
  part('sharedDatabaseSummary').classList.toggle('hidden', !verified);
  // Opens the card but never closes it; the callers close it once the database is verified.
  if (!status.ready) part<HTMLDetailsElement>('databaseCredentialsCard').open = true;
  const form = part<HTMLFormElement>('pairingForm');
  form.classList.toggle('use-only-client', !verified);
  const button = part<HTMLButtonElement>('pairButton');
  // A status read in the middle of a pairing request must not unlock the button, hence the flag
  // beside the verification.
  button.disabled = !verified || pairingRequestInFlight;
  button.textContent = view.button;
  const name = form.querySelector<HTMLInputElement>('[name="device_name"]');
  if (name) name.disabled = !verified;
  // Only hides. Showing the two again is left to offerContinuation, so a verified status alone
  // brings back no old link.
  if (!verified) for (const id of ['clientPairingCode', 'continueClientPairing']) part(id).classList.add('hidden');
  const binding = part('currentBinding');
  setHtml(binding, view.content);
  binding.classList.toggle('online', view.online);
  binding.classList.remove('hidden');
  stockShelves(verified ? 1 : 0);
}

function confirmRebind(status: Partial<HostStatus>): Promise<boolean> {
  const account = boundAccount(status) || '未知';
  const consequence =
    '换绑完成后，原账号的手机、电脑访问授权和未使用访问授权码会立即失效；MS2011 商品数据库及连接资料不会删除。';
  const question = {
    icon: '换',
    title: '更换管理账号？',
    message: `当前绑定账号：${account}\n\n${consequence}`,
    confirmText: '确认换绑',
  };
  // Where no dialog is present the answer is no, so an account is not replaced without a
  // confirmation.
  return window.LumatraDialog?.confirm(question) ?? Promise.resolve(false);
}

/** Asks this computer for a code and hands it to the main page, which claims it once the owner has signed in. */
async function generateManagementPairingCode(centralUrl: string): Promise<void> {
  // This check has to come first: during a request the button is disabled as well, and the next
  // check would wrongly report an unverified database.
  if (pairingRequestInFlight) return;
  const button = part<HTMLButtonElement>('pairButton');
  if (button.disabled) return showStatus(notVerified, true);
  // Set before the first await, so a second submit finds it even while the confirmation dialog is
  // open.
  pairingRequestInFlight = true;
  button.disabled = true;
  showStatus('正在准备连接…');
  try {
    const fields = Object.fromEntries(new FormData(part<HTMLFormElement>('pairingForm')));
    const rebind = latestStatus?.bound === true;
    // Declining returns from inside the try, so the finally block still unlocks the button.
    if (rebind && !(await confirmRebind(latestStatus ?? {}))) return showStatus('没有更换管理账号。');
    const central_url = String(fields.central_url ?? '');
    const body: HostPairingRequest = { central_url, device_name: String(fields.device_name ?? '').trim(), rebind };
    const reply = await request<HostPairingReply>(storeHostPaths.pairingCode, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    });
    // The link is offered before the status is read again, so that render can hide it if the
    // database is no longer verified.
    offerContinuation(reply, central_url || centralUrl);
    showStatus('连接已准备好，请登录店主账号完成连接。');
    await loadStatus();
  } catch (error) {
    showStatus(errorMessage(error), true);
  } finally {
    // render ran while the flag was still set and left the button locked, so it has to be unlocked
    // here.
    pairingRequestInFlight = false;
    // The status that has just been read may say that the database is gone.
    button.disabled = !isVerified(latestStatus);
  }
}

function offerContinuation({ pairing_code = '', expires_at }: Partial<HostPairingReply>, centralUrl: string): void {
  // Cuts hours and minutes out of the text, as 18:30 from 2026-09-07 18:30:00; this relies on
  // deviceTime putting eleven characters before the hour.
  const until = expires_at ? deviceTime(new Date(expires_at)).slice(11, 16) : '5 分钟内';
  say('clientPairingCode', `有效时间：${until}；登录店主账号后确认连接`);
  part('clientPairingCode').classList.remove('hidden');
  const address = new URL(centralUrl);
  address.pathname = '/';
  address.search = '';
  address.hash = `client-pair=${encodeURIComponent(pairing_code)}`;
  const link = part<HTMLAnchorElement>('continueClientPairing');
  link.href = address.href;
  link.classList.remove('hidden');
}

/** Has the computer read the configuration of its product database, and waits until the database answers. */
async function autoConfigureDatabase(): Promise<Partial<HostStatus> | null> {
  const retry = part<HTMLButtonElement>('retryAutoDatabaseCheck');
  retry.disabled = true;
  say('databaseCredentialsStatus', '正在自动读取本机数据库配置…');
  try {
    // If this request fails, the loop is skipped and the error is shown at once.
    const { message } = await request<{ message: string }>(storeHostPaths.configure, { method: 'POST' });
    say('databaseCredentialsStatus', message || '已自动读取配置，正在检查连接。');
    for (let read = 0; read < readsWhileChecking; read += 1) {
      const status = await loadStatus();
      if (isVerified(status)) {
        say('databaseCredentialsStatus', '商品数据库已自动连接，现在可以直接连接管理账号。');
        part<HTMLDetailsElement>('databaseCredentialsCard').open = false;
        return status;
      }
      await new Promise((resolve) => setTimeout(resolve, betweenReadsMs));
    }
    say('databaseCredentialsStatus', '没有连接到商品数据库。请确认商品数据库已启动，再重新自动检查。', true);
  } catch (error) {
    say('databaseCredentialsStatus', errorMessage(error), true);
  } finally {
    retry.disabled = false;
  }
  return null;
}

export async function startHostPage(): Promise<void> {
  const form = part<HTMLFormElement>('pairingForm');
  // A hidden field forgets what the page gave it as soon as another value is set.
  const centralUrl = form.querySelector<HTMLInputElement>('[name="central_url"]')?.value ?? '';
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void generateManagementPairingCode(centralUrl);
  });
  part('retryAutoDatabaseCheck').addEventListener('click', () => void autoConfigureDatabase());

  let status = await loadStatus();
  if (isVerified(status)) {
    say('databaseCredentialsStatus', '这台电脑的商品数据库已确认。');
    part<HTMLDetailsElement>('databaseCredentialsCard').open = false;
  } else {
    status = await autoConfigureDatabase();
  }
  const isArrival = new URLSearchParams(location.search).get('from') === fromAssistant;
  // A bound computer is left alone here, since pairing it means replacing its account and needs
  // the user's confirmation.
  if (!isArrival && isVerified(status) && !status?.bound) await generateManagementPairingCode(centralUrl);
}
