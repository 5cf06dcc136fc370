/*
 * Starts the loading of the category list and the form for a new category. The provided
 * loadCatalogFoundation does nothing while a current list has unsaved or unconfirmed work, whereas
 * the refresh button asks first and then loads directly. The list is also loaded once at the
 * start, after everything is connected.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { hasUnsavedCategories, isCategorySaveOpen } from '../settings-categories/panel';
import { isListCurrent } from '../settings-categories/panel-state';
import { standInForTax } from '../settings-taxes/tax-picker';
import { submitCatalogCategoryCreate } from './creation';
import { forgetDeniedCategories, loadCatalogFoundation, taxOfCategory } from './list';

export function startCategoryList(askBeforeLoss: () => Promise<boolean>): void {
  // Open work holds the load back only while its list is current; otherwise the load goes ahead.
  provide({
    // A connection that comes back is no reason to throw away what somebody is sorting.
    loadCatalogFoundation: async () =>
      isListCurrent() && (hasUnsavedCategories() || isCategorySaveOpen()) ? undefined : loadCatalogFoundation(),
  });
  window.addEventListener('varno:catalog-reference-denied', forgetDeniedCategories);
  const refresh = $<HTMLButtonElement>('#refreshCatalogFoundation');
  refresh?.addEventListener('click', async () => {
    if (!(await askBeforeLoss())) return;
    setWorking(refresh, true);
    // Calls the imported function, not the provided one, which would skip the load although the
    // question was just answered.
    await loadCatalogFoundation();
    setWorking(refresh, false);
  });
  startCreation();
  void loadCatalogFoundation();
}

function startCreation(): void {
  const block = $<HTMLDetailsElement>('#catalogCategoryCreate');
  const toggle = $('#catalogCategoryCreateToggle');
  const form = $<HTMLFormElement>('#catalogCategoryForm');
  if (!block || !form) return;
  const tax = form.querySelector<HTMLSelectElement>('[name="tax_rate_percent"]');
  if (tax) standInForTax(tax);
  // A new subcategory is taxed as its category, unless somebody says otherwise.
  form.querySelector('[name="parent_id"]')?.addEventListener('change', ({ target }) => {
    // The parent's rate is taken only if the select offers it; otherwise the tax stays as it is.
    const percent = target instanceof HTMLSelectElement && taxOfCategory(target.value);
    if (!tax || !percent || ![...tax.options].some(({ value }) => value === percent)) return;
    tax.value = percent;
    // Setting a value from code fires no change event, so one is sent for whoever listens to the
    // select.
    tax.dispatchEvent(new Event('change', { bubbles: true }));
  });
  form.addEventListener('submit', (event) => void submitCatalogCategoryCreate(event));
  toggle?.addEventListener('click', () => {
    block.open = !block.open;
    if (block.open) form.querySelector<HTMLInputElement>('[name="name"]')?.focus();
  });
  // Follows the block's own event, so aria-expanded is also right when something other than this
  // button opens or closes it.
  block.addEventListener('toggle', () => toggle?.setAttribute('aria-expanded', String(block.open)));
}
