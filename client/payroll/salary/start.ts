/*
 * Ties the controls of the salary form to what must happen when they change. The results live in
 * shared state: a typed amount, another end month or another scheme sets them to null, while a
 * chosen presentismo or baseline period reckons anew at once. `startSalaryCalculator` binds the
 * listeners first and draws the preview and the scheme selection last.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { everyMidnight } from '../../ui/dates/midnight';
import { bringOutcomeIntoView, calculateSalary, recalculateSalary } from './calculating';
import { followSalaryMonth, initializeSalaryMonthControls, renderSalaryPresentismoPreview } from './form';
import { bindSalaryHelp } from './help';
import { bindSalarySchemeChange } from './scheme-change';
import { renderSelectedSalaryResult } from './selected';
import { renderSalarySchemeSelection } from './selection';

/** What has been reckoned no longer belongs to what the form says. */
function dropResults(): void {
  // The rendering gets no argument, so the state has to be cleared before it is called.
  state.salaryResults = null;
  renderSelectedSalaryResult();
}

function onSalaryTyped(): void {
  renderSalaryPresentismoPreview();
  dropResults();
}

function onPresentismoChosen(): void {
  renderSalaryPresentismoPreview();
  try {
    recalculateSalary();
  } catch {
    // What is still missing is said when the owner reckons.
  }
}

function onBaselineChosen({ target }: Event): void {
  // Stored before the reckoning, which gets no argument either. A target that is no select counts
  // as an empty choice, and after an empty choice the outcome isn't brought into view.
  state.salarySeedPeriod = target instanceof HTMLSelectElement ? target.value : '';
  try {
    recalculateSalary();
    if (state.salarySeedPeriod) bringOutcomeIntoView();
  } catch (error) {
    services.notice(error instanceof Error ? error.message : String(error), true);
  }
}

/** What a wage must become after months of rising prices. */
export function startSalaryCalculator(): void {
  $('#salaryCalculatorForm')?.addEventListener('submit', (event) => void calculateSalary(event));
  $('#salaryAmount')?.addEventListener('input', onSalaryTyped);
  $('#salaryEndMonth')?.addEventListener('change', dropResults);
  $('#salaryPresentismoPercent')?.addEventListener('change', onPresentismoChosen);
  $('#salaryBaselinePeriod')?.addEventListener('change', onBaselineChosen);
  for (const choice of document.querySelectorAll('input[name="salaryScheme"]'))
    choice.addEventListener('change', () => {
      state.salaryResults = null;
      renderSalarySchemeSelection();
    });
  bindSalarySchemeChange(calculateSalary);
  bindSalaryHelp();
  initializeSalaryMonthControls();
  everyMidnight(followSalaryMonth);
  renderSalaryPresentismoPreview();
  renderSalarySchemeSelection();
}
