/*
 * Opens the form for a new unit and sends what was typed. A creation goes straight to `sendChange`
 * and never becomes `unitPanel.task`, so it has no retry button: the user presses save again.
 * After a success the list is read anew, and `outcome` words the result.
 */
import { catalogPaths, type UnitCreateReply } from '../../../contract/catalog';
import { isInDoubt, reasonOf } from '../../core/requests/refusals';
import { setWorking } from '../../ui/working-button';
import { settingsScope } from '../settings-changes/scope';
import { sendChange } from '../settings-changes/send';
import { refreshWindowsUnits } from './changes';
import { unitCreateForm } from './edit-form';
import { namesIn } from './editing';
import { orderFirst, tellUnits, unitPanel } from './unit-state';

export function toggleUnitCreation(): void {
  const form = unitCreateForm();
  if (!form) return;
  if (unitPanel.edit || unitPanel.isSavingEdit) {
    tellUnits('请先保存或取消单位编辑');
    return;
  }
  // Only opening is refused, because a creation ends in a new reading that would drop the unsaved
  // order. A form that is already open can still be closed.
  if (form.hidden && unitPanel.isOrderChanged) {
    tellUnits(orderFirst);
    return;
  }
  form.hidden = !form.hidden;
  if (!form.hidden) form.querySelector('input')?.focus();
}

export async function createUnit(): Promise<void> {
  const form = unitCreateForm();
  const names = form && namesIn(form);
  // Without a name nothing is sent and nothing is told.
  if (!names?.name) return;
  const submit = form?.querySelector<HTMLButtonElement>('[type="submit"]');
  const scope = settingsScope();
  setWorking(submit, true);
  tellUnits('正在保存单位…');
  try {
    if (!scope) throw new Error('商品数据库尚未就绪');
    const reply = await sendChange<UnitCreateReply>('POST', catalogPaths.units, names);
    // The form is emptied before the scope is compared, as the unit has been made even if the
    // database was switched meanwhile.
    form?.reset();
    if (form) form.hidden = true;
    if (settingsScope() !== scope) {
      tellUnits('单位请求已完成，但当前已切换商品数据库；请回到原数据库核对。');
      return;
    }
    window.dispatchEvent(new CustomEvent('varno:units-changed'));
    // The reading writes to the same status line, so the outcome is told after it and takes its
    // place.
    const isShown = await refreshWindowsUnits();
    tellUnits(outcome(reply, isShown));
  } catch (error) {
    // A unit has its name once: sent again, it is found.
    if (isInDoubt(error)) tellUnits(`${reasonOf(error)}，不知道单位是否已保存。请再点一次“保存单位”核对，不会重复。`);
    else tellUnits(`没有保存：${reasonOf(error)}。`);
  } finally {
    setWorking(submit, false);
  }
}

/**
 * A unit that was there before comes back with `created` false: for `kg` the line then says 已存在
 * instead of 已保存.
 */
function outcome({ name, created }: UnitCreateReply, isShown: boolean): string {
  if (!isShown) return `单位“${name}”已保存，但列表刷新失败，请重新打开单位。`;
  return `单位“${name}”${created ? '已保存' : '已存在'}，可在商品编辑页选择。`;
}
