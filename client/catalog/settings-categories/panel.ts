/*
 * Runs the category panel: takes over lists, reads their order and connects the controls.
 * startCategorySettings publishes render on window; each call replaces panel.records, raises the
 * drawing number and then reads the order, and takeReadOrder decides whether the list can be
 * sorted. Clicks in the list go through pressRow to folding, editing or moving. The exported
 * checks tell other code whether work here would be lost or still awaits an answer.
 */
import { type CategoryOrder, type CategoryRecord, catalogPaths } from '../../../contract/catalog';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import type { CategorySettingsContext } from '../services';
import { standInForTax } from '../settings-taxes/tax-picker';
import { categoryList, editForm, refreshControls, tell, useTaxPicker } from './controls';
import { bindDeletion } from './deleting';
import { drawCategories, endEdit, fold } from './drawing';
import { closeEdit, isEditTyped, pressEdit, saveEdit } from './editing';
import { saveOrder, startDragging, stepCategory } from './ordering';
import { holdDrawing, isCategoryWorkOpen, isListCurrent, panel, scopeNow } from './panel-state';
import { findCategory, inLegacyOrder, isMapped } from './tree';

/** Takes over a list of categories, and reads the order in which the shop keeps them. */
async function render(records: readonly CategoryRecord[], context: CategorySettingsContext): Promise<void> {
  // Comes first, because scopeNow may fall back on the resource_id of this context.
  panel.context = context;
  const scope = scopeNow();
  // The held order, the message and the selection belong to the former scope and mustn't reach the
  // new one.
  if (scope !== panel.scope) {
    endEdit();
    Object.assign(panel, { scope, heldOrder: null, done: '', selected: '' });
  }
  // From here on every check that holdDrawing gave out earlier is false, so late answers for the
  // former list are dropped.
  panel.drawing += 1;
  panel.records = structuredClone([...records]);
  Object.assign(panel, { order: null, isOrderChanged: false, isOrderBlocked: false });
  if (!findCategory(panel.records, panel.selected)) panel.selected = '';
  // A new list closes the form, except while a save is running or unanswered: its request is still
  // needed.
  if (!panel.isBusy && !panel.keptSave) endEdit();
  const bridge = window.LumatraAppBridge;
  // The function itself is handed over, not its result, so the answer is that of the moment it is
  // called.
  if (bridge) bridge.categoryOrderDirty = isCategoryWorkOpen;
  // Also while the list can't be read: it is tried again by itself, and what was saved stays saved.
  tell(panel.done);
  drawCategories();
  if (panel.records.length > 0 && isListCurrent()) await readOrder();
}

async function readOrder(): Promise<void> {
  const isSameDrawing = holdDrawing();
  tell('正在读取分类排序…');
  const read = (signal?: AbortSignal): Promise<CategoryOrder> =>
    services.api<CategoryOrder>(catalogPaths.categoryOrder, {
      signal,
      preserveDatabaseSessionOnForbidden: true,
      quietCatalogRead: true,
    });
  try {
    // Where VarnoCatalogReference exists it runs the read and may pass a signal; otherwise the
    // read starts directly.
    const order = await (window.VarnoCatalogReference?.read(read) ?? read());
    if (isSameDrawing()) takeReadOrder(order);
  } catch (error) {
    if (!isSameDrawing()) return;
    // panel.order is still null here, so isMapped is false and nothing can be moved, while
    // categories can still be edited.
    tell(`分类排序没有读取成功，暂时不能移动：${errorMessage(error)}`);
    refreshControls();
  }
}

function takeReadOrder(order: CategoryOrder): void {
  panel.order = order;
  // This order doesn't fit the list on screen; the reload is left to bring both anew, so nothing
  // is drawn here.
  if (order.reload_required) {
    void panel.context?.reload();
    return;
  }
  // An operation held by the shop goes before the one kept here. Either blocks moving until
  // saveOrder has sent it again.
  const held = order.held_operation ?? panel.heldOrder;
  if (held) {
    panel.heldOrder = held;
    panel.isOrderBlocked = true;
    tell('上次排序保存待核对，请恢复原操作');
  } else if (isMapped(panel.records, order)) {
    // Needs isMapped first: a record without a place would get position -1 and land at the front.
    panel.records = inLegacyOrder(panel.records, order);
    tell(panel.done);
  } else tell('分类对应关系尚未齐全，排序暂不可保存。');
  drawCategories();
}

/** Sent, and nobody knows yet what became of it. */
export const isCategorySaveOpen = (): boolean => panel.isBusy || panel.keptSave !== null || panel.heldOrder !== null;

/** Something that somebody has done here, hasn't sent, and would miss. */
export const hasUnsavedCategories = (): boolean =>
  !panel.isBusy && panel.keptSave === null && ((panel.isOrderChanged && !panel.isOrderBlocked) || isEditTyped());

/** Gives up what isn't saved; what was sent already stays to be confirmed. */
export function dropUnsavedCategories(): void {
  if (panel.isBusy || panel.keptSave) return;
  endEdit();
  // The moves were made in panel.records itself, so the former order comes back only by reading
  // the list again.
  if (panel.isOrderChanged) void panel.context?.reload();
  refreshControls();
}

export function startCategorySettings(): void {
  const list = categoryList();
  const form = editForm();
  if (!list || !form) return;
  window.VarnoCategorySettings = { render };
  const tax = form.querySelector<HTMLSelectElement>('[name="tax_rate_percent"]');
  if (tax) useTaxPicker(standInForTax(tax));
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void saveEdit();
  });
  form.querySelector('[data-cancel]')?.addEventListener('click', closeEdit);
  form.addEventListener('keydown', ({ key }) => key === 'Escape' && closeEdit());
  list.addEventListener('click', pressRow);
  $('#saveCategoryOrder')?.addEventListener('click', () => void saveOrder());
  startDragging();
  window.VarnoReorder?.observeButtons(
    list,
    '[data-move="-1"], [data-move="1"]',
    '[data-category-row]',
    (row) => row.dataset.categoryRow,
  );
  bindDeletion();
}

function pressRow({ target }: MouseEvent): void {
  // Clicks inside the edit form are no presses on a row.
  if (!(target instanceof Element) || editForm()?.contains(target)) return;
  // The closest row is the innermost: in a subcategory it is that one, not the category around it.
  const row = target.closest<HTMLElement>('[data-category-row]');
  if (!row) return;
  const id = row.dataset.categoryRow ?? '';
  const button = target.closest('button');
  panel.selected = id;
  if (button?.hasAttribute('data-fold')) fold(row, button.ariaExpanded !== 'true');
  if (button?.hasAttribute('data-edit')) void pressEdit(id);
  // No button gives NaN and the grip gives 0, and neither moves anything; '-1' and '1' become the
  // step.
  const step = Number(button?.dataset.move);
  if (step) stepCategory(id, step);
  refreshControls();
}
