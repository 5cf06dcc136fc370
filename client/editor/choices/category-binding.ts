import { formMetadata } from './fill-selects';

/**
 * A category is chosen from a list that may change until the choice is saved: the save names the list's snapshot, and
 * the database refuses a choice made from an older one.
 */

type KeptChanges = Readonly<Record<string, unknown>>;
type CategoryList = Parameters<NonNullable<Window['VarnoOfflineProductDrafts']>['bindCategoryChanges']>[1];

interface Binding {
  /** What a kept draft says of its own list. */
  restored: KeptChanges | null;
  chosenAnew: boolean;
}

const bindings = new WeakMap<HTMLFormElement, Binding>();

export function forgetCategoryBinding(form: HTMLFormElement): void {
  bindings.delete(form);
  delete form.dataset.categoryMustBeChosen;
}

const namesCategory = (changes: KeptChanges): boolean => 'category_code' in changes || 'subcategory_code' in changes;
const isSnapshot = (value: unknown): boolean => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** The editor shows changes that were kept: their category was chosen from the list that they name. */
export function restoreOfflinePosCategoryBinding(form: HTMLFormElement, changes: KeptChanges): void {
  bindings.set(form, { restored: structuredClone(changes), chosenAnew: false });
  if (!namesCategory(changes)) return;
  const { expected_category_snapshot: snapshot, category_snapshot_required } = changes;
  const isRequired = category_snapshot_required !== false;
  form.dataset.categorySnapshot = String(snapshot ?? '');
  form.dataset.categorySnapshotRequired = String(isRequired);
  if (isRequired && !isSnapshot(snapshot)) form.dataset.categoryMustBeChosen = 'true';
}

/** What a changed category is bound to; null for one that was kept without its list, until it is chosen anew. */
export function listOfChosenCategory(form: HTMLFormElement): CategoryList | null {
  const { restored = null, chosenAnew = false } = bindings.get(form) ?? {};
  if (restored && namesCategory(restored) && !chosenAnew) {
    const isBound = Boolean(restored.expected_category_snapshot) || restored.category_snapshot_required === false;
    return isBound ? restored : null;
  }
  const { categorySnapshot, categorySnapshotRequired } = form.dataset;
  return { category_snapshot: categorySnapshot, category_snapshot_required: categorySnapshotRequired !== 'false' };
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
