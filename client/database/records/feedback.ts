import type { NetworkInfo } from '../../core/host/bridges';
import { isPageVisible } from '../page-facts';
import type { ConnectionFeedback } from '../services';

const dialogId = 'databaseConnectionDialog';
/** Whatever else asks for the user's attention goes before waiting. */
const blockingSurface = `dialog[open]:not(#${dialogId})`;
export const backupOpeningEvent = 'lumatradatabasebackupopening';

function browserNetwork({ navigator }: Window): { transport: string; online: boolean } {
  const connection: unknown = Reflect.get(navigator, 'connection');
  const type: unknown = typeof connection === 'object' && connection ? Reflect.get(connection, 'type') : '';
  const isKnown = type === 'wifi' || type === 'cellular' || type === 'ethernet';
  return { transport: isKnown ? type : 'unknown', online: navigator.onLine };
}

/** The phone app's own report, or as much as the browser knows. */
export function networkState(page: Window): unknown {
  try {
    const bridge = page.VarnoAndroid;
    const report: Partial<NetworkInfo> | null = JSON.parse(bridge?.getNetworkInfo?.() ?? 'null');
    if (report?.transport) {
      // The phone tells the name of its Wi-Fi only to an app that may know it.
      if (report.permission === 'prompt' && !report.ssid) bridge?.requestNetworkPermission?.();
      return report;
    }
  } catch {
    // An app that can't tell is as good as none.
  }
  return browserNetwork(page);
}

const isWanted = ({ enabled, backupInUse }: ConnectionFeedback): boolean =>
  enabled && !backupInUse && isPageVisible() && !document.querySelector(blockingSurface);

function showConnecting(dialog: HTMLDialogElement): void {
  dialog.dataset.state = 'pending';
  dialog.querySelector('h2')?.replaceChildren('正在连接数据库');
  dialog.querySelector('p')?.replaceChildren('请稍等，正在确认数据库连接…');
  dialog.querySelector('[data-db-close]')?.replaceChildren('暂时关闭');
  const help = dialog.querySelector('ul');
  help?.replaceChildren();
  help?.setAttribute('hidden', '');
  const retry = dialog.querySelector<HTMLButtonElement>('[data-db-retry]');
  if (retry) Object.assign(retry, { hidden: true, disabled: true });
}

/**
 * The dialog for who wants to watch the page connect. It never opens by itself and goes when the attempt ends; when that
 * left no connection, `explainFailure` has the next word.
 */
export function startDatabaseFeedback(explainFailure: (feedback: ConnectionFeedback) => void = () => {}): void {
  const dialog = document.querySelector<HTMLDialogElement>(`dialog#${dialogId}`);
  let last: ConnectionFeedback | null = null;

  const close = (): boolean => {
    const wasOpen = dialog?.open === true;
    if (wasOpen) dialog.close();
    return wasOpen;
  };
  const follow = (wasWatched: boolean): void => {
    if (wasWatched && last && !last.pending && last.failed && isWanted(last)) explainFailure(last);
  };

  window.VarnoDatabaseFeedback = {
    render(feedback) {
      last = feedback;
      if (!dialog) return;
      if (feedback.pending && isWanted(feedback)) showConnecting(dialog);
      else follow(close());
    },
    open() {
      if (!dialog || dialog.open || !last) return;
      if (last.pending === true && isWanted(last)) dialog.showModal();
      else follow(true);
    },
    networkState,
  };

  dialog?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-db-close]')) close();
  });
  dialog?.addEventListener('cancel', (event) => {
    event.preventDefault();
    close();
  });
  document.addEventListener(backupOpeningEvent, close);
  document.addEventListener('visibilitychange', () => {
    if (!isPageVisible()) close();
  });
}
