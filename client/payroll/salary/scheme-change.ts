/*
 * Holds a calculation back until the owner agrees to a scheme other than that of the last
 * adjustment. `calculateSalary` sets `salaryPendingCalculation` and opens the dialog; confirming
 * records the agreement and goes on, while closing drops the waiting calculation. The agreement
 * holds until the scheme selection is drawn anew.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { methodLabel, salaryMethodLabels } from '../salary-schemes/words';
import { selectedSalaryScheme } from './selected';

/** Wages that are raised by one index now and by another one next time drift apart: the owner should know. */

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#salarySchemeChangeDialog');
const agreement = (): HTMLInputElement | null => $<HTMLInputElement>('#salarySchemeChangeAgree');

export function salarySchemeChangeRequired(): boolean {
  const { salaryPreviousRecord, salarySchemeChangeConfirmed } = state;
  // A first adjustment has nothing to differ from, and one agreement is enough.
  if (!salaryPreviousRecord || salarySchemeChangeConfirmed) return false;
  return selectedSalaryScheme() !== salaryPreviousRecord.calculation_method;
}

export function openSalarySchemeChange(): void {
  const before = state.salaryPreviousRecord ? methodLabel(state.salaryPreviousRecord) : '其他方案';
  const now = salaryMethodLabels[selectedSalaryScheme()];
  setOptionalTextContent('salarySchemeChangeMessage', `上次调薪用的是“${before}”，这次选的是“${now}”。`);
  const box = agreement();
  // An earlier tick must not answer the new question. Setting `checked` from code fires no change
  // event, hence the call that follows.
  if (box) box.checked = false;
  renderAgreement();
  dialog()?.showModal();
}

export function closeSalarySchemeChange(): void {
  state.salaryPendingCalculation = false;
  dialog()?.close();
}

function renderAgreement(): void {
  const confirm = $<HTMLButtonElement>('#confirmSalarySchemeChange');
  if (confirm) confirm.disabled = !agreement()?.checked;
}

/** `goOn` continues the calculation that has waited for the answer. */
export function bindSalarySchemeChange(goOn: () => unknown): void {
  agreement()?.addEventListener('change', renderAgreement);
  $('#confirmSalarySchemeChange')?.addEventListener('click', () => {
    if (!agreement()?.checked) return;
    // Read before closing, which clears it.
    const isWaiting = state.salaryPendingCalculation;
    closeSalarySchemeChange();
    // Has to be set before `goOn`, or the calculation would ask the same question again.
    state.salarySchemeChangeConfirmed = true;
    if (isWaiting) goOn();
  });
  for (const id of ['closeSalarySchemeChange', 'cancelSalarySchemeChange'])
    $(`#${id}`)?.addEventListener('click', closeSalarySchemeChange);
  dialog()?.addEventListener('click', ({ target }) => {
    // The target is the dialog itself when the backdrop is pressed.
    if (target === dialog()) closeSalarySchemeChange();
  });
  // By the Escape or back key
  dialog()?.addEventListener('cancel', () => {
    // The browser closes the dialog by itself here, so the flag is what remains to clear.
    state.salaryPendingCalculation = false;
  });
}
