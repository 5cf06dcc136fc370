/*
 * Moves a web page onto the newest release, or has its files fetched anew, after asking the user.
 * `updatePage` guards the run and shows each failure in the status line; `moveToNewest` reads the
 * newest version, looks for a new service worker, has the worker apply the update and then opens
 * the page again. The order matters: the page is left only after the steps before it have
 * succeeded.
 */
import { type ReleaseManifest, releasePaths } from '../../../contract/release';
import { askAccountServer } from '../../core/requests/account-server';
import type { DialogOptions } from '../../ui/services';
import { setWorking } from '../../ui/working-button';
import { showStatus } from '../version-card/card';
import { applyUpdate, untilActivated } from './worker';

const questions = {
  refresh: {
    icon: '↻',
    title: '刷新页面？',
    message: '页面会换成最新的完整版本。还没有保存的内容请先保存。',
    confirmText: '刷新',
  },
  repair: {
    icon: '↻',
    title: '修复页面缓存？',
    message: '这台设备会重新下载全部页面文件，账号和商品资料不受影响。还没有保存的内容请先保存。',
    confirmText: '修复',
  },
} satisfies Record<string, DialogOptions>;

/**
 * Shared by both buttons and set before the question is asked, so a refresh and a repair can't
 * overlap, nor two dialogs.
 */
let isRunning = false;

/** Brings the page onto the newest complete release, or fetches the files of the present one anew. */
export async function updatePage(button: HTMLButtonElement, repair: boolean): Promise<void> {
  const dialog = window.LumatraDialog;
  if (isRunning || !dialog) return;
  isRunning = true;
  try {
    if (!(await dialog.confirm(repair ? questions.repair : questions.refresh))) return;
    setWorking(button, true);
    showStatus('');
    await moveToNewest(repair);
  } catch (error) {
    showStatus(error instanceof Error ? error.message : String(error), true);
  } finally {
    // Also reached after a refusal, an error, or a return that leaves the page open, so the
    // buttons can be used again.
    setWorking(button, false);
    isRunning = false;
  }
}

async function moveToNewest(repair: boolean): Promise<void> {
  // Read first, even where there is no service worker: without a reachable server this fails, and
  // the working page isn't reloaded into nothing.
  const version = await readNewestVersion();
  if (!('serviceWorker' in navigator)) {
    location.reload();
    return;
  }
  const registration = await navigator.serviceWorker.getRegistration('/');
  // Without a registration the whole chain, `catch` included, is skipped.
  await registration?.update().catch((cause: unknown) => {
    throw new Error('没有检查到新版页面，请检查网络后再试。', { cause });
  });
  // A worker still installing isn't asked to apply anything. The run ends here, and a later press
  // can find it waiting.
  if (registration?.installing) {
    showStatus('正在准备完整新版页面，请稍后再点刷新。');
    tellOutcome(registration.installing);
    return;
  }
  // A waiting worker holds the newer files and goes first; the active one serves when nothing
  // newer waits.
  const worker = registration?.waiting ?? registration?.active;
  if (worker) {
    await applyUpdate(worker, version, repair);
    // Read again after the reply: if no worker waits any more, there is no activation to wait for.
    if (registration?.waiting) await untilActivated(worker);
  }
  openAnew();
}

async function readNewestVersion(): Promise<string> {
  try {
    // `no-store` goes past the browser's HTTP cache, which could name an older version.
    const response = await askAccountServer(releasePaths.manifest, { cache: 'no-store' });
    // Caught just below, so the user reads the general message and this one stays as its cause.
    if (!response.ok) throw new Error(`${releasePaths.manifest}: ${response.status}`);
    const { version }: ReleaseManifest = await response.json();
    return version;
  } catch (cause) {
    throw new Error('没有读取到新版页面的信息，请检查网络后再试。', { cause });
  }
}

/** Whoever was asked to wait hears when the wait is over, and why it was in vain. */
function tellOutcome(worker: ServiceWorker): void {
  const look = (): void => {
    if (worker.state === 'installed') showStatus('新版页面已准备好，请点“刷新页面”。');
    if (worker.state === 'redundant') showStatus('新版页面没有下载完整，现在的页面照常使用。请检查网络后再试。', true);
  };
  worker.addEventListener('statechange', look);
  // A state reached before the listener was added fires no event, so it is looked at once by hand.
  look();
}

/** An address of its own passes by whatever keeps pages on the way. */
function openAnew(): void {
  const address = new URL(location.href);
  // `set` replaces the value of an earlier update, so the parameters don't pile up.
  address.searchParams.set('page_update', String(Date.now()));
  // `replace` leaves no history entry, so the back button doesn't lead to the former address.
  location.replace(address);
}
