/*
 * Reads the filing form, marks its fields and leads the user to the one that needs putting right.
 * `readFiling` turns the controls into a filing for the rules, and `showFilingProblem` carries an
 * objection back to the field it names. `followForm` has the fields checked or their marks cleared
 * while they are filled in; the dates are followed elsewhere and only share their message line.
 */
import type { ProductRiskFiling } from '../../../contract/product-risk';
import { $, type FormControl, isFormControl } from '../../core/dom';
import { triggerOf } from '../../ui/dates/trigger';
import { tickedIssues } from './configuration';
import { showDateProblem } from './date-limits';
import { type FilingProblem, type FilledFiling, nameProblem, numberProblem } from './filing-rules';
import { bridge, riskPage } from './page';

export const filingForm = (): HTMLFormElement | null => $<HTMLFormElement>('#productRiskForm');

/**
 * Null without the form, or for whatever `isFormControl` turns down; the callers here pass over
 * that.
 */
function control(name: keyof ProductRiskFiling): FormControl | null {
  const found = filingForm()?.elements.namedItem(name);
  return isFormControl(found) ? found : null;
}

const textOf = (name: keyof ProductRiskFiling): string => control(name)?.value.trim() ?? '';

/**
 * Optional fields left empty become null, while number, name and colour stay empty texts, which
 * the rules then object to.
 */
export const readFiling = (): FilledFiling => ({
  barcode: textOf('barcode'),
  product_name: textOf('product_name'),
  color: textOf('color'),
  country: textOf('country') || null,
  issue_tags: tickedIssues(),
  transaction_start_date: textOf('transaction_start_date') || null,
  transaction_end_date: textOf('transaction_end_date') || null,
  note: textOf('note') || null,
});

/** The others are marked without words of their own. */
const messageLines: Partial<Record<keyof ProductRiskFiling, string>> = {
  barcode: '#productRiskBarcodeError',
  product_name: '#productRiskNameError',
};

/**
 * An empty message takes back both the mark and the words.
 */
function markField(name: keyof ProductRiskFiling, message: string): void {
  const field = control(name);
  if (field) field.ariaInvalid = message ? 'true' : null;
  const line = messageLines[name];
  if (line) $(line)?.replaceChildren(message);
}

/** Leads to the field that has to be put right; nothing waits to be sent any more. */
export function showFilingProblem({ field: name, message }: FilingProblem): void {
  riskPage.pending = null;
  const isDate = name === 'transaction_start_date' || name === 'transaction_end_date';
  if (isDate) showDateProblem(message);
  else markField(name, message);
  const field = control(name);
  // A date's own input would open the calendar.
  const shown = field instanceof HTMLInputElement ? (triggerOf(field) ?? field) : field;
  shown?.focus({ preventScroll: true });
  shown?.scrollIntoView({ block: 'center', behavior: 'smooth' });
  bridge().notice(message, true);
}

/** Typed text with the message it was told: each is said aloud once. */
let announced = '';

/**
 * An empty name is no mistake yet while the form is being filled in. Only messages about Chinese
 * characters or digits are also given as a notice, and only while typing: `Leche 3` gives one,
 * leaving the field doesn't repeat it, and `Leche 34` gives another as the text is new. A name
 * without a problem resets this, so the same mistake is told again later.
 */
function checkName(isTyping: boolean): void {
  const text = control('product_name')?.value ?? '';
  const problem = text.trim() ? nameProblem(text) : '';
  markField('product_name', problem);
  if (!problem) announced = '';
  if (!isTyping || !/中文|数字/.test(problem) || announced === text + problem) return;
  announced = text + problem;
  bridge().notice(problem, true);
}

function checkBarcode(): void {
  const text = textOf('barcode');
  // Empty text is passed on as the empty message, so clearing the field clears its mark.
  markField('barcode', text && numberProblem(text));
}

export function countNote(): void {
  $('#productRiskNoteCount')?.replaceChildren(String(control('note')?.value.length ?? 0));
}

export function followForm(): void {
  for (const type of ['input', 'blur']) control('barcode')?.addEventListener(type, checkBarcode);
  // A scanner ends with Enter, which would send the form with all else still empty.
  control('barcode')?.addEventListener('varno:scan', (event) => {
    event.preventDefault();
    checkBarcode();
    // Goes by the mark that `checkBarcode` has just set, so the order matters: a refused code
    // keeps the focus where it is.
    if (control('barcode')?.ariaInvalid !== 'true') control('product_name')?.focus();
  });
  control('product_name')?.addEventListener('input', () => checkName(true));
  control('product_name')?.addEventListener('blur', () => checkName(false));
  // Cleared without a check; the colour is judged again with the whole filing.
  control('color')?.addEventListener('change', () => markField('color', ''));
  control('note')?.addEventListener('input', () => {
    markField('note', '');
    countNote();
  });
}
