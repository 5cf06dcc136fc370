import type { PayrollRules } from '../../../contract/payroll-settlement';
import { $ } from '../../core/dom';
import { payrollNumber } from '../settlement/numbers';
import { normalizePayrollRules } from '../settlement/rules';
import { ratesInWords, ruleGists } from './gists';
import { amountInField } from './typed-numbers';

/** Every rule has a control that is called after it, but for the weekdays, which have seven. */

type RuleWithControl = Exclude<keyof PayrollRules, 'fixedRestWeekdays'>;
type TickBox = HTMLInputElement & { type: 'checkbox' };
type RuleControl = HTMLInputElement | HTMLSelectElement;

const usualRules = normalizePayrollRules();
const rulesWithControl = Object.keys(usualRules).filter(
  (rule): rule is RuleWithControl => rule !== 'fixedRestWeekdays',
);

const controlOf = (rule: RuleWithControl): RuleControl | null =>
  $<RuleControl>(`#payroll${rule[0]?.toUpperCase()}${rule.slice(1)}`);

const weekdayBoxes = (): HTMLInputElement[] => [
  ...document.querySelectorAll<HTMLInputElement>('.payroll-weekdays input'),
];

const isTickBox = (control: RuleControl): control is TickBox => control.type === 'checkbox';

function shownValue(control: RuleControl): unknown {
  if (isTickBox(control)) return control.checked;
  return control instanceof HTMLSelectElement ? control.value : payrollNumber(control.value);
}

/** The rules that the form shows. A number that was left empty counts as its least value. */
export function readPayrollRules(): PayrollRules {
  const given: { [Rule in keyof PayrollRules]?: unknown } = {};
  for (const rule of rulesWithControl) {
    const control = controlOf(rule);
    if (control) given[rule] = shownValue(control);
  }
  given.fixedRestWeekdays = weekdayBoxes()
    .filter(({ checked }) => checked)
    .map(({ value }) => Number(value));
  return normalizePayrollRules(given);
}

/**
 * The same for whoever pays by them or keeps them: with a month of no days, one day would earn the whole wage. Fails with
 * what the user should know, and leads to the field.
 */
export function completePayrollRules(): PayrollRules {
  const control = emptyRule();
  if (!control) return readPayrollRules();
  for (let fold = control.closest('details'); fold; fold = fold.parentElement?.closest('details') ?? null) {
    fold.open = true;
  }
  control.ariaInvalid = 'true';
  control.focus();
  throw new Error(`请填写${captionOf(control)}`);
}

const emptyRule = (): RuleControl | null | undefined =>
  rulesWithControl.map(controlOf).find((control) => control?.required && !control.value.trim());

/** Somebody is just typing one of the numbers that a wage can't be reckoned without. */
export const isRuleMissing = (): boolean => Boolean(emptyRule());

function captionOf(control: RuleControl): string {
  const caption = control.closest('.field')?.querySelector('.cap');
  return (caption?.querySelector('label') ?? caption)?.textContent?.trim() ?? '';
}

export function applyPayrollRules(given: Partial<PayrollRules> = {}): void {
  const rules = normalizePayrollRules(given);
  for (const rule of rulesWithControl) {
    const control = controlOf(rule);
    if (!control) continue;
    if (isTickBox(control)) control.checked = Boolean(rules[rule]);
    else control.value = String(rules[rule]);
    control.ariaInvalid = null;
  }
  for (const box of weekdayBoxes()) box.checked = rules.fixedRestWeekdays.includes(Number(box.value));
  showGists();
}

export const readBaseAmount = (): number => payrollNumber($<HTMLInputElement>('#payrollBaseAmount')?.value);

export function applyBaseAmount(amount: number): void {
  const field = $<HTMLInputElement>('#payrollBaseAmount');
  if (field) field.value = amountInField(amount);
  showGists();
}

function showGists(): void {
  const rules = readPayrollRules();
  for (const [group, gist] of Object.entries(ruleGists)) {
    const output = $(`[data-payroll-gist="${group}"]`);
    if (output) output.textContent = gist(rules);
  }
  const rates = $('#payrollRateLine');
  if (rates) rates.textContent = isRuleMissing() ? '' : ratesInWords(readBaseAmount(), rules);
}

/** Shows a number as it will be reckoned with: 40 days of a month are 31. */
function showBounded({ target }: Event): void {
  const rule = rulesWithControl.find((name) => controlOf(name) === target);
  if (!rule || !(target instanceof HTMLInputElement) || isTickBox(target) || !target.value.trim()) return;
  target.value = String(readPayrollRules()[rule]);
}

export function startPayrollRules(): void {
  const form = $('#payrollRules');
  form?.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLElement) target.ariaInvalid = null;
    showGists();
  });
  form?.addEventListener('change', (event) => {
    showBounded(event);
    showGists();
  });
  $('#resetPayrollRules')?.addEventListener('click', () => applyPayrollRules());
  showGists();
}
