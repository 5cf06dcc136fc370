/*
 * Shows the settings dialog and reads the shift, the register and the receipts anew behind it.
 * Each opening puts a fresh task object into the shared checkout state, and an answer counts only
 * while that same object is there, the dialog is open and the till is unchanged. Closing clears
 * the task, which makes late answers worthless. The button that closes a shift is held separately,
 * through a variable of this module, until the latest reading has ended.
 */
import { isAbortError } from '../../core/connection-errors';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { setWorking } from '../../ui/working-button';
import { renderCatalogStatus } from '../catalogue/status';
import { renderShiftReceipts } from '../ledger/receipt-list';
import { reconcileServerReceipts } from '../ledger/reconciling';
import { checkoutScopeToken, holdTill } from '../session/scope';
import { loadMobileRegister, loadShiftContext } from '../shifts/shift-context';
import { checkout } from '../state';

const dialogElement = (): HTMLDialogElement | null => $<HTMLDialogElement>('#outageSettingsDialog');
const failureClass = 'outage-settings-refresh-error';
const failureText = '班次和收银记录没有全部更新，请检查网络后重新打开设置。';

/** Done when what it shows has been read anew. */
export function openOutageSettings(): Promise<void> | undefined {
  const dialog = dialogElement();
  if (!dialog) return Promise.resolve();
  // A second press starts nothing: it gets the running refresh, or undefined once that has ended.
  if (dialog.open) return checkout.settingsRefreshTask?.promise;
  for (const section of dialog.querySelectorAll<HTMLDetailsElement>('details.outage-settings-section')) {
    section.open = section.id === 'outageRecentReceipts';
  }
  dialog.querySelector(`.${failureClass}`)?.remove();
  renderCatalogStatus();
  dialog.showModal();
  dialog.querySelector('.outage-settings-body')?.scrollTo({ top: 0, behavior: 'instant' });
  // The object is stored before it has a promise, because the refresh recognises its own opening
  // by this object's identity.
  const task: NonNullable<typeof checkout.settingsRefreshTask> = {};
  checkout.settingsRefreshTask = task;
  const isSameTill = holdTill();
  const isWanted = (): boolean => checkout.settingsRefreshTask === task && dialog.open && isSameTill();
  task.promise = refreshDespiteRenewal(dialog, isWanted).finally(() => {
    // An earlier opening may end late, and must leave the task of a later one alone.
    if (checkout.settingsRefreshTask === task) checkout.settingsRefreshTask = null;
  });
  return task.promise;
}

/** A new authorization drops what was asked under the old one, and nobody else would ask again. */
async function refreshDespiteRenewal(dialog: HTMLDialogElement, isWanted: CurrencyTest): Promise<void> {
  let token: string;
  // A round whose token has changed is repeated as long as the dialog is still wanted; with an
  // unchanged token one round is enough.
  do {
    token = checkoutScopeToken();
    await refresh(dialog, () => isWanted() && token === checkoutScopeToken());
  } while (isWanted() && token !== checkoutScopeToken());
}

async function refresh(dialog: HTMLDialogElement, isCurrent: () => boolean): Promise<void> {
  // The dialog shows first.
  await Promise.resolve();
  if (!isCurrent()) return;
  try {
    // The list is drawn only after all three have succeeded. The first failure skips it and leads
    // to the note.
    await Promise.all([reconcileServerReceipts(isCurrent), loadMobileRegister(isCurrent), readShift(isCurrent)]);
    if (isCurrent()) await renderShiftReceipts(isCurrent);
  } catch (error) {
    if (!isAbortError(error) && isCurrent()) tellFailure(dialog);
  }
}

/** Whoever closed the settings and opened them again waits for what was asked last. */
let holdsClosing: CurrencyTest | null = null;

/** Until then the cash that is proposed may lack the latest sales, and would be stored as counted. */
async function readShift(isCurrent: CurrencyTest): Promise<void> {
  const key = $<HTMLButtonElement>('#outageShiftCloseForm button');
  // A disabled button that no reading holds was disabled by something else, which must also enable
  // it again. If a reading holds it, the newer one takes the hold over.
  const isBeingClosed = key?.disabled === true && !holdsClosing;
  if (!isBeingClosed) {
    holdsClosing = isCurrent;
    setWorking(key, true);
  }
  try {
    await loadShiftContext(isCurrent);
  } finally {
    // With two readings under way, only the one that took the hold last releases the button,
    // whichever ends first.
    if (holdsClosing === isCurrent) {
      holdsClosing = null;
      setWorking(key, false);
    }
  }
}

function tellFailure(dialog: HTMLDialogElement): void {
  const note = document.createElement('p');
  note.className = failureClass;
  note.role = 'alert';
  note.textContent = failureText;
  dialog.querySelector('.outage-settings-body')?.prepend(note);
}

export function closeOutageSettings(): void {
  // Cleared here because the dialog's close event comes only later.
  checkout.settingsRefreshTask = null;
  const dialog = dialogElement();
  if (dialog?.open) dialog.close();
}

export function bindSettings(): void {
  const dialog = dialogElement();
  $('#openOutageSettings')?.addEventListener('click', () => void openOutageSettings());
  $('#closeOutageSettings')?.addEventListener('click', closeOutageSettings);
  $('#returnFromOutageSettings')?.addEventListener('click', () => {
    closeOutageSettings();
    window.OutageCheckout?.close();
  });
  dialog?.addEventListener('close', () => {
    // This also catches closings that bypass the function above, such as the Escape key.
    checkout.settingsRefreshTask = null;
  });
  dialog?.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as its target; one on its content has an inner
    // element.
    if (target === dialog) closeOutageSettings();
  });
}
