import { showNativeKeyboard } from '../../core/host/keyboard';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { alignPrimaryCategory, focusPrimaryCategoryFromNext } from './category-align';
import { buildCategoryField, type CategoryField, syncFromSelect } from './category-field';
import { buildCategoryPanel, closeCategoryPanel, goOnAfter } from './category-panel';
import { bindCategoryField } from './category-typing';

/** On the phone a category is typed: by its name, its Latin initials or its code. */

function followEditor(fields: readonly CategoryField[]): void {
  const form = editorForm();
  form?.addEventListener('possubcategoriesready', (event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail?.code : '';
    for (const field of fields) if (!field.isPrimary) syncFromSelect(field);
    goOnAfter(String(detail));
  });
  form?.addEventListener('poseditorlayoutchange', () => {
    closeCategoryPanel();
    for (const field of fields) syncFromSelect(field);
  });
  form?.addEventListener('posproductloaded', () => fields.forEach(syncFromSelect));
}

export function startCategoryPicker(): void {
  const fields = (['category_code', 'subcategory_code'] as const)
    .map(buildCategoryField)
    .filter((field) => field !== null);
  if (fields.length < 2) return;
  buildCategoryPanel();
  fields.forEach(bindCategoryField);
  followEditor(fields);
  // The keyboard comes with the cursor, also when the page and not a finger has put it there.
  for (const type of ['focusin', 'click']) {
    editorDialog()?.addEventListener(type, () => {
      const field = fields.find(({ input }) => input === document.activeElement);
      if (field) showNativeKeyboard(field.input.id);
    });
  }
  window.VarnoAndroidCategoryPicker = { alignPrimaryCategory, focusPrimaryCategoryFromNext };
}
