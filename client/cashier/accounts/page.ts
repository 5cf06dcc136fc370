import { $ } from '../../core/dom';
import { bindCashFloat } from './cash-float';
import { bindDayRecords } from './day-records';
import { bindCashierForm, openCashierForm } from './editing';
import { bindHandOver, openHandOver } from './handing-over';
import { findCashier, loadList, presentList } from './list';
import { bindPaymentChoice } from './payment-choice';

/** Opens with the form when there is nobody yet: without a cashier nothing can be sold. */
export async function loadCashiers(): Promise<void> {
  await loadList();
  const isShown = $('#legacyCashiers')?.checkVisibility() === true;
  if (isShown && presentList()?.items.length === 0) openCashierForm(null);
}

export function bindCashierPage(): void {
  bindCashierForm();
  bindHandOver();
  bindCashFloat();
  bindPaymentChoice();
  bindDayRecords();
  $('#addCashier')?.addEventListener('click', () => openCashierForm(null));
  $('#cashierList')?.addEventListener('click', ({ target }) => {
    const key = target instanceof Element ? target.closest('button') : null;
    const { editCashier, handOver, readCashiers } = key?.dataset ?? {};
    const cashier = findCashier(editCashier ?? handOver);
    if (readCashiers !== undefined) void loadList();
    else if (cashier && editCashier) openCashierForm(cashier);
    else if (cashier) openHandOver(cashier);
  });
}
