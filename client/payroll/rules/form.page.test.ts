/*
 * Checks the rules form against its real panel: what it reads at the start, whether each control
 * is tied to its rule, and how empty and excessive numbers are treated. Each test gets new markup
 * and new listeners.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PayrollRules } from '../../../contract/payroll-settlement';
import { element } from '../../ui/page-under-test';
import { normalizePayrollRules } from '../settlement/rules';
import { applyBaseAmount, applyPayrollRules, completePayrollRules, readPayrollRules, startPayrollRules } from './form';
import panel from './panel.html?raw';

const field = (id: string): HTMLInputElement => element(`#payroll${id}`);

beforeEach(() => {
  // The cycle is a rule whose control isn't taken from the panel, so the page gets a select with
  // the id that the form looks for.
  document.body.innerHTML = `${panel}<select id="payrollCycle"><option>biweekly</option><option>weekly</option></select>`;
  startPayrollRules();
});

test('the form begins with the usual rules, and comes back to them', () => {
  // Starting the form writes no rules into it, so this compares the values in the panel's markup
  // with the defaults of `normalizePayrollRules`; change both together.
  expect(readPayrollRules()).toEqual(normalizePayrollRules());
  applyPayrollRules(unusual);
  element('#resetPayrollRules').click();
  expect(readPayrollRules()).toEqual(normalizePayrollRules());
});

/**
 * Values within their limits, so that normalizing leaves them alone. The 0, the fractions and the
 * `false` ones show that none of these falls back to a default.
 */
const unusual: PayrollRules = {
  ...{ payBasis: 'hourly', cycle: 'weekly', monthlyDivisor: 26, standardHours: 7.25, restRuleType: 'monthly' },
  ...{ weeklyRestDays: 1.5, monthlyRestDays: 4, fixedRestPaid: false, fixedRestWeekdays: [0, 5], weeklyMinimumDays: 3 },
  ...{ presentismoPercent: 8.33, presentismoMaxAbsences: 0.5, presentismoMaxLate: 20, lateGraceMinutes: 5 },
  ...{
    lateMultiplier: 2,
    overtimeMultiplier: 1.75,
    holidayMultiplier: 3,
    makeupMultiplier: 0,
    makeupOffsetsLate: false,
  },
  ...{ paidLeavePresentismo: false, purchaseDiscountEnabled: false, purchaseDiscount: 12.5 },
};

test('each rule is read from where it was written', () => {
  applyPayrollRules(unusual);
  expect(readPayrollRules()).toEqual(unusual);
});

test.each([
  ['MonthlyDivisor', '请填写月薪折日天数'],
  ['StandardHours', '请填写标准每天工时'],
])('nobody is paid while %s is empty', (id, message) => {
  // Set from code, so no `input` event takes part: the check has to look at the field itself.
  field(id).value = '';
  expect(completePayrollRules).toThrow(message);
  // The field can take the focus only because the folds around it were opened first.
  expect(document.activeElement).toBe(field(id));
  field(id).value = '25';
  // Both sides read the same form, so the comparison holds whatever limits apply to 25.
  expect(completePayrollRules()).toEqual(readPayrollRules());
});

test('a number beyond its limits is shown as it counts', async () => {
  // `fill` can't reach a field inside a closed fold.
  field('MonthlyDivisor').closest('details')?.setAttribute('open', '');
  await userEvent.fill(field('MonthlyDivisor'), '40');
  // Limits are applied on `change`, which comes when the field is left; while typing, 40 would
  // stand.
  await userEvent.tab();
  expect(field('MonthlyDivisor').value).toBe('31');
});

test('the base amount says what a day and an hour of it are', () => {
  // With 30 days and 8 hours, 1,000,000.5 makes 33,333.35 a day and 4,166.67 an hour.
  applyBaseAmount(1_000_000.5);
  expect(field('BaseAmount').value).toBe('1,000,000.5');
  expect(element('#payrollRateLine').textContent.replaceAll('\u00a0', ' ')).toBe(
    '每天 $ 33.333,35 · 每小时 $ 4.166,67',
  );
});
