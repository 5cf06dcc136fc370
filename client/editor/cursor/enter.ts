import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { disarmPosEditorNumericOverwrite, selectForOverwriting } from '../numbers/overwrite';
import { movePosEditorFocusToNext } from './stepping';

/** The phone app has keys of its own, one of them red: by it Enter saves too. */
function mainSaveKey(): HTMLButtonElement | undefined {
  const keys = document.querySelectorAll<HTMLButtonElement>('#posProductEditor [data-pos-save].main');
  return [...keys].find((key) => key.checkVisibility());
}

/** A save that doesn't close the editor gives the cursor back: often it only asks for a second Enter. */
async function saveFromField(field: HTMLElement): Promise<void> {
  const key = mainSaveKey();
  if (!key || key.disabled) return;
  const token = state.posProductLoadToken;
  disarmPosEditorNumericOverwrite(field);
  field.blur();
  try {
    await services.savePosProduct(key);
  } catch (error) {
    services.reportPosProductSaveFailure(error);
  }
  const isIdle = document.activeElement?.matches('body, #posProductEditor');
  if (!isIdle || !isEditorOpen() || token !== state.posProductLoadToken) return;
  field.focus({ preventScroll: true });
  selectForOverwriting(field);
}

/** Enter leads from field to field, and saves from the retail price. */
export function leaveByEnter(field: HTMLElement): void {
  if (field.getAttribute('name') === 'retail_price') void saveFromField(field);
  else movePosEditorFocusToNext(field, true);
}
