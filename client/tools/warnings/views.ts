/*
 * Switches between the views of the page, marking the chosen tab and hiding the other panels.
 * Showing a view also refreshes what it depends on: the date limits or the author's list.
 */
import { limitDates } from './date-limits';
import { loadOwnReports } from './own-reports';

const tabs = (): NodeListOf<HTMLElement> => document.querySelectorAll<HTMLElement>('[data-risk-view]');

export function showRiskView(view = ''): void {
  // A name that no tab has changes nothing; otherwise all panels would be hidden.
  if (![...tabs()].some(({ dataset }) => dataset.riskView === view)) return;
  for (const tab of tabs()) {
    tab.classList.toggle('active', tab.dataset.riskView === view);
    tab.ariaPressed = String(tab.dataset.riskView === view);
  }
  for (const panel of document.querySelectorAll<HTMLElement>('[data-risk-panel]'))
    panel.hidden = panel.dataset.riskPanel !== view;
  if (view === 'submit') limitDates();
  if (view === 'mine') void loadOwnReports();
}

export function followViews(): void {
  for (const tab of tabs()) tab.addEventListener('click', () => showRiskView(tab.dataset.riskView));
}
