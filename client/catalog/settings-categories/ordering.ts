/*
 * Moves categories among their siblings by button or by dragging, and saves the new order. Both
 * ways check canReorder, get a new list from the tree functions and hand it to takeOrder, which
 * marks the order as changed and redraws; nothing is sent before saveOrder. An order sent without
 * a clear answer stays in panel.heldOrder and blocks further moves, and saveOrder then sends that
 * one again instead of building another.
 */
import { type CategoryOrder, catalogPaths } from '../../../contract/catalog';
import type { Id } from '../../../contract/values';
import { errorMessage } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import type { ReorderCommit } from '../../ui/services';
import { isRefusal, sendChange } from '../settings-changes/send';
import { categoryList, finishWith, refreshControls, tell } from './controls';
import { drawCategories, rowOf } from './drawing';
import { canReorder, canSaveOrder, holdDrawing, panel } from './panel-state';
import { findCategory, orderRequest, withSiblings, withStep } from './tree';

const moved = '顺序已调整，请保存分类排序';

export function stepCategory(id: Id, step: number): void {
  const category = canReorder() ? findCategory(panel.records, id) : undefined;
  const records = category && withStep(panel.records, category, step);
  if (!records) return;
  // The focus is set after this redraw, on the row as it is now drawn. The :scope selector leaves
  // out the buttons of subcategories nested in the row.
  takeOrder(records, id);
  // The button that was pressed, or the other one where the list ends.
  const buttons = rowOf(id)?.querySelectorAll<HTMLButtonElement>(':scope > .category-line [data-move]') ?? [];
  const usable = [...buttons].filter((button) => !button.disabled);
  (usable.find((button) => button.dataset.move === String(step)) ?? usable[0])?.focus({ preventScroll: true });
}

function takeOrder(records: typeof panel.records, id: Id): void {
  panel.records = records;
  panel.isOrderChanged = true;
  panel.selected = id;
  panel.done = '';
  drawCategories();
  tell(moved);
}

/** By mouse, finger and the arrow keys on a grip. */
export function startDragging(): void {
  window.VarnoReorder?.bind(categoryList(), {
    row: '[data-category-row]',
    handle: '[data-category-grip]',
    key: ({ dataset }) => dataset.categoryRow ?? '',
    // Rows in a folded category are hidden and can't be dragged.
    canStart: (row) => canReorder() && row.checkVisibility(),
    onCommit: takeDrag,
    onError: () => {
      drawCategories();
      tell('没有移动成功，请再试一次。');
    },
  });
}

/**
 * The keys must name each sibling exactly once. If they don't, or sorting is no longer allowed,
 * the list is drawn again from the unchanged panel.records.
 */
function takeDrag({ keys, row }: ReorderCommit): void {
  const id = row.dataset.categoryRow ?? '';
  const category = canReorder() ? findCategory(panel.records, id) : undefined;
  const records = category && withSiblings(panel.records, category, keys);
  if (records) takeOrder(records, id);
  else drawCategories();
}

export async function saveOrder(): Promise<void> {
  if (!canSaveOrder()) return;
  // A held order goes out with its own operation_id and version; a new one is built from the list
  // and the version last read.
  const body = panel.heldOrder
    ? withoutKind(panel.heldOrder)
    : orderRequest(panel.records, panel.order?.version ?? '', newRequestId());
  panel.done = '';
  panel.isBusy = true;
  refreshControls();
  tell('正在保存分类排序…');
  const isSameDrawing = holdDrawing();
  // Tells a failed save from a failure after it: once this is true, the error came from
  // finishOrder and the order itself is stored.
  let isAccepted = false;
  try {
    const order = await sendChange<CategoryOrder>('PUT', catalogPaths.categoryOrder, body);
    if (!isSameDrawing()) return;
    isAccepted = true;
    await finishOrder(order);
  } catch (error) {
    if (!isSameDrawing()) return;
    // Set even when the order was accepted, since the list on screen hasn't been refreshed. Moving
    // is possible again after a new list.
    panel.isOrderBlocked = true;
    if (isAccepted) tell(`排序已保存，列表刷新失败：${errorMessage(error)}`);
    else failOrder(body, error);
  } finally {
    panel.isBusy = false;
    refreshControls();
  }
}

function withoutKind(held: object): ReturnType<typeof orderRequest> {
  // Only the copy loses its kind, so panel.heldOrder stays as it was for another try.
  const { kind: _kind, ...body } = structuredClone(held) as ReturnType<typeof orderRequest> & { kind?: string };
  return body;
}

async function finishOrder(order: CategoryOrder): Promise<void> {
  // The panel is settled before finishWith, so an error there leaves no held order that would be
  // sent twice.
  panel.order = order;
  panel.isOrderChanged = false;
  panel.isOrderBlocked = false;
  panel.heldOrder = null;
  window.dispatchEvent(new Event('varno:category-order-changed'));
  const done = order.codes_updated ? '分类排序和收银编号已保存' : '分类排序已保存';
  await finishWith(done, order.order_mode === 'pos_codes' ? '分类排序和收银系统的分类编号已一起保存' : done);
}

function failOrder(body: ReturnType<typeof orderRequest>, error: unknown): void {
  const isRefused = isRefusal(error);
  // With a held body canSaveOrder is true although the order is blocked, and that is what makes
  // the retry possible.
  panel.heldOrder = isRefused ? null : body;
  const next = isRefused ? '请点“刷新商品基础资料”，再重新排序。' : '请恢复原操作。';
  tell(`排序保存尚未确认：${reasonOf(error)}。${next}`);
}
