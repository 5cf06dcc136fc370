import { provide } from '../../core/services';
import { formMetadata } from './fill-selects';

/**
 * A category is chosen from a list that may change until the choice is saved: the save names the list's snapshot, and
 * the database refuses a choice made from an older one.
 */

interface Binding {
  /** What a kept draft says of its own list. */
  restored: object | null;
  chosenAnew: boolean;
}

const bindings = new WeakMap<HTMLFormElement, Binding>();

export function forgetCategoryBinding(form: HTMLFormElement): void {
  bindings.delete(form);
  delete form.dataset.categoryMustBeChosen;
}

/** The user chose in this editor: the list it was made from counts. */
export function reselectOfflinePosCategoryBinding(form: HTMLFormElement): void {
  const metadata = formMetadata(form);
  if (!metadata) return;
  bindings.set(form, { restored: bindings.get(form)?.restored ?? null, chosenAnew: true });
  delete form.dataset.categoryMustBeChosen;
  form.dataset.categorySnapshot = metadata.category_snapshot ?? '';
  form.dataset.categorySnapshotRequired = String(metadata.category_snapshot_required !== false);
}

interface CategoryChoice {
  category_code?: string;
  subcategory_code?: string;
  expected_category_snapshot?: string;
}

/** Names the list that a changed category was chosen from, and leaves out what an edit doesn't change. */
export function applyPosCategorySaveBinding(form: HTMLFormElement, body: CategoryChoice, isCreate: boolean): void {
  if (!isCreate) {
    const { initialCategory = '', initialSubcategory = '' } = form.dataset;
    const isSameCategory = (body.category_code ?? '') === initialCategory;
    // Below another category the same code is another choice.
    if (isSameCategory && (body.subcategory_code ?? '') === initialSubcategory) delete body.subcategory_code;
    if (isSameCategory) delete body.category_code;
    if (body.category_code === undefined && body.subcategory_code === undefined) return;
  }
  const { categorySnapshot, categorySnapshotRequired } = form.dataset;
  if (categorySnapshot) body.expected_category_snapshot = categorySnapshot;
  else if (categorySnapshotRequired !== 'false') throw new Error('商品分类资料不完整，请重新选择分类后再保存');
}

export function startCategoryBinding(): void {
  provide({ reselectOfflinePosCategoryBinding });
}
