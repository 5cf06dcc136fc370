import type { ProductForm } from '../../../contract/editor';
import { services } from '../../core/services';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { batch } from '../batch-changes-state/workspace';
import { type BatchField, batchChoice } from './dialog-fields';
import { refreshUnitOptions } from './unit-field';

/** What an empty choice shows: it leaves the products as they are. */
export const unchanged = '—';
/** The choice that takes a value away. */
export const clearChoice = '__clear__';

export const productFormLabels: Readonly<Record<ProductForm, string>> = {
  NORMAL: '正常商品',
  STOPPED: '停止销售',
  LABELLED_WEIGHT_WITH_EXPIRY: '带保质期称重商品',
  DIRECT_SCALE: '直接称重销售商品',
};

interface Entry {
  code: string;
  name: string;
}

export function markEmptyChoice(select: HTMLSelectElement): void {
  select.classList.toggle('batch-empty-select', select.value === '');
}

/** What was chosen stays chosen while it is still offered. */
export function fillBatchSelect(key: BatchField, entries: readonly Entry[], emptyLabel = unchanged): void {
  const select = batchChoice(key);
  if (!select) return;
  const chosen = select.value;
  select.replaceChildren(new Option(emptyLabel, ''), ...entries.map(({ code, name }) => new Option(name, code)));
  select.value = entries.some(({ code }) => code === chosen) ? chosen : '';
  markEmptyChoice(select);
}

/** With no category chosen all of them are offered, and each says where it belongs. */
function offeredSubcategories(category: string): Entry[] {
  const { categories, subcategories } = batch.metadata;
  if (category) return subcategories.filter(({ category_code }) => category_code === category);
  const names = new Map(categories.map(({ code, name }) => [code, name]));
  return subcategories.map(({ code, name, category_code }) => {
    const parent = names.get(category_code);
    return { code, name: parent ? `${name}（${parent}）` : name };
  });
}

/** Another category has other subcategories: with `clears` the products lose theirs unless one is chosen again. */
export function fillBatchSubcategories(clears: boolean): void {
  const category = batchChoice('category_code')?.value ?? '';
  fillBatchSelect('subcategory_code', [{ code: clearChoice, name: '清空二级分类' }, ...offeredSubcategories(category)]);
  const select = batchChoice('subcategory_code');
  if (select && clears) {
    select.value = category ? clearChoice : '';
    markEmptyChoice(select);
  }
  const hint = batchProductEditDialog()?.querySelector<HTMLElement>('[data-batch-subcategory-hint]');
  if (hint) hint.hidden = category === '';
}

/** Once `batch.metadata` has been read. */
export function fillBatchChoices(): void {
  fillBatchSelect('category_code', batch.metadata.categories);
  fillBatchSelect('unit_code', batch.metadata.units);
  refreshUnitOptions();
  fillBatchSubcategories(false);
  services.refreshBatchFields();
}
