/*
 * Warns about a retail price with an unusual ending or below cost, and holds back the first save
 * until the same figures are saved again. Input in the form marks a field as being typed in, and
 * the warning waits until that field is left or a save is tried. The blocking call stores price
 * and cost as one text on the form; a second call with the same text lets the save through.
 * Editing the price removes that text. The switch is stored per account and silences both the
 * warning and the block, but not the question for prices changed elsewhere.
 */
import { $ } from '../../core/dom';
import { editorField, editorForm, setEditorStatus } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { readText, writeText } from '../../core/storage';
import { money } from '../../ui/numbers/amounts';
import { editorAccountKey } from '../surroundings';
import {
  retailEndingConfirmationValue,
  retailPriceBelowCost,
  retailPriceNeedsValidation,
  retailPriceWarningText,
} from './check-rules';

/** An odd retail price is saved at the second press only, unless the user has switched the check off. */

const retailEndingConfirmationKey = (): string => `varno-retail-ending-check-v1:${editorAccountKey()}`;
const checkSwitch = (): HTMLInputElement | null => $('#posRetailEndingConfirmationEnabled');

/**
 * With nothing stored the check is on; only the text `false` turns it off.
 */
const retailEndingConfirmationEnabled = (): boolean => readText(retailEndingConfirmationKey()) !== 'false';

function clearRetailEndingConfirmation(): void {
  delete editorForm()?.dataset.retailConfirmed;
}

function followSwitch(): void {
  // A confirmation given before the check was switched off must not count once it is on again.
  if (!checkSwitch()?.checked) clearRetailEndingConfirmation();
  services.updatePosRetailPriceWarning();
}

function saveRetailEndingConfirmation(): void {
  // A page without the switch stores `true`, which keeps the check on.
  writeText(retailEndingConfirmationKey(), String(checkSwitch()?.checked !== false));
  followSwitch();
}

function syncRetailEndingConfirmation(): void {
  const control = checkSwitch();
  // Setting `checked` from code fires no change event, so what follows from it is called by hand.
  if (control) control.checked = retailEndingConfirmationEnabled();
  followSwitch();
}

/** Half a price is nearly always below cost: a field is judged once it is left. */
let typedIn: EventTarget | null = null;

function finishTyping(): void {
  if (!typedIn) return;
  typedIn = null;
  services.updatePosRetailPriceWarning();
}

function updatePosRetailPriceWarning(): void {
  const line = $('#posRetailPriceWarning');
  // Both conditions are needed: a field that merely has the focus, without input, doesn't hold the
  // warning back.
  if (!line || (typedIn && typedIn === document.activeElement)) return;
  const text = retailEndingConfirmationEnabled()
    ? retailPriceWarningText(
        services.getPosMoneyNumber(editorField('retail_price')),
        services.posEditorCostForCalculation(),
      )
    : '';
  // A line written anew is read out again.
  if (line.textContent !== text) line.textContent = text;
  line.classList.toggle('hidden', !text);
}

function focusRetailPriceForConfirmation(): void {
  const field = editorField('retail_price');
  if (!field) return;
  services.rawPosMoneyField(field);
  // Scrolling is left to the frame below, which moves the page no further than needed.
  field.focus({ preventScroll: true });
  requestAnimationFrame(() => {
    field.setSelectionRange(field.value.length, field.value.length);
    field.scrollIntoView({ block: 'nearest' });
  });
}

/**
 * True means that the save must stop. The call also records what it asked about, so calling it
 * twice for one save would confirm the price unseen.
 */
function blockSaveForRetailEndingConfirmation(retail: number | null, cost: number | null): boolean {
  // Saving can happen with the focus still in the field, and the warning would then stay withheld.
  typedIn = null;
  services.updatePosRetailPriceWarning();
  const form = editorForm();
  if (!form || !retailEndingConfirmationEnabled() || !retailPriceNeedsValidation(retail, cost)) {
    // A price that needs no check drops the old confirmation, so returning to the odd price asks
    // again.
    clearRetailEndingConfirmation();
    return false;
  }
  const confirmed = retailEndingConfirmationValue(retail, cost);
  // With 1234 at 1000 the first press stores 1234.00|1000.00 and the second finds it. The text
  // stays, so a repeated save of the same figures, say after a failed one, passes too.
  if (form.dataset.retailConfirmed === confirmed) return false;
  form.dataset.retailConfirmed = confirmed;
  setEditorStatus('零售价尚未保存，请确认金额；如果正确，请再次点击保存。');
  focusRetailPriceForConfirmation();
  return true;
}

/** Prices changed outside the editor are asked about at once, whatever the switch says. */
async function confirmPosRetailBelowCost(
  retail: number | null,
  cost: number | null,
  { markForComputerPrint = false, continueScanning = false, product = '' } = {},
): Promise<boolean> {
  // Without a price, without a positive cost or with a price equal to the cost there is nothing to
  // ask. An unusual ending isn't asked about here either.
  if (!retailPriceBelowCost(retail, cost)) return true;
  let action = markForComputerPrint ? '保存并加入待打印' : '保存';
  // Takes precedence when both options are set.
  if (continueScanning) action = '保存并继续扫码';
  return services.showVarnoConfirm({
    icon: '!',
    title: '零售价低于成本价',
    message: `${product && `${product}\n`}零售价 ${money(retail)} 低于成本价 ${money(cost)}，确定要${action}？`,
    confirmText: `仍要${action}`,
  });
}

function openPosRetailEndingHelp(): void {
  void services.showVarnoHelp({
    icon: '?',
    title: '零售价校验',
    message:
      '零售价的个位不是 0 或 9，或者零售价低于成本价时，第一次保存会停下来请您核对；价格没错，再保存一次就行。\n\n关闭后不再提醒。这个开关只对当前账号在这台设备上有效。',
    confirmText: '知道了',
  });
}

export function startRetailPriceChecks(): void {
  provide({
    retailEndingConfirmationEnabled,
    syncRetailEndingConfirmation,
    clearRetailEndingConfirmation,
    updatePosRetailPriceWarning,
    blockSaveForRetailEndingConfirmation,
    confirmPosRetailBelowCost,
  });
  checkSwitch()?.addEventListener('change', saveRetailEndingConfirmation);
  $('#posRetailEndingHelpButton')?.addEventListener('click', (event) => {
    event.preventDefault();
    event.stopPropagation();
    openPosRetailEndingHelp();
  });
  const form = editorForm();
  // Before the fields themselves hear of it: other prices may follow from this one at once.
  form?.addEventListener('input', ({ target }) => (typedIn = target), true);
  // Unlike blur, focusout bubbles, so one listener on the form covers its fields.
  form?.addEventListener('focusout', finishTyping);
  editorField('retail_price')?.addEventListener('input', () => {
    // Needed for a price that is changed and typed back: the text would match again, though the
    // user had touched it. A changed cost is noticed by comparison instead.
    services.clearRetailEndingConfirmation();
    services.updatePosRetailPriceWarning();
  });
}
