/*
 * Puts a button and a status line into the storage panel that ask the controlling worker to remove
 * old program caches, and tells its reply in words. The page deletes nothing itself.
 */
import type { ProgramCacheCleanup } from '../../../contract/release';
import { $ } from '../../core/dom';
import { askForPruning } from './workers';

/** In the phone app, whose pages come from the phone itself: only there does the worker clean up when it is asked. */
export function mountProgramCachePrune(): void {
  const panel = $('#storageSpacePanel');
  const isPhoneApp = Boolean(window.VarnoAndroid) && location.hostname === '127.0.0.1';
  // The id keeps repeated mounting from adding a second button.
  if (!isPhoneApp || !panel || $('#varnoPruneProgramCache')) return;
  const button = document.createElement('button');
  button.type = 'button';
  button.id = 'varnoPruneProgramCache';
  button.className = 'key secondary';
  button.textContent = '清理旧版界面缓存';
  const status = document.createElement('p');
  status.className = 'storage-status';
  status.role = 'status';
  const footer = panel.querySelector(':scope > footer');
  // Both go before the same footer, so the button stays above its status; without a footer they
  // are appended.
  for (const element of [button, status]) panel.insertBefore(element, footer);
  button.addEventListener('click', () => void prune(button, (text) => status.replaceChildren(text)));
}

async function prune(button: HTMLButtonElement, tell: (text: string) => void): Promise<void> {
  const worker = navigator.serviceWorker?.controller;
  if (!worker) return tell('离线资源尚未就绪，请重新打开柏砚后再试。');
  button.disabled = true;
  tell('正在核对当前版本并清理旧界面资源…');
  try {
    tell(outcomeText(await askForPruning(worker)));
  } catch {
    tell('尚未完成清理。');
  } finally {
    button.disabled = false;
  }
}

function outcomeText(reply: ProgramCacheCleanup | null): string {
  // No answer in time doesn't mean failure: the worker may still be busy, so the text suggests
  // looking again later.
  if (!reply) return '核对还未完成，稍后刷新占用查看。';
  if (!reply.ok) return reply.reason || '尚未完成清理。';
  return reply.deleted_caches
    ? `已清理 ${reply.deleted_caches} 份旧界面缓存，请刷新占用查看。`
    : '没有可清理的旧界面缓存。';
}
