import { $ } from '../../core/dom';
import { isLocked, page } from '../workbench-state/page';
import { shownPage } from './list';

const asking = '#lpAllPending, #lpLoadUpdated, #lpCategoryOpen, #labels [data-label-search-mode]';
const choosing = '#lpSelectAll, #lpSelectNone';

function setOff(selector: string, isOff: boolean): void {
  for (const control of document.querySelectorAll<HTMLButtonElement>(selector)) control.disabled = isOff;
}

/** After every change of the page. */
export function updatePickerControls(): void {
  if (!$('#lpRows')) return;
  const { index, isLast } = shownPage();
  setOff(asking, isLocked());
  setOff(choosing, page.busy || page.products.result === null);
  setOff('#lpPreviousPage', page.busy || index === 0);
  setOff('#lpNextPage', page.busy || isLast);
}
