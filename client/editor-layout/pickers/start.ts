import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { editorDialog } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { startCategoryPicker } from './category-picker';
import { startDropdowns } from './dropdowns';
import { matchesTyped } from './match';

/** The list of units belongs to the editor; on the phone it opens like the others. */
function attachUnitMenu(): void {
  const input = $<HTMLInputElement>('#posUnitCodeInput');
  if (!input) return;
  input.placeholder = '';
  input.ariaLabel = '单位';
  const menu = $('#posUnitPickerMenu');
  // Beside its field the column would have to lie over the save keys.
  if (menu) editorDialog()?.append(menu);
  const close = (returnsFocus: boolean): void => {
    services.closePosUnitPicker();
    if (returnsFocus) input.focus({ preventScroll: true });
  };
  const anchor = (): HTMLElement | null => input.parentElement;
  window.VarnoAndroidEditorDropdowns?.attach(menu, null, '选择单位', anchor, close);
}

export function startPickers(): void {
  window.VarnoAndroidEditorMatch = matchesTyped;
  if (!isAndroidApp()) return;
  startDropdowns();
  attachUnitMenu();
  startCategoryPicker();
}
