import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { bindDayRecords } from '../days/records';
import { bindCashFloat } from './cash-float';
import { bindCashierForm, openCashierForm } from './editing';
import { bindHandOver, openHandOver } from './handing-over';
import { findCashier, loadList, presentList, readDayRecords, showsCopyAlone } from './list';
import { bindPaymentChoice } from './payment-choice';

/** What is open below the list shows copies too. */
let hasCopiesOpen = false;

const retryMs = 10_000;
let retry: number | undefined;

const isShown = (): boolean => $('#legacyCashiers')?.checkVisibility() === true;

/** Opens with the form when there is nobody yet: without a cashier nothing can be sold. */
export async function loadCashiers({ isRepeated = false } = {}): Promise<void> {
  window.clearTimeout(retry);
  hasCopiesOpen ||= showsCopyAlone();
  const isAnswered = await loadList({ isRepeated });
  // Where the page is connected nobody tells it when the shop answers again.
  if (!isAnswered) retry = window.setTimeout(() => isShown() && void loadCashiers({ isRepeated: true }), retryMs);
  if (hasCopiesOpen && presentList()) {
    hasCopiesOpen = false;
    readOpenSettings();
  }
  if (isShown() && presentList()?.items.length === 0) openCashierForm(null);
}

/** Their cards read whenever they are opened. */
function readOpenSettings(): void {
  for (const card of document.querySelectorAll('#legacyCashiers .account-action-details[open]')) {
    card.dispatchEvent(new Event('toggle'));
  }
}

/** Says itself when there is no way to the shop. */
async function reconnect({ currentTarget }: Event): Promise<void> {
  const key = currentTarget instanceof HTMLButtonElement ? currentTarget : null;
  setWorking(key, true);
  await services.retryCurrentDatabaseBackup();
  await loadCashiers();
  setWorking(key, false);
}

/** The shop is there, or it is another one. */
function followConnection(): void {
  if (!presentList() && isShown()) void loadCashiers();
}

export function bindCashierPage(): void {
  bindCashierForm();
  bindHandOver();
  bindCashFloat();
  bindPaymentChoice();
  bindDayRecords(() => void readDayRecords());
  window.addEventListener('varno:catalog-connected', followConnection);
  $('#reconnectCashiers')?.addEventListener('click', (event) => void reconnect(event));
  $('#addCashier')?.addEventListener('click', () => openCashierForm(null));
  $('#cashierList')?.addEventListener('click', ({ target }) => {
    const key = target instanceof Element ? target.closest('button') : null;
    const { editCashier, handOver, readCashiers } = key?.dataset ?? {};
    const cashier = findCashier(editCashier ?? handOver);
    if (readCashiers !== undefined) void loadCashiers();
    else if (cashier && editCashier) openCashierForm(cashier);
    else if (cashier) openHandOver(cashier);
  });
}
