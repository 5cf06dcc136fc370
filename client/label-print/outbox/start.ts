/*
 * On an Android app this puts two things on window: an outbox of staged labels and a route that
 * reports saved labels as printed. The outbox reads its rows through a store that opens on first
 * use, and tells a panel of each change. A look at the identity, by timer and by events, closes
 * and refreshes the panel when the user changes. The save route works apart from this, with its
 * own retries and notices. On other hosts only createOutbox and install are published.
 */
import { databaseChangeEvent } from '../../core/host/change-stream';
import { isAndroidApp } from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import type { BluetoothSaveRoute, StagedPrintRow } from '../services';
import { createOutbox, type RowStore } from './outbox';
import { buildOutboxPanel } from './panel';
import { printStagedLabel, resume, whenPrinterReady } from './phone-print';
import { clearPending, clearPrinted, forgetCleared } from './save-route';

const databaseName = 'varno-staged-prints-v1';
const betweenLooksMs = 2000;
const betweenRetriesMs = 15_000;
const keptMs = 30 * 24 * 60 * 60 * 1000;

const presentIdentity = (): string => services.productSaveQueueContext()?.identity ?? '';

const tell = (text: string) => (error: unknown) => services.notice(text + errorMessage(error), true);

/** The rows lie where the new products do: what keeps those keeps them too. */
function openStore(): RowStore {
  let opening: Promise<RowStore> | null = null;
  async function open(): Promise<RowStore> {
    await areaReady('new-products');
    const store = window.VarnoOfflineCreate?.indexedStorage<StagedPrintRow>(presentIdentity, databaseName);
    if (!store) throw new Error('手机不能保留待打印的价签，请刷新页面后重试');
    return store;
  }
  const ready = (): Promise<RowStore> => {
    // The promise itself is kept, so calls that come while the store opens share one opening. A
    // failure clears it before it is thrown on; the next list or transaction then opens anew
    // instead of getting the old error again.
    opening ??= open().catch((error: unknown) => {
      opening = null;
      throw error;
    });
    return opening;
  };
  return {
    list: async () => (await ready()).list(),
    transaction: async (key, update) => (await ready()).transaction(key, update),
  };
}

/** Follows who works here: each sees his own labels. */
function followIdentity(change: () => void): void {
  // Null differs even from the empty identity of a page without a context, so the first look calls
  // change in either case.
  let seen: string | null = null;
  const look = (): void => {
    const identity = presentIdentity();
    if (identity === seen) return;
    seen = identity;
    change();
  };
  const timer = setInterval(look, betweenLooksMs);
  window.addEventListener('pagehide', () => clearInterval(timer));
  document.addEventListener(databaseChangeEvent, look);
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) look();
  });
  look();
}

/** The labels of saves that the phone had kept. */
function install(): void {
  if (!isAndroidApp()) return;
  const outbox = createOutbox({
    store: openStore(),
    context: () => services.productSaveQueueContext(),
    print: printStagedLabel,
    whenReady: whenPrinterReady,
    // The panel is declared below, since it needs the outbox. The arrow reads it only when a
    // change comes, which must not happen before createOutbox has returned.
    onChange: () => panel.refresh(),
    onError: tell('打印记录处理失败：'),
  });
  const panel = buildOutboxPanel(outbox, presentIdentity);
  // Taken off the outbox, these run without it as their receiver, so they can't rely on "this".
  const { register, complete, enqueue, hasPendingOutput } = outbox;
  window.VarnoStagedPrintOutbox = { register, complete, enqueue, resume, hasPendingOutput, refresh: panel.refresh };
  // The first call comes at once, from within followIdentity: the panel has to exist by now.
  followIdentity(() => {
    panel.close();
    panel.refresh().catch(tell('待打印记录没有更新：'));
    // They only take up room.
    if (presentIdentity()) outbox.forget(new Date(Date.now() - keptMs)).catch(() => {});
  });
}

/** What was printed here leaves the list of the shop's computer. */
function publishSaveRoute(): void {
  if (!isAndroidApp()) return;
  let lastTold = '';
  /** The same failure comes back with every attempt. */
  const tellOnce = (error: unknown): void => {
    const message = errorMessage(error);
    // The timer retries every 15 seconds, so one lasting failure would otherwise give four notices
    // a minute. Only the last message is compared: A, A, B, A gives three notices.
    if (message === lastTold) return;
    lastTold = message;
    services.notice(`商品已保存；电脑待打印状态尚未同步：${message}`, true);
  };
  const route: BluetoothSaveRoute = {
    // A failure ends here as a notice and the caller gets undefined, not a rejection, because the
    // product is saved by then.
    saved: (save, reply) => clearPrinted(save, reply).catch(tellOnce),
    retryPending: clearPending,
  };
  const retry = (): void => {
    if (!document.hidden) route.retryPending().catch(tellOnce);
  };
  forgetCleared();
  const timer = setInterval(retry, betweenRetriesMs);
  window.addEventListener('pagehide', () => clearInterval(timer));
  window.addEventListener('online', retry);
  window.VarnoBluetoothSaveRoute = route;
}

declare global {
  interface Window {
    VarnoStagedPrint?: { createOutbox: typeof createOutbox; install: typeof install };
  }
}

export function startOutbox(): void {
  window.VarnoStagedPrint = { createOutbox, install };
  install();
  publishSaveRoute();
}
