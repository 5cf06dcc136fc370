/*
 * Keeps the reason for a stock change in step with the sign of the change and refuses sale
 * reasons. Each edit of the change field validates the reason again and, if the dialog is open,
 * swaps its choices. A picked reason is written into the field and announced as if typed, so it
 * passes through the same validation.
 */
import { $, html, setHtml } from '../../core/dom';
import { editorDialog, editorForm } from '../../core/navigation/product-editor';
import { isSaleReason } from '../../core/values/sale-reason';
import { decimalTextOf } from '../../ui/numbers/field-value';
import { reasonsFor } from './rules';

/** Why the stock changes: typed, or taken from the usual reasons. */

const refusedReason = '销售由收银自动扣减库存，请填写其他原因';

export const changeField = (): HTMLInputElement | null => $('#posInventoryDelta');
export const reasonField = (): HTMLInputElement | null => $('#posInventoryReason');
const dialog = (): HTMLDialogElement | null => $('#posInventoryReasonDialog');

function typedChange(): number {
  // Text that makes no finite number counts as 0, so it asks for no reason and offers no choices.
  const change = Number(decimalTextOf(changeField()));
  return Number.isFinite(change) ? change : 0;
}

export function validateInventoryReason(): boolean {
  const field = reasonField();
  const isRefused = field !== null && typedChange() !== 0 && isSaleReason(field.value);
  // The message makes the field invalid until an empty one replaces it, so it is set on each run.
  // With a change of 0 even a sale reason passes.
  field?.setCustomValidity(isRefused ? refusedReason : '');
  return !isRefused;
}

/** The choices follow the sign of the change, also while they are on screen. */
export function refreshInventoryReasons(): void {
  validateInventoryReason();
  const preset = $<HTMLButtonElement>('#posInventoryReasonPreset');
  const isDisabled = reasonField()?.disabled ?? true;
  if (preset) preset.disabled = isDisabled;
  // A disabled reason can't be filled in, so an open dialog has nothing left to do.
  if (isDisabled) dialog()?.close();
  else if (dialog()?.open) showReasons();
}

function showReasons(): void {
  const change = Math.sign(typedChange());
  const options = $('#posInventoryReasonOptions');
  // Going from 5 to 12 keeps the sign 1, and the buttons stay as they are; going to -3 rebuilds
  // them.
  if (!options || options.dataset.sign === String(change)) return;
  options.dataset.sign = String(change);
  const hints = ['库存减少', '请先填写库存增减数量。', '库存增加'];
  // The sign -1, 0 or 1 plus one gives the index: a change of -3 takes hints[0].
  $('#posInventoryReasonHint')?.replaceChildren(hints[change + 1] ?? '');
  setHtml(
    options,
    html`${reasonsFor(change).map((reason) => html`<button class="key" type="button">${reason}</button>`)}`,
  );
}

function chooseReason({ target }: MouseEvent): void {
  const choice = target instanceof Element ? target.closest('button') : null;
  const field = reasonField();
  // A click between the buttons finds no choice and leaves the dialog open.
  if (!choice || !field || field.disabled || !dialog()?.open) return;
  field.value = choice.textContent;
  // Setting the value fires nothing by itself; this event runs validateInventoryReason.
  field.dispatchEvent(new Event('input', { bubbles: true }));
  dialog()?.close();
}

export function startInventoryReasons(): void {
  for (const event of ['input', 'change']) changeField()?.addEventListener(event, refreshInventoryReasons);
  reasonField()?.addEventListener('input', validateInventoryReason);
  editorForm()?.addEventListener('posproductloaded', refreshInventoryReasons);
  $('#posInventoryReasonPreset')?.addEventListener('click', () => {
    refreshInventoryReasons();
    if (reasonField()?.disabled || dialog()?.open) return;
    dialog()?.showModal();
    // The refresh above fills the choices only in an open dialog, so the first filling has to
    // follow here.
    showReasons();
  });
  $('#posInventoryReasonOptions')?.addEventListener('click', chooseReason);
  $('[data-close-inventory-reason]')?.addEventListener('click', () => dialog()?.close());
  editorDialog()?.addEventListener('close', () => dialog()?.close());
}
