/*
 * Sorts key presses by where they happen: in one of the batch dialogs, in the search box, or in
 * the list, with F1 to F4 working outside the dialogs from anywhere. answerBatchKey makes that
 * choice and hands over to one function for each place. A key that the workspace answers goes to
 * takeEvent before busy or repeat is looked at, so a press that leads to nothing still counts as
 * taken.
 */
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { takeEvent } from '../../core/taken-event';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import { isPhoneLayout } from '../../ui/phone-layout';
import { isBatchEditInput, moveBatchFocus } from '../batch-changes-fields/focus';
import { choiceBoxes } from '../batch-changes-search/list';
import { runBatchSearchFromInput, setBatchSearchMode } from '../batch-changes-search/search';
import { batchDialogOpen, batchPricePreviewDialog, batchProductEditDialog } from '../batch-changes-state/dialogs';
import { type BatchSearchMode, batch } from '../batch-changes-state/workspace';
import { cancelBatchSave } from './editing';
import { closeBatchWorkspace } from './opening';

/** The workspace hears every key before the inquiry does, whose box and table it uses. */

const modes: Partial<Record<string, BatchSearchMode>> = { F1: 'barcode', F2: 'keyword', F4: 'internal' };
/**
 * Anchored at both ends, since F10, F11 and F12 begin with F1 too.
 */
const functionKeys = /^F[1-4]$/;

function answerInDialog(event: KeyboardEvent): void {
  const { key, keyCode, target, repeat } = event;
  // Only for the topmost dialog: one that lies over the preview gets Escape for itself.
  if (key === 'Escape' && lastOpenDialog() === batchPricePreviewDialog()) {
    // At the second press a browser closes a dialog without asking.
    takeEvent(event);
    cancelBatchSave();
  } else if (key === 'Escape' && batch.busy && lastOpenDialog() === batchProductEditDialog()) takeEvent(event);
  // While they compose, phones tell Enter by its code alone.
  const isEnter = key === 'Enter' || keyCode === 13;
  // Elsewhere Enter keeps its usual effect, such as pressing the button that has the focus.
  if (!isEnter || lastOpenDialog() !== batchProductEditDialog() || !isBatchEditInput(target)) return;
  takeEvent(event);
  // Held down, Enter would otherwise race through the fields.
  if (!batch.busy && !repeat) moveBatchFocus(target);
}

function changeMode(event: KeyboardEvent): void {
  takeEvent(event);
  if (batch.busy || event.repeat) return;
  const mode = modes[event.key];
  // F1, F2 and F4 only switch the mode; the search waits for Enter.
  if (mode) setBatchSearchMode(mode);
  else {
    // The key that the inquiry names there.
    const keys = document.querySelectorAll<HTMLElement>('#priceSearch [data-set-inquiry-search="internal"]');
    // F3 has no entry in modes and comes here. The click passes through takeInquiryKey to
    // chooseMode, so unlike the other three it also starts a search. Of several such keys, the one
    // on display is pressed.
    [...keys].find((key) => key.checkVisibility())?.click();
  }
  services.returnCursorToSearch();
}

async function search(input: HTMLInputElement): Promise<void> {
  services.setSearchHistoryOpen(false);
  // The phone's keyboard would cover what is found.
  if (isPhoneLayout() || isAndroidApp()) services.dismissInquirySearchKeyboard();
  await runBatchSearchFromInput();
  // The next code replaces this one.
  if (document.activeElement === input) input.select();
}

function answerInSearchBox(event: KeyboardEvent, input: HTMLInputElement): void {
  // Everything else is typing and goes on to the box. ArrowUp is taken although nothing follows,
  // as there is nothing above the box.
  if (!['Enter', 'Escape', 'ArrowDown', 'ArrowUp'].includes(event.key)) return;
  takeEvent(event);
  if (event.key === 'Enter') void search(input);
  else if (event.key === 'Escape') {
    // One step at a time: the workspace closes only if closeInquiryList had nothing to close.
    if (!services.closeInquiryList()) closeBatchWorkspace();
  } else if (event.key === 'ArrowDown') choiceBoxes()[0]?.focus();
}

/** From product to product, which Enter chooses as Space does; above the first one stands the search box. */
function goThroughList(event: KeyboardEvent, target: Element): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const boxes = choiceBoxes();
  // -1 when the focus is on no product's box.
  const present = target instanceof HTMLInputElement ? boxes.indexOf(target) : -1;
  if (event.key === 'Enter' && boxes[present]) {
    takeEvent(event);
    // The click fires the box's change event, so the choice takes the same path as one made with
    // the mouse, limit included.
    if (!event.repeat) boxes[present].click();
  }
  // Arrow keys in other controls keep their own meaning.
  if (!step || !target.matches('[data-batch-select], body, .market-table')) return;
  takeEvent(event);
  // From the page itself, ArrowDown gives -1 + 1 = 0, the first box, and ArrowUp gives -2, the
  // search box. On the last of five, 4 + 1 = 5 finds no box and the focus stays.
  const next = present + step;
  if (next < 0) services.returnCursorToSearch();
  else boxes[next]?.focus();
}

export function answerBatchKey(event: KeyboardEvent): void {
  const { target, key } = event;
  // Before the tests below, so that with a dialog open these keys are taken together with Ctrl,
  // Alt or Meta as well.
  if (batchDialogOpen() && functionKeys.test(key)) takeEvent(event);
  if (!batch.active || event.ctrlKey || event.altKey || event.metaKey) return;
  // 229 is the code that browsers report for a key which an input method is handling.
  const isComposing = event.isComposing || event.keyCode === 229;
  if (batchDialogOpen()) {
    // While text is being composed, Escape belongs to the input method and must not give up the
    // preview.
    if (!isComposing || key === 'Enter') answerInDialog(event);
    return;
  }
  // Any other open dialog keeps its keys to itself.
  if (isComposing || lastOpenDialog() || !(target instanceof Element)) return;
  if (functionKeys.test(key)) changeMode(event);
  else if (target instanceof HTMLInputElement && target.matches('#windowsInquiryInput, #globalSearchInput')) {
    answerInSearchBox(event, target);
  } else goThroughList(event, target);
}
