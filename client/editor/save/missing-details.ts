import { $ } from '../../core/dom';
import { onLeavingEditorView } from '../opening/modes';

/**
 * A new product that exists already, but without the net content, the Chinese name or the photo that were typed for it.
 * The next save sends only these, so nothing else may be changed until then.
 */

const others = '[name]:not([type="hidden"], .told, [name="chinese_name"]), #clearPosPromotion';

function allowOthers(form: HTMLFormElement, isAllowed: boolean): void {
  for (const control of form.querySelectorAll(others)) control.toggleAttribute('disabled', !isAllowed);
}

export function askForMissingDetails(form: HTMLFormElement): void {
  allowOthers(form, false);
  onLeavingEditorView(() => allowOthers(form, true));
  const quantity = $<HTMLInputElement>('#posNetQuantity');
  quantity?.closest('details')?.setAttribute('open', '');
  quantity?.focus();
}
