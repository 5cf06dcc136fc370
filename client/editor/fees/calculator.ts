/*
 * Runs the fee calculator's dialog. Typed lines, presets and the last values meet in the shared
 * `inputs`, and showTotal then works out the sum, the complaint and which keys are enabled.
 * Opening empties the lines and begins a busy second in which taps count for nothing; the timer or
 * the closing of the dialog ends it. Submitting checks once more, keeps the lines as last values
 * and puts the total into the product's fee. startFeeCalculator has to run first, as it creates
 * `inputs`.
 */
import { $, rawHtml, setHtml } from '../../core/dom';
import { icon } from '../../ui/look/icons';
import { quantity } from '../../ui/numbers/amounts';
import { type FeeSum, feeLines, isTotal, sumOfFees, withOtherSign } from './entries';
import { calculatorDialog, feeLimits, fillFee, mayFillFee } from './fee-field';
import { complaints, FeeInputs } from './inputs';
import { readLastValues, readPresets, writeLastValues } from './stored';

/** Adds up what a shop pays on top of the cost, and fills in the product's total fee. */

/** The tap that opened it may have been one of many. */
const busyMs = 1000;

let inputs: FeeInputs | null = null;
/**
 * Read again at each opening; null keeps the key for the last values disabled.
 */
let lastValues: string[] | null = null;
/**
 * The timer is also the busy flag, so it must be set to undefined when it ends: clearTimeout alone
 * would leave the calculator busy.
 */
let busyTimer: ReturnType<typeof setTimeout> | undefined;

const isBusy = (): boolean => busyTimer !== undefined;
const part = <T extends HTMLElement>(selector: string): T | null => $<T>(`#posFeeCalculator ${selector}`);
const fieldSet = (): HTMLFieldSetElement | null => part('fieldset');

function allow(selector: string, isAllowed: boolean): void {
  const key = part<HTMLButtonElement>(selector);
  if (key) key.disabled = !isAllowed;
}

function complaintOf({ invalid: [first], total }: FeeSum): string {
  const line = first === undefined ? undefined : feeLines[first];
  if (line) return complaints[line.kind];
  const { min, max } = feeLimits();
  return isTotal(total, { min, max }) ? '' : `总费用要在 ${min}% 到 ${max}% 之间。`;
}

/** Null while there is something wrong, which it then shows. */
function showTotal(): number | null {
  const sum = sumOfFees(inputs?.texts ?? []);
  for (const [index, field] of inputs?.fields.entries() ?? []) {
    field.ariaInvalid = String(sum.invalid.includes(index));
  }
  const complaint = complaintOf(sum);
  // Grouping points are taken out and the decimal comma stays: 24.5 is shown as 24,5.
  const shown = quantity(sum.total, { atMost: 2 }).replaceAll('.', '');
  part('output')?.replaceChildren(complaint ? '合计 —' : `合计 ${shown}%`);
  part('.pos-fee-error')?.replaceChildren(complaint);
  // The keys depend on the busy state too, so showTotal must run again after settle.
  allow('[type="submit"]', !isBusy() && !complaint);
  allow('[data-fee-last]', !isBusy() && lastValues !== null);
  return complaint ? null : sum.total;
}

function refreshPresetKeys(): void {
  const { texts } = readPresets();
  for (const [index, key] of presetKeys().entries()) key.disabled = !texts[index];
}

const presetKeys = (): HTMLButtonElement[] => [
  ...(fieldSet()?.querySelectorAll<HTMLButtonElement>('[data-fee-preset]') ?? []),
];

/**
 * The index ties each key to its line, so the labels must stand in the order of feeLines. The keys
 * start disabled until refreshPresetKeys finds a preset for them. Their type is set because a
 * button in a form submits it by default.
 */
function addPresetKeys(): void {
  for (const [index, label] of [...(fieldSet()?.querySelectorAll('label') ?? [])].entries()) {
    const name = label.querySelector('.cap')?.textContent ?? '';
    const key = document.createElement('button');
    Object.assign(key, { type: 'button', className: 'key icon-only', title: '填入预设', disabled: true });
    key.dataset.feePreset = String(index);
    key.ariaLabel = `填入预设：${name}`;
    setHtml(key, rawHtml(icon('check')));
    label.after(key);
  }
}

function fillPreset(key: HTMLElement): void {
  const index = Number(key.dataset.feePreset);
  inputs?.writeOne(index, readPresets().texts[index] ?? '');
  showTotal();
}

/**
 * Works on the last line. An empty one becomes "-", which is no complete entry, so the total is
 * withheld until digits follow.
 */
function toggleSign(): void {
  const index = feeLines.length - 1;
  const field = inputs?.fields[index];
  if (!field) return;
  inputs?.writeOne(index, withOtherSign(field.value));
  field.focus();
  showTotal();
}

/**
 * Clearing the timer matters when the dialog closes within the busy second: it would otherwise
 * still fire, perhaps into the next opening.
 */
function settle(): void {
  clearTimeout(busyTimer);
  busyTimer = undefined;
  const fields = fieldSet();
  if (fields) fields.disabled = false;
}

function isKeyboardVisible(): boolean {
  try {
    // Without the app's bridge this is undefined and so false; a call that throws counts as no
    // keyboard too.
    return window.VarnoAndroid?.isProductKeyboardVisible?.() === true;
  } catch {
    return false;
  }
}

export function openFeeCalculator(): void {
  const dialog = calculatorDialog();
  const fields = fieldSet();
  if (!dialog || !fields) return;
  const hasKeyboard = isKeyboardVisible();
  if (!hasKeyboard && document.activeElement instanceof HTMLElement) document.activeElement.blur();
  // With the keyboard up the first field gets the focus below, which a disabled fieldset would
  // prevent. The capture listeners in bindFields then hold off the taps instead.
  fields.disabled = !hasKeyboard;
  inputs?.write([]);
  lastValues = readLastValues();
  refreshPresetKeys();
  busyTimer = setTimeout(() => {
    settle();
    showTotal();
  }, busyMs);
  // Comes after the timer is set, so that the submit key starts out disabled.
  showTotal();
  dialog.showModal();
  // On the title no keyboard opens by itself.
  (hasKeyboard ? inputs?.fields[0] : part('h2'))?.focus();
}

function fill(event: Event): void {
  event.preventDefault();
  const total = showTotal();
  // Compared with null because a total of 0 is a good one. When a check fails, the dialog stays
  // open with its lines.
  if (isBusy() || total === null || !mayFillFee()) return;
  writeLastValues(inputs?.texts ?? []);
  fillFee(total);
  calculatorDialog()?.close();
}

function fillLastValues(): void {
  if (isBusy() || !lastValues) return;
  inputs?.write(lastValues);
  showTotal();
}

function bindFields(fields: HTMLFieldSetElement): void {
  // Caught on the way down, these events reach neither the fields nor the click listener below
  // while the calculator is busy.
  for (const type of ['pointerdown', 'mousedown', 'click']) {
    fields.addEventListener(
      type,
      (event) => {
        if (!isBusy()) return;
        event.preventDefault();
        event.stopPropagation();
      },
      true,
    );
  }
  fields.addEventListener('click', ({ target }) => {
    // The tap may land on the icon inside the key, so the button around it is looked for.
    const key = target instanceof Element ? target.closest<HTMLElement>('button') : null;
    if (key?.matches('[data-toggle-sign]')) toggleSign();
    else if (key) fillPreset(key);
  });
}

/** Answers how to show new presets. */
export function startFeeCalculator(): () => void {
  const fields = fieldSet();
  if (!fields) return () => {};
  inputs = new FeeInputs(fields, { isBusy, onChange: showTotal });
  addPresetKeys();
  bindFields(fields);
  part('form')?.addEventListener('submit', fill);
  part('[data-fee-last]')?.addEventListener('click', fillLastValues);
  part('[data-cancel]')?.addEventListener('click', () => calculatorDialog()?.close());
  // The close event also comes when Escape closes the dialog, so the busy state ends there as
  // well.
  calculatorDialog()?.addEventListener('close', settle);
  return refreshPresetKeys;
}
