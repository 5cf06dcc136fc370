import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { dropUnsavedCategories, hasUnsavedCategories, isCategorySaveOpen } from '../settings-categories/panel';
import { refreshWindowsUnits } from '../settings-units/changes';
import { hasUnsavedUnits, isUnitSaveOpen } from '../settings-units/units';

/** What leads to another page, and what leads to another tab of this one. */
const pages =
  '#headerAccountButton, [data-tab], [data-management-tab], [data-team-tab], [data-tools-tab], [data-sales-tab], [data-overview-tab], [data-open-tab]';
const tabs = '[data-catalog-settings-tab]';

/** The user has agreed to lose it, and goes on. */
let isLeaving = false;

const hasUnsaved = (): boolean => hasUnsavedCategories() || hasUnsavedUnits();

const questions = {
  leave: { does: '离开', confirmText: '仍要离开', cancelText: '先不离开' },
  refresh: { does: '刷新', confirmText: '仍要刷新', cancelText: '先不刷新' },
};

/** True when nothing is lost, or the user doesn't mind. */
export async function mayLoseSettings(what: keyof typeof questions): Promise<boolean> {
  // A save without an answer waits here, whatever else is looked at; a new list would put an end to it.
  if (!hasUnsaved() && !(what === 'refresh' && isCategorySaveOpen())) return true;
  const { does, ...keys } = questions[what];
  const isGivenUp = await services.showVarnoConfirm({
    icon: '存',
    title: '商品设置还没有保存',
    message: `刚才调整的顺序或填写的内容还没有保存，${does}后会丢掉。`,
    ...keys,
    focusCancel: true,
  });
  if (!isGivenUp) return false;
  dropUnsavedCategories();
  if (hasUnsavedUnits()) void refreshWindowsUnits();
  return true;
}

export function startLeaving(): void {
  document.addEventListener('click', stopLeaving, { capture: true });
  window.addEventListener('beforeunload', (event) => {
    if (hasUnsaved() || isCategorySaveOpen() || isUnitSaveOpen()) event.preventDefault();
  });
}

function stopLeaving(event: MouseEvent): void {
  if (isLeaving || !(event.target instanceof Element) || !$('#catalogFoundation')?.checkVisibility()) return;
  const tab = event.target.closest<HTMLElement>(tabs);
  const way = tab ?? event.target.closest<HTMLElement>(pages);
  // The categories stay as they are while another tab is looked at; the units are read anew.
  if (!way || !(tab ? hasUnsavedUnits() : hasUnsaved())) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  void mayLoseSettings('leave').then((mayLeave) => mayLeave && go(way));
}

function go(way: HTMLElement): void {
  isLeaving = true;
  way.click();
  isLeaving = false;
}
