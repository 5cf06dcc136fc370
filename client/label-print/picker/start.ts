/*
 * Connects the picker's parts to the controls of the page and provides the services that draw the
 * list and show what waits for a label. The load keys run their work through `runPageTask`,
 * whereas a changed filter only drops the list, which stays empty until a load is asked for.
 * Elements are looked up once, so the markup must be there before `startPicker` runs; a control
 * that is absent is passed over.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { renderLabelProducts } from '../picker-table/list';
import { startSearchResults } from '../picker-table/search-results';
import { startTableSettings } from '../picker-table/settings-dialog';
import { isWideLayout, wideLayout } from '../workbench-state/layout';
import { runPageTask } from '../workbench-state/tasks';
import { startCategories } from './categories';
import { startChoosing } from './choosing';
import { applyLabelDateRange, chooseWaiting } from './filters';
import { discardProducts, loadLabelProducts, showWaitingProducts } from './loading';
import { startSearch } from './search';

function changeFilter({ target }: Event): void {
  if (target instanceof Element && target.id === 'lpRange') applyLabelDateRange();
  discardProducts();
}

function loadWaiting(): void {
  void runPageTask(() => {
    // Inside the task and before the load, which is meant to ask with these filters.
    chooseWaiting();
    return loadLabelProducts();
  });
}

/** Which products get a label. */
export function startPicker(): void {
  provide({ renderLabelProducts, showWaitingLabels: () => void showWaitingProducts() });
  chooseWaiting();
  startChoosing();
  startSearch();
  startSearchResults();
  startCategories();
  startTableSettings();
  $('#lpAllPending')?.addEventListener('click', loadWaiting);
  $('#lpLoadUpdated')?.addEventListener('click', () => void runPageTask(() => loadLabelProducts()));
  for (const id of ['lpRange', 'lpStart', 'lpEnd', 'lpPendingOnly']) {
    $(`#${id}`)?.addEventListener('change', changeFilter);
  }
  // The table shows the whole list, of which a narrow window has read a part.
  wideLayout().addEventListener('change', () => {
    // Drawn at once from the rows at hand, whichever way the width changed; only a wider window
    // then has more to read.
    renderLabelProducts();
    if (isWideLayout()) void showWaitingProducts();
  });
  renderLabelProducts();
}
