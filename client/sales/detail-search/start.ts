import { $ } from '../../core/dom';
import { addDetailSearch, chooseSearchMode, followSearchText } from './chosen-mode';
import { barcodeKey, cameraKey, renderSearchKeys } from './keys';
import { normalizeSearchMethods } from './methods';
import { readSearchSettings, renderSearchSettings } from './settings';

/** Enter searches as before: the browser would press the first key, which may stand for another way to search. */
function searchByEnter(event: KeyboardEvent): void {
  if (event.key !== 'Enter' || event.isComposing) return;
  event.preventDefault();
  followSearchText();
  $<HTMLFormElement>('#salesDetailsFilters')?.requestSubmit();
}

/** What the search of the details looks for. Binds what the page shows of it; runs once, when the markup is there. */
export function startDetailSearch(): void {
  window.VarnoDetailSearch = {
    normalize: normalizeSearchMethods,
    renderSettings: renderSearchSettings,
    readSettings: readSearchSettings,
    render: renderSearchKeys,
    choose: chooseSearchMode,
    query: addDetailSearch,
  };
  // Before the page searches or opens the camera.
  for (const key of [barcodeKey(), cameraKey()]) {
    key?.addEventListener('click', () => chooseSearchMode('barcode'), { capture: true });
  }
  $('#salesDetailsProductSearch')?.addEventListener('keydown', searchByEnter);
  $('#resetSalesDetailsSearchMethods')?.addEventListener('click', () => {
    renderSearchSettings(normalizeSearchMethods());
  });
}
