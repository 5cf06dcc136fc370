/*
 * Sets the purchase analysis going: it publishes the reference cost functions on `window`,
 * registers the loaders with `provide` and starts the controls. A changed run or a submitted form
 * ends in `reload`, which calls the loaders through `services`: first the list of runs if none is
 * chosen, then the results.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { initialThreshold, metrics, parseThreshold, qualifies } from '../results-offers/reference-cost';
import { followChangedProducts } from './changed-products';
import { loadPromotionCombos, startPromotionCombos } from './combos';
import { commit, startReferenceFilter } from './filter';
import { loadRuns } from './history';
import { loadResults, tellUnread } from './loading';
import { loadResultRuns, selectRun } from './runs';

/** The purchase analysis: one wholesaler's offers beside the shop's own products. */
export function startResults(): void {
  window.VarnoPurchaseReferenceCost = { metrics, qualifies, parseThreshold, initialThreshold, commit };
  // The list is registered in its wrapped form, so callers through `services` have a failure
  // passed to `tellUnread` too.
  provide({ loadResultRuns: readRuns, loadResults, loadRuns, loadPromotionCombos });
  startReferenceFilter();
  startPromotionCombos();
  startControls();
  followChangedProducts();
  withMarkup('settings', startHistory);
}

/** Without the list nobody asks for prices, and the table would wait for them for ever. */
async function readRuns(): Promise<void> {
  try {
    await loadResultRuns();
  } catch (error) {
    tellUnread(error);
    // Thrown on, so that `reload` skips the results and shows its notice.
    throw error;
  }
}

async function reload(): Promise<void> {
  try {
    // There may be one by now, or a network again.
    if (!state.selectedRun) await services.loadResultRuns();
    await services.loadResults();
  } catch (error) {
    services.notice(`没有读到采购分析：${connectionErrorText(error)}`, true);
  }
}

function startControls(): void {
  const select = $<HTMLSelectElement>('#resultRunSelect');
  select?.addEventListener('change', () => {
    // The state needs the new run before `reload` looks at it. The placeholder's empty value
    // becomes null, which makes `reload` read the list again.
    selectRun(select.value || null);
    void reload();
  });
  $('#purchaseResultsForm')?.addEventListener('submit', (event) => {
    // Otherwise the browser would send the form itself and leave the page.
    event.preventDefault();
    void reload();
  });
}

function startHistory(): void {
  $('#refreshRunHistory')?.addEventListener('click', () => {
    services.loadRuns().catch(showFailure);
  });
}
