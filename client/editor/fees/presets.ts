/*
 * Runs the dialog in which the preset percentages are edited. Its fields are cloned once from the
 * calculator at the start; each press on the settings key then reads the stored presets, writes
 * them into the fields and opens the dialog. Submitting checks all texts, stores them, tells the
 * caller through onSaved and closes. If a check or the storing fails, the dialog stays open with a
 * message.
 */
import { $ } from '../../core/dom';
import { feeLines, isComplete } from './entries';
import { calculatorDialog, presetsDialog } from './fee-field';
import { complaints, FeeInputs } from './inputs';
import { readPresets, writePresets } from './stored';

/** Percentages that stay the same for months, kept so that one press fills them in. */

const complain = (text: string): void => $('#posFeePresets .pos-fee-error')?.replaceChildren(text);

/** The same captions and fields as in the calculator, without its keys. */
function copyFields(container: HTMLElement): void {
  for (const label of calculatorDialog()?.querySelectorAll('.pos-fee-fields label') ?? []) {
    const copy = label.cloneNode(true);
    container.append(copy);
  }
}

/**
 * Checks before it stores, so an incomplete text leaves the stored presets as they were.
 */
function save(inputs: FeeInputs, onSaved: () => void): void {
  const { texts } = inputs;
  // With every line complete this is -1, for which feeLines has no entry, and the code goes on to
  // store. Otherwise the first wrong line gives the message and the cursor.
  const wrong = feeLines.findIndex((line, index) => !isComplete(texts[index] ?? '', line));
  const line = feeLines[wrong];
  if (line) {
    complain(complaints[line.kind]);
    inputs.fields[wrong]?.focus();
  } else if (writePresets(texts)) {
    onSaved();
    presetsDialog()?.close();
  } else complain('这台设备没有存下预设，请清理存储空间后再试。');
}

export function startFeePresets(onSaved: () => void): void {
  const dialog = presetsDialog();
  const container = $('#posFeePresets .pos-fee-fields');
  if (!dialog || !container) return;
  copyFields(container);
  // FeeInputs collects its fields once, when it is made, so the copies have to be in the container
  // by now.
  const inputs = new FeeInputs(container);
  $('#posFeeCalculator [data-fee-settings]')?.addEventListener('click', () => {
    const { texts, isDamaged } = readPresets();
    // An empty text also takes away a complaint left from the last time.
    complain(isDamaged ? '有些预设无法识别，已忽略。' : '');
    inputs.write(texts);
    dialog.showModal();
    calculatorDialog()?.classList.add('pos-fee-presets-open');
  });
  // Tied to the close event, so the class goes however the dialog was closed: by cancelling, by
  // saving or by Escape.
  dialog.addEventListener('close', () => calculatorDialog()?.classList.remove('pos-fee-presets-open'));
  dialog.querySelector('[data-cancel]')?.addEventListener('click', () => dialog.close());
  dialog.querySelector('form')?.addEventListener('submit', (event) => {
    // The browser would otherwise submit the form; save alone decides whether the dialog closes.
    event.preventDefault();
    save(inputs, onSaved);
  });
}
