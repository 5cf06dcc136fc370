import { connectionErrorText } from '../../core/connection-errors';
import { $, html, setHtml } from '../../core/dom';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { draftScopeKey, isWaitingDraft } from '../drafts/store';
import { renderOfflineBar } from '../offline-bar/bar';
import { leaseVerified } from './access';
import { draftRow } from './rows';

/** In the settings, below the phone's copy: the changes that it keeps, and what can be done with them. */

/** Whose changes the open list shows; empty while it is closed. */
let openFor = '';
let isBusy = false;

const panel = (): HTMLElement | null => $('#offlineProductSyncPanel');

export const isSyncBusy = (): boolean => isBusy;
export const isListOpen = (): boolean => openFor !== '';

/** In the list's status line; where the list has closed, as with its last change, in a notice. */
export function say(text: string, isError = false): void {
  $('#offlineProductSyncStatus')?.replaceChildren(text);
  if (!openFor) services.notice(text, isError);
}

/** What is only said while the list is open. */
export function sayMeanwhile(text: string): void {
  $('#offlineProductSyncStatus')?.replaceChildren(text);
}

function closeList(): void {
  openFor = '';
  panel()?.toggleAttribute('hidden', true);
  $('#offlineProductSyncItems')?.replaceChildren();
}

function drawToggle(total: number): void {
  if (total === 0 || openFor !== draftScopeKey()) closeList();
  const toggle = $('#openOfflineProductDrafts');
  toggle?.querySelector('span')?.replaceChildren(total > 0 ? `查看 ${total} 个修改` : '');
  toggle?.querySelector('i')?.replaceChildren(openFor ? '▴' : '▾');
  toggle?.setAttribute('aria-expanded', String(openFor !== ''));
  toggle?.classList.toggle('hidden', total === 0);
}

function drawRows(drafts: readonly OfflineProductDraft[]): void {
  const lists = services.offlineProductDraftContext({ preview: true })?.metadata ?? null;
  setHtml($('#offlineProductSyncItems'), html`${drafts.map((draft) => draftRow(draft, lists, isBusy))}`);
}

function summaryOf(drafts: readonly OfflineProductDraft[]): string {
  const pending = drafts.filter(({ status }) => status === 'pending').length;
  const attention = drafts.length - pending;
  return [pending > 0 && `待同步 ${pending} 件`, attention > 0 && `待处理 ${attention} 件`].filter(Boolean).join(' · ');
}

function drawCard(): OfflineProductDraft[] {
  const card = $('#offlineProductDraftsCard');
  const summary = $('#offlineProductDraftsSummary');
  if (!card || !summary) return [];
  try {
    const drafts = services.offlineProductDrafts();
    const waiting = drafts.filter(isWaitingDraft);
    card.classList.toggle('hidden', waiting.length === 0);
    summary.replaceChildren(summaryOf(waiting));
    drawToggle(waiting.length);
    if (openFor) drawRows(waiting);
    return drafts;
  } catch (error) {
    card.classList.remove('hidden');
    drawToggle(0);
    summary.replaceChildren(`手机上的修改读不出来：${connectionErrorText(error)}`);
    return [];
  }
}

/** Answers all changes that the phone keeps, also those that are done. */
export function renderOfflineProductDraftCard(): OfflineProductDraft[] {
  renderOfflineBar();
  // With each connection comes a new lease, which the phone is just verifying: the open list stays meanwhile.
  if (!state.pendingLeaseVerification || services.offlineProductDraftScope()) return drawCard();
  void leaseVerified().then(drawCard);
  return [];
}

export async function openOfflineProductSyncDialog(press?: Event): Promise<void> {
  const isOwnPress = press !== undefined && press.currentTarget === $('#openOfflineProductDrafts');
  if (isOwnPress && openFor) return closeOfflineProductSyncPanel();
  if (!isOwnPress) {
    const settings = services.openManagement('system').catch(() => {
      // The list is there all the same.
    });
    if (!panel()) await settings;
  }
  await leaseVerified();
  const waiting = renderOfflineProductDraftCard().filter(isWaitingDraft);
  if (waiting.length === 0) return;
  openFor = draftScopeKey();
  sayMeanwhile('请逐个核对，再同步到商品数据库。');
  panel()?.toggleAttribute('hidden', false);
  drawToggle(waiting.length);
  drawRows(waiting);
  if (!isOwnPress) panel()?.scrollIntoView({ block: 'start' });
}

export function closeOfflineProductSyncPanel(): void {
  closeList();
  renderOfflineProductDraftCard();
}

/** One thing at a time: the keys of all rows rest until it has ended. */
export async function whileBusy(run: () => Promise<void>): Promise<void> {
  isBusy = true;
  renderOfflineProductDraftCard();
  try {
    await run();
  } finally {
    isBusy = false;
    renderOfflineProductDraftCard();
  }
}
