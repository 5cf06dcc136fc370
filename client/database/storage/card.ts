/*
 * Mounts the storage card next to the card of the databases, in one of two forms. On the phone the
 * report unfolds within the page; on a computer it opens in a dialog, and only for the owner of
 * the computer that serves the page. `showStorageCard` may be called repeatedly as the access
 * changes: it mounts once and afterwards only adjusts what is visible.
 */
import { $, type Markup, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { isServedByHostOf, ownsDatabase } from '../../core/sessions/database-route';
import { state } from '../../core/state';
import { isActiveResource } from '../chosen/mode';
import { makeStorageCollapsible } from './collapsible';
import { computerCard, computerDialog, confirmationDialog, phoneCard, storageTitle } from './markup';
import { StoragePanel } from './panel';
import { relabelStoragePaths } from './path-names';

/**
 * Looked up each time, since finding it is also the sign that the card is already mounted.
 */
const section = (): HTMLElement | null => $('#accountStorageCard');
/**
 * Unfolds the card of the databases. Set by `mountOnPhone` and dropped after its first use.
 */
let openAccess: (() => void) | undefined;

function build(markup: Markup): HTMLElement {
  const holder = document.createElement('div');
  setHtml(holder, markup);
  // Only the first element of the markup is used; anything beside it is lost.
  const [element] = holder.children;
  if (!(element instanceof HTMLElement)) throw new Error('There is nothing to build.');
  return element;
}

function buildConfirmation(): HTMLDialogElement {
  const dialog = build(confirmationDialog);
  document.body.append(dialog);
  return dialog as HTMLDialogElement;
}

/** The server reports on its own computer, to whom that computer belongs: for everybody else there is nothing to open. */
function isOwnComputer(): boolean {
  const access = state.databaseAccess;
  const id = String(access?.local_resource_id ?? '');
  return isServedByHostOf(id, access) && ownsDatabase(id, access);
}

/** Then the card of the databases is what one comes for: it says why there is none, and takes the owner's code. */
function hasNoDatabase(): boolean {
  const access = state.databaseAccess;
  // While the access is still null the answer is no, so the single unfolding isn't spent before
  // anything is known. An access without a list of resources does count as having none.
  return access !== null && !access.resources?.some(isActiveResource);
}

export function showStorageCard(): void {
  const card = $('#databaseAccessCard');
  if (isAndroidApp()) {
    if (card && !section()) mountOnPhone(card);
    if (hasNoDatabase()) {
      openAccess?.();
      // Once: whoever closes it has seen it.
      openAccess = undefined;
    }
    return;
  }
  const isShown = isOwnComputer();
  if (card && isShown && !section()) mountOnComputer(card);
  const mounted = section();
  // Hidden and not removed, so the panel and its listeners survive when the owner's access comes
  // back.
  if (mounted) mounted.hidden = !isShown;
}

function mountOnPhone(card: HTMLElement): void {
  card.classList.remove('account-action-expanded');
  const [header, body] = [card.querySelector('header'), $('#databaseAccessBody')];
  const tools = header?.querySelector('.account-summary-tools');
  if (header && body && tools)
    openAccess = makeStorageCollapsible({ header, body, label: '连接商品数据库', place: tools });

  const mounted = build(phoneCard);
  card.after(mounted);
  // Relies on the order in the markup: the heading first, then the panel.
  const [heading, panel] = mounted.children;
  const place = heading?.querySelector('.account-summary-tools');
  if (!(heading instanceof HTMLElement && panel instanceof HTMLElement && place)) return;
  const report = new StoragePanel(panel, buildConfirmation());
  // The report is read when the card is unfolded, not when it is mounted.
  const onExpand = (): void => void report.refreshStorageReport();
  makeStorageCollapsible({ header: heading, body: panel, label: storageTitle, place, onExpand });
  relabelStoragePaths();
}

function mountOnComputer(card: HTMLElement): void {
  const mounted = build(computerCard);
  const dialog = build(computerDialog) as HTMLDialogElement;
  card.after(mounted);
  document.body.append(dialog);
  const report = new StoragePanel(dialog, buildConfirmation());
  report.keepOpenWhileBusy(dialog);
  dialog.querySelector('[data-storage="close"]')?.addEventListener('click', () => dialog.close());
  mounted.querySelector('[data-storage="open"]')?.addEventListener('click', () => {
    // `showModal` can throw on a dialog that is already open, while the report is refreshed in
    // either case.
    if (!dialog.open) dialog.showModal();
    void report.refreshStorageReport();
  });
}
