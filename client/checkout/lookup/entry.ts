import { $ } from '../../core/dom';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { services } from '../../core/services';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { isTextEditable } from '../../ui/text-fields/text-edit-menu';
import { addCartLine } from '../cart/adding';
import { selectNeighbour } from '../cart/drawing';
import { focusCheckoutEntry } from '../session/entry-field';
import { setMessage } from '../session/message';
import { tillKey } from '../session/scope';
import { checkout } from '../state';
import { lookupBarcode } from './barcode';
import { isOutageBarcode } from './codes';
import { searchProductsByText } from './search';

/** One field for everything: a code, a name, or an amount with a category's key. */

const entryField = (): HTMLInputElement | null => $<HTMLInputElement>('#outageBarcodeInput');
const isShowing = (): boolean => $('#outageCheckoutDialog[open]') !== null;

async function submitCheckoutEntry(text: string): Promise<void> {
  const entry = text.trim();
  if (takeCategoryKey(entry) || (await takeLateCategoryKey(entry))) return;
  if (isOutageBarcode(entry)) await lookupBarcode(entry);
  else await searchProductsByText(entry);
  // What wasn't found gives way to the next code.
  const field = entryField();
  if (document.activeElement === field && field?.value.trim() === entry) field.select();
}

/** True for an entry that ends in a category's key, also when it couldn't be taken. */
function takeCategoryKey(entry: string): boolean {
  try {
    const item = window.VarnoCategoryShortcuts?.parseCheckout(entry, tillKey());
    if (!item) return false;
    const { quantity, ...record } = item;
    const field = entryField();
    // Who has waited may be typing the next one.
    if (addCartLine(record, quantity) && field?.value.trim() === entry) field.value = '';
  } catch (error) {
    setMessage(error instanceof Error ? error.message : String(error), 'error');
  }
  return true;
}

const amountAndSign = /^[\d+.,]+\D$/;
const longestWaitMs = 3000;

/** The cashier is quicker than the keys of a till that was just opened. Null when this is no entry that needs them. */
function lateKeysFor(entry: string): Promise<unknown> | null {
  const { categoryKeysTask: task } = checkout;
  return task && amountAndSign.test(entry) ? withinAnswerLimit(() => task, longestWaitMs).catch(() => {}) : null;
}

async function takeLateCategoryKey(entry: string): Promise<boolean> {
  const keys = lateKeysFor(entry);
  if (!keys) return false;
  setMessage('正在读取分类快捷键，请稍候…');
  const field = entryField();
  if (field) field.value = '';
  await keys;
  const next = field?.value;
  // What can't be taken is there to be corrected.
  if (field && !next) field.value = entry;
  const isTaken = takeCategoryKey(entry);
  // The next one may read the same.
  if (field && next) field.value = next;
  return isTaken;
}

const prepareTones = (): unknown => window.OutageCheckout?.scanFeedback?.prepare();

export function bindEntry(): void {
  const field = entryField();
  field?.addEventListener('input', (event) => {
    if (!isShowing() || (event instanceof InputEvent && event.isComposing)) return;
    // The key is the last thing typed: nobody need press Enter as well.
    const entry = field.value.trim();
    if (takeCategoryKey(entry)) return;
    void lateKeysFor(entry)?.then(() => {
      if (isShowing() && field.value.trim() === entry) takeCategoryKey(entry);
    });
  });
  const submit = (entry = field?.value ?? ''): void => {
    prepareTones();
    void submitCheckoutEntry(entry);
  };
  field?.addEventListener('keydown', (event) => {
    // Left to the browser, Enter would press the form's key, and all who follow presses would be asked first.
    if (event.key === 'Enter' && !event.isComposing && !event.defaultPrevented) {
      event.preventDefault();
      submit();
      return;
    }
    const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : null;
    if (step === null) return;
    event.preventDefault();
    selectNeighbour(step);
  });
  $('#outageBarcodeForm')?.addEventListener(
    'submit',
    (event) => {
      event.preventDefault();
      event.stopImmediatePropagation();
      submit();
    },
    true,
  );
  field?.addEventListener('varno:scan', (event) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    // Scanned right after a payment, its first digits went to the dialog that was just closing.
    submit(event.detail);
  });
  document.addEventListener('varno:scan', takeScan);
  document.addEventListener('keydown', followTyping);
  $('#outageSettingsDialog')?.addEventListener('varno:scan', keepInText, true);
}

/** Typed or scanned while the cursor stands on a key or a line. Its Enter would press that. */
function followTyping({ key, target, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
  const isText = key.length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey;
  if (isText && !isTextEditable(target) && focusCheckoutEntry()) entryField()?.select();
}

/** It may belong into the note of a shift. Its Enter would close that. */
function keepInText(event: Event): void {
  if (!event.bubbles) event.preventDefault();
}

/** A scanner's code reaches the order also while the cursor stands on a key or a line. */
function takeScan(event: CustomEvent<string>): void {
  if (event.defaultPrevented || !isShowing()) return;
  event.preventDefault();
  if (openDialogs().at(-1)?.id !== 'outageCheckoutDialog') {
    // Whoever looks at the products would never miss it in the order.
    services.notice(`条码 ${event.detail} 没有加入订单。请先完成或关闭眼前的窗口，再扫一次。`, true);
    return;
  }
  prepareTones();
  void lookupBarcode(event.detail);
}
