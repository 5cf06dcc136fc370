/*
 * Reacts when the user picks another category or subcategory in the product editor. The choice is
 * first bound to the form's own list, then the second level is refilled from that list, and last
 * the margin service is awaited. A counter shared by all changes tells a late failure whether it
 * still concerns what is on screen.
 */
import { $ } from '../../core/dom';
import { isAndroidInquiryClient } from '../../core/host/mode';
import { editorDialog, editorField, editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { reselectOfflinePosCategoryBinding } from './category-binding';
import { fillPosSubcategories, formMetadata } from './fill-selects';

let changes = 0;

/** The second level and the usual profit follow the chosen category. */
async function handlePosCategoryChange(form: HTMLFormElement, choice: HTMLSelectElement): Promise<void> {
  reselectOfflinePosCategoryBinding(form);
  const code = choice.value;
  changes += 1;
  const change = changes;
  const [token, scope] = [state.posProductLoadToken, services.posProductMetadataCacheKey()];
  const isCurrent = (): boolean =>
    changes === change &&
    state.posProductLoadToken === token &&
    services.posProductMetadataCacheKey() === scope &&
    choice.value === code &&
    editorDialog()?.open === true;
  choice.setCustomValidity('');
  // Emptied before the metadata is looked up, so a failed lookup leaves no subcategories of the
  // previous category behind.
  fillPosSubcategories({ subcategories: [] });
  try {
    const metadata = formMetadata(form);
    if (!metadata) throw new Error('分类资料还没有读完，请稍后再选');
    fillPosSubcategories(metadata, code);
    if (isAndroidInquiryClient()) {
      const detail = { code, requestId: change };
      choice.dispatchEvent(new CustomEvent('possubcategoriesready', { bubbles: true, detail }));
    }
    await services.applyNewCategoryMargin(metadata, code);
  } catch (error) {
    // Choosing A and then B raises the counter from 1 to 2, so a late failure for A stays silent;
    // a closed dialog or a changed scope silences it too.
    if (!isCurrent()) return;
    $('#posCategoryDefaultHint')?.replaceChildren('这个分类的默认利润没有读到，请自己填写利润');
    services.notice(error instanceof Error ? error.message : String(error), true);
  }
}

export function startCategoryChoice(): void {
  const form = editorForm();
  const category = editorField<HTMLSelectElement>('category_code');
  if (!form || !category) return;
  category.addEventListener('change', () => void handlePosCategoryChange(form, category));
  const subcategory = editorField<HTMLSelectElement>('subcategory_code');
  // A subcategory chosen alone renews the binding as well, since a save can name just that code.
  subcategory?.addEventListener('change', () => reselectOfflinePosCategoryBinding(form));
}
