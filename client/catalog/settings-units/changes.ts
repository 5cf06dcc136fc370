/*
 * Loads the unit list of the open database into the shared `unitPanel` and sends changes to it.
 * Other modules hand a path and a payload to `saveUnitChange`, which keeps them as
 * `unitPanel.task`, sends them through `unitRequest` and, once confirmed, draws the list that came
 * back. A task that isn't settled stays in the panel, and the status line offers to send it again
 * under its `operation_id`. The scope is taken before a wait and compared after it, so units of
 * one database aren't drawn over another.
 */
import { catalogPaths, type UnitChange, type UnitList, type UnitOperation } from '../../../contract/catalog';
import { holdCurrent } from '../../core/current';
import { html, setHtml } from '../../core/dom';
import { ApiError, errorMessage, errorStatus } from '../../core/requests/error';
import { isInDoubt, reasonOf } from '../../core/requests/refusals';
import { newRequestId } from '../../core/requests/sending';
import { services } from '../../core/services';
import { readOnlyReason } from '../settings-changes/may-change';
import { settingsScope } from '../settings-changes/scope';
import { isRefusal, sendChange } from '../settings-changes/send';
import { closeUnitEditor, refreshUnitForm } from './edit-form';
import { renderUnitTable, showListButtons, unitFrame } from './table';
import { switched, tellUnits, type UnitSaveTask, unitPanel } from './unit-state';

/** Reading the units, and changing them: whatever was sent is confirmed before anything else is changed. */

const retryText = '核对并重试原任务';

/** True when the list was shown. */
export async function refreshWindowsUnits(): Promise<boolean> {
  const frame = unitFrame();
  // While an edit is being saved nothing is read: closing the editor would empty the form whose
  // input `fail` says is kept.
  if (!frame || unitPanel.isSavingEdit) return false;
  closeUnitEditor();
  const scope = settingsScope();
  // From here a table drawn earlier counts as outdated, because its stamp has the lower number. It
  // must be raised before `isNewest` is made, so that this reading holds its own number.
  unitPanel.reading += 1;
  showListButtons(false);
  setHtml(frame, html`<p class="unit-message">正在读取商品数据库单位…</p>`);
  const isNewest = holdCurrent(() => unitPanel.reading);
  try {
    const list = await services.api<UnitList>(catalogPaths.unitsManage, { preserveDatabaseSessionOnForbidden: true });
    if (!isNewest() || settingsScope() !== scope) return false;
    show(list, scope);
    // In another shop nobody can end it, and there it must not stand in the way.
    if (unitPanel.task && unitPanel.task.scope !== scope) unitPanel.task = null;
    // Comes after `show`, which sets the `unitPanel.scope` that the task is compared with.
    tellPending(list.pending_operations ?? []);
    return true;
  } catch (error) {
    if (!isNewest()) return false;
    // Units of the former database mustn't stay when it was switched during the reading. With an
    // empty scope `unitRequest` sends nothing until a reading succeeds.
    if (settingsScope() !== scope) Object.assign(unitPanel, { units: [], version: '', scope: '' });
    setHtml(frame, html`<p class="unit-message">商品数据库单位读取失败：${errorMessage(error)}</p>`);
    return false;
  }
}

function show({ units, version }: Pick<UnitList, 'units' | 'version'>, scope: string): void {
  // The list replaces the one in the panel, a moved but unsaved order included, so the mark for a
  // changed order goes too.
  Object.assign(unitPanel, { units: units ?? [], version, scope, isOrderChanged: false });
  const frame = unitFrame();
  if (frame) renderUnitTable(frame, unitPanel.units);
}

const paths: Record<UnitOperation['kind'], string> = {
  update: catalogPaths.unitsManage,
  order: catalogPaths.unitsOrder,
  restore: catalogPaths.unitsRestore,
};

/** What this page or the shop itself has begun can always be ended. */
function tellPending(operations: readonly UnitOperation[]): void {
  // The page's own task goes before those that the shop lists. With neither, the line shows why
  // nothing can be changed, if there is a reason.
  const { task } = unitPanel;
  if (task?.scope === unitPanel.scope) {
    tellUnits('上次保存还没有得到确认。', { text: retryText, press: () => retry(task) });
  } else if (operations.length > 0) {
    const buttons = operations.map(({ kind, payload, operation_id }) => ({
      text: retryText,
      // The id stands after the spread, so it wins over one inside the payload. `Object` turns a
      // null payload into an empty object.
      press: () => saveUnitChange(paths[kind] ?? paths.restore, { ...Object(payload), operation_id }),
    }));
    tellUnits('该数据库有未完成的单位保存，请先核对并重试原任务。', ...buttons);
  } else tellUnits(readOnlyReason());
}

/** Fails unless the shop has done it, or shown what it would do. */
export async function unitRequest(path: string, payload: object, changesNothing = false): Promise<UnitChange> {
  const scope = settingsScope();
  if (!scope || scope !== unitPanel.scope) throw new Error(switched);
  const method = path === catalogPaths.unitsManage ? 'PUT' : 'POST';
  const reply = await sendChange<UnitChange>(method, path, payload, { changesNothing });
  // An error although the request was done: if the reply were returned, `saveUnitChange` would
  // draw its units over those of the database now open.
  if (settingsScope() !== scope) throw new Error('请求已完成，但当前已切换数据库；请回到原数据库核对');
  if (reply?.status === 'completed' || reply?.status === 'preview') return reply;
  const message = reply?.message || '单位保存未全部完成，请核对原任务';
  // Any other status, or no reply, ends here. The reply goes along as `detail`, where `fail` looks
  // for an `operation_id`.
  throw new ApiError(0, { message, detail: { ...reply } });
}

/** True once the shop has confirmed it. */
export async function saveUnitChange(path: string, payload: Record<string, unknown>): Promise<boolean> {
  // A payload that already has an id keeps it, as on a retry, and a first save gets a new one.
  const { operation_id = newRequestId() } = payload;
  const task: UnitSaveTask = { path, payload: { ...payload, operation_id }, scope: unitPanel.scope };
  // Set before sending, so that the edit form is locked and other changes are held back during the
  // wait.
  unitPanel.task = task;
  refreshUnitForm();
  tellUnits('正在保存…');
  try {
    const change = await unitRequest(path, task.payload);
    unitPanel.task = null;
    closeUnitEditor();
    show(change, task.scope);
    window.dispatchEvent(new CustomEvent('varno:units-changed', { detail: { scope: task.scope } }));
    tellUnits('单位信息和排序已全部保存');
    return true;
  } catch (error) {
    // The failure is told here and not thrown, so callers get false and need no catch of their
    // own.
    fail(task, error);
    return false;
  }
}

/**
 * A button may outlive its task, so the press counts only while the task is still in the panel and
 * its database is the one listed. `saveUnitChange` puts a new task object there, so a second press
 * of the same button does nothing.
 */
const retry = (task: UnitSaveTask): unknown =>
  unitPanel.task === task && task.scope === unitPanel.scope && saveUnitChange(task.path, task.payload);

function fail(task: UnitSaveTask, error: unknown): void {
  const ownId = error instanceof ApiError ? error.detail?.operation_id : undefined;
  // The shop may name another operation than the one sent. The retry then goes out under that id,
  // with the rest of the payload unchanged.
  if (typeof ownId === 'string') task.payload.operation_id = ownId;
  const outcome = isInDoubt(error) ? '还不知道是否已保存' : '保存未完成';
  const text = `${outcome}：${reasonOf(error)}。输入已保留。`;
  // A task that the shop has taken down can still be ended.
  if (isRefusal(error) && ownId === undefined) unitPanel.task = null;
  // A 409 whose task was dropped offers a new reading, and another dropped task gets the text
  // alone. A task that is kept offers to be sent again.
  if (!unitPanel.task && errorStatus(error) === 409)
    tellUnits(text, { text: '重新读取并核对', press: refreshWindowsUnits });
  else if (unitPanel.task) tellUnits(text, { text: retryText, press: () => retry(task) });
  else tellUnits(text);
  refreshUnitForm();
}
