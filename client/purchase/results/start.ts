import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { provide, services } from '../../core/services';
import { initialThreshold, metrics, parseThreshold, qualifies } from '../results-window/reference-cost';
import { followChangedProducts } from './changed-products';
import { loadPromotionCombos, startPromotionCombos } from './combos';
import { commit, startReferenceFilter } from './filter';
import { loadRuns } from './history';
import { loadResults } from './loading';
import { loadResultRuns, selectRun } from './runs';

/** The purchase analysis: one wholesaler's offers beside the shop's own products. */
export function startResults(): void {
  window.VarnoPurchaseReferenceCost = { metrics, qualifies, parseThreshold, initialThreshold, commit };
  provide({ loadResultRuns, loadResults, loadRuns, loadPromotionCombos });
  startReferenceFilter();
  startPromotionCombos();
  startControls();
  followChangedProducts();
  withMarkup('settings', startHistory);
}

function reload(): void {
  services.loadResults().catch((error: unknown) => {
    services.notice(`没有读到采购分析：${connectionErrorText(error)}`, true);
  });
}

function startControls(): void {
  const select = $<HTMLSelectElement>('#resultRunSelect');
  select?.addEventListener('change', () => {
    selectRun(select.value || null);
    reload();
  });
  $('#purchaseResultsForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    reload();
  });
}

function startHistory(): void {
  $('#refreshRunHistory')?.addEventListener('click', () => {
    services.loadRuns().catch((error: unknown) => services.notice(connectionErrorText(error), true));
  });
}
