/*
 * Moves the cursor through the edit dialog's text inputs, as Enter does. The order is that of the
 * document, which the price layout rearranges, so it has to be looked up afresh at each step. The
 * unit input is settled before it is left and holds the cursor while its text isn't valid.
 */
import { batchUnitInput } from '../batch-changes-choices/dialog-fields';
import { closeBatchMenus } from '../batch-changes-choices/menus';
import { resolveBatchUnit } from '../batch-changes-choices/unit-field';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { showBatchEditStatus } from '../batch-changes-state/status';
import { refreshBatchFields } from './form';

const typedInputs =
  'input:is([data-batch-price-input], [data-batch-value], [data-batch-unit-input]):not([type="hidden"])';

/** Where Enter goes on to the next field; the choices have an Enter of their own. */
export const isBatchEditInput = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches(typedInputs);

function batchEditInputs(): HTMLInputElement[] {
  const inputs = batchProductEditDialog()?.querySelectorAll<HTMLInputElement>(typedInputs) ?? [];
  // Disabled, read-only and hidden inputs can't take the next text, so they are passed over.
  return [...inputs].filter((input) => !input.disabled && !input.readOnly && input.checkVisibility());
}

export function moveBatchFocus(input: HTMLInputElement): void {
  // The unit is typed as text and has to be resolved first; an invalid one shows its message and
  // ends the step here.
  if (input === batchUnitInput()) {
    resolveBatchUnit();
    refreshBatchFields();
    if (input.validationMessage) {
      showBatchEditStatus(input.validationMessage, true);
      input.reportValidity();
      return;
    }
    showBatchEditStatus('');
  }
  closeBatchMenus();
  const following = (other: HTMLInputElement): boolean =>
    Boolean(input.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);
  // The query returns document order, so the first input that follows is the nearest one. After
  // the last there is none, and the cursor leaves the field.
  const next = batchEditInputs().find(following);
  if (!next) {
    input.blur();
    return;
  }
  next.focus();
  next.select();
}
