/*
 * Carries the ticked scheme into `state`, marks the cards and redraws what depends on it. The
 * results stay, so the amount of another scheme shows without a new calculation.
 */
import { html, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { renderSalaryBaselineSelector } from './baseline';
import { renderSelectedSalaryResult, selectedSalaryScheme } from './selected';

const warningClass = 'salary-method-change-warning';

/** Begins anew with the ticked way: where it goes on from and whether it may differ from the last one is asked again. */
export function renderSalarySchemeSelection(): void {
  // Comes first, because the marks and both renderings below read the scheme from `state`.
  state.salaryScheme = selectedSalaryScheme();
  state.salarySeedPeriod = '';
  state.salarySchemeChangeConfirmed = false;
  const lastMethod = state.salaryPreviousRecord?.calculation_method;
  for (const card of document.querySelectorAll<HTMLElement>('[data-salary-scheme]')) {
    const { salaryScheme: scheme } = card.dataset;
    const isTicked = scheme === state.salaryScheme;
    card.classList.toggle('selected', isTicked);
    card.classList.toggle('last-used', scheme === lastMethod);
    // Without a last adjustment no card gets the warning.
    markChange(card, isTicked && lastMethod !== undefined && scheme !== lastMethod);
  }
  renderSalaryBaselineSelector();
  renderSelectedSalaryResult();
}

function markChange(card: HTMLElement, isChanged: boolean): void {
  card.classList.toggle('method-changed', isChanged);
  // Runs for unchanged cards too, which takes an earlier warning away.
  setHtml(
    card.querySelector('.salary-scheme-marks'),
    html`${isChanged && html`<span class="${warningClass}">和上次方案不同</span>`}`,
  );
}
