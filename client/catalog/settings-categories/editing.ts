/*
 * Edits one category's name, tax and profit in a form. pressEdit opens it from the list on screen,
 * or after a reread when that list is old; saveEdit turns the fields into a request, sends it and
 * puts the reply into panel.records. The state lies in the shared panel: edit holds a copy of the
 * record with the scope and drawing it was opened under, keptSave the request that has no answer
 * yet. While keptSave is set, closeEdit does nothing and saveEdit sends that same request again.
 */
import {
  type CategoryRecord,
  type CategoryReply,
  type CategoryUpdateRequest,
  catalogPaths,
} from '../../../contract/catalog';
import type { Id } from '../../../contract/values';
import { errorMessage } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import { isRefusal, sendChange } from '../settings-changes/send';
import { editForm, finishWith, refreshControls, tell, tellInForm } from './controls';
import { drawCategories, endEdit, fold, placeEditForm, rowOf } from './drawing';
import { holdDrawing, isEditingOrBusy, isInherited, isListCurrent, panel, scopeNow } from './panel-state';
import { findCategory } from './tree';

export async function pressEdit(id: Id): Promise<void> {
  // With no edit open the left side is the text 'undefined', which matches no ordinary id, so the
  // press goes on to open one.
  if (String(panel.edit?.record.id) === id) return foldEdited(id);
  // An edit would also lock a changed order: canReorder is false while one is open, and so the
  // order couldn't be saved.
  if (panel.isOrderChanged || isEditingOrBusy()) return;
  const record = isListCurrent() ? findCategory(panel.records, id) : await rereadCategory(id);
  if (record) openEdit(record);
}

function foldEdited(id: Id): void {
  if (panel.isBusy || panel.keptSave) return;
  closeEdit();
  const block = rowOf(id)?.closest<HTMLElement>('.category-block');
  if (block) fold(block, false);
}

/** The list on screen is an old one: what is edited must be what the shop has now. */
async function rereadCategory(id: Id): Promise<CategoryRecord | undefined> {
  const { context } = panel;
  if (!context) return undefined;
  // Taken before the reload, because panel.context may be another one afterwards.
  const scope = scopeNow();
  tell('正在重新读取分类设置…');
  panel.isRereading = true;
  refreshControls();
  try {
    await context.reload();
    // Both are compared, since scopeNow leaves out the resource_id whenever settingsScope gives
    // something.
    const isSame = scopeNow() === scope && panel.context?.resource_id === context.resource_id;
    const record = isListCurrent() ? findCategory(panel.records, id) : undefined;
    if (!isSame) tell('商品数据库已切换，请重新选择分类。');
    else if (!record) tell('没有读到这个分类，请刷新后再试。');
    return isSame ? record : undefined;
  } catch (error) {
    tell(`分类没有读取成功：${errorMessage(error)}`);
    return undefined;
  } finally {
    // Must be cleared after a failure too: isEditingOrBusy counts it, and no category could be
    // edited or moved any more.
    panel.isRereading = false;
    refreshControls();
  }
}

function openEdit(record: CategoryRecord): void {
  const form = editForm();
  if (!form) return;
  // The copy is what isEditTyped compares with later; scope and drawing let saveEdit notice that
  // the list has changed under the form.
  panel.edit = { record: structuredClone(record), scope: scopeNow(), drawing: panel.drawing };
  panel.keptSave = null;
  panel.done = '';
  form.reset();
  fill(form, record);
  tell('');
  tellInForm('');
  placeEditForm();
  refreshControls();
  form.scrollIntoView({ block: 'nearest' });
}

function fill(form: HTMLFormElement, record: CategoryRecord): void {
  const { name, tax, profit } = fieldsOf(form);
  if (!name || !tax || !profit) return;
  name.value = record.name;
  // Basis points to percent: 2100 becomes '21', 950 becomes '9.5', and a missing rate '0'.
  const percent = String((record.tax_rate_bp ?? 0) / 100);
  // A rate that isn't among the options gets one of its own, replacing the one added for an
  // earlier record. Without it the select would have nothing chosen, and requestOf would read that
  // as 0.
  tax.querySelector('[data-custom-tax]')?.remove();
  if (![...tax.options].some(({ value }) => value === percent)) {
    const option = new Option(`${percent}%`, percent);
    option.dataset.customTax = '';
    tax.add(option);
  }
  tax.value = percent;
  // Null and undefined both show as an empty field; requestOf tells them apart again by the
  // record.
  profit.value = String(record.default_profit_percent ?? '');
  const note = form.querySelector<HTMLElement>('[data-inherited]');
  if (note) note.hidden = !isInherited(record);
}

function fieldsOf(form: HTMLFormElement) {
  return {
    name: form.querySelector<HTMLInputElement>('[name="name"]'),
    tax: form.querySelector<HTMLSelectElement>('[name="tax_rate_percent"]'),
    profit: form.querySelector<HTMLInputElement>('[name="default_profit_percent"]'),
  };
}

/** Whoever leaves now loses something that he has typed. */
export function isEditTyped(): boolean {
  const form = editForm();
  if (!panel.edit || !form) return false;
  const { record } = panel.edit;
  // Built as for sending, so spaces typed around the name don't count as a change. The new request
  // id in it is ignored.
  const typed = requestOf(form, record);
  return (
    typed.name !== record.name ||
    typed.tax_rate_bp !== (record.tax_rate_bp ?? 0) ||
    typed.default_profit_percent !== record.default_profit_percent
  );
}

export function closeEdit(): void {
  // A save without an answer keeps the form open, so that it can be sent again.
  if (panel.isBusy || panel.keptSave) return;
  const id = String(panel.edit?.record.id ?? '');
  endEdit();
  refreshControls();
  rowOf(id)?.querySelector<HTMLElement>('[data-edit]')?.focus({ preventScroll: true });
}

function requestOf(form: HTMLFormElement, record: CategoryRecord): CategoryUpdateRequest {
  const { name, tax, profit } = fieldsOf(form);
  // An inherited category sends back the tax and profit of its record, whatever the fields hold.
  const inherited = isInherited(record);
  // Unknown here, it isn't none: left empty, it stays as the shop has it.
  const unnamed = record.default_profit_percent === undefined ? undefined : null;
  // A typed '0' is a non-empty text and is sent as 0; only an empty field becomes null or
  // undefined.
  const typedProfit = profit?.value ? Number(profit.value) : unnamed;
  // The percent is rounded after multiplying because of binary fractions: 1.1 * 100 gives
  // 110.00000000000001, and 110 is sent.
  return {
    resource_id: panel.context?.resource_id ?? '',
    request_id: newRequestId(),
    record_version: record.record_version ?? 1,
    name: name?.value.trim() ?? '',
    tax_rate_bp: inherited ? record.tax_rate_bp : Math.round(Number(tax?.value) * 100),
    default_profit_percent: inherited ? record.default_profit_percent : typedProfit,
  };
}

export async function saveEdit(): Promise<void> {
  const { edit } = panel;
  const form = editForm();
  if (!edit || !form || panel.isBusy) return;
  // The edit belongs to the list it was opened from. Dropping keptSave here lets closeEdit work
  // again.
  if (!isListCurrent() || edit.scope !== scopeNow() || edit.drawing !== panel.drawing) {
    panel.keptSave = null;
    tellInForm('商品数据库已切换或重新读取，请关闭后重新核对');
    refreshControls();
    return;
  }
  // A repeated save uses the kept body with its old request_id, so what was typed since isn't in
  // it. It is kept before sending, so that it is still there if no answer comes.
  const body = panel.keptSave ?? requestOf(form, edit.record);
  panel.keptSave = body;
  panel.isBusy = true;
  refreshControls();
  tellInForm('正在保存…');
  const isSameDrawing = holdDrawing();
  try {
    const path = `${catalogPaths.categories}/${encodeURIComponent(edit.record.id)}`;
    const { category } = await sendChange<CategoryReply>('PUT', path, body);
    if (isSameDrawing()) await finishSave(category);
  } catch (error) {
    if (isSameDrawing()) failSave(error);
  } finally {
    panel.isBusy = false;
    refreshControls();
  }
}

async function finishSave(saved: CategoryRecord | undefined): Promise<void> {
  endEdit();
  // A reply without a sync_state counts as settled; one with any state but 'synced' is reported as
  // still waiting.
  const isSettled = !saved?.sync_state || saved.sync_state === 'synced';
  if (saved?.id) {
    // Replaced in its place, so the order on screen stays. Ids are compared as text.
    panel.records = panel.records.map((record) => (String(record.id) === String(saved.id) ? saved : record));
    drawCategories();
  }
  window.dispatchEvent(new Event('varno:category-list-changed'));
  await finishWith(isSettled ? '分类名称、税率和利润已保存' : '分类已保存，正在等收银数据库确认');
}

function failSave(error: unknown): void {
  const message = reasonOf(error);
  // A refusal is an answer: the kept request is dropped, and the next save is built from the
  // fields under a new id. After any other error it stays for the retry.
  if (isRefusal(error)) {
    panel.keptSave = null;
    tellInForm(`没有保存：${message}。输入已保留，请重新读取核对后修改。`);
  } else tellInForm(`保存还没有得到确认：${message}。请点“重试原保存”。`);
}
