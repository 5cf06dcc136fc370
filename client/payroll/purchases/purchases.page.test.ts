/*
 * Drives the purchase rows in a browser page, from typed keys to the deduction, the list that is
 * read back and the summary line. The typing formatter listens on the document, so starting it
 * once is enough; `startPurchases` attaches to elements of the panel and has to run again for each
 * new body.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import rulesPanel from '../rules/panel.html?raw';
import { startPayrollTyping } from '../rules/typing';
import panel from './panel.html?raw';
import { applyOtherItems, readOtherItems, readPurchaseRows, renderPurchaseRows, startPurchases } from './rows';

// `formatAmount` calls this service whenever a field holds an amount; doing nothing here leaves
// payroll's own grouping as the only formatter.
provide({ formatDolarAmountInput: () => {} });
startPayrollTyping();

beforeEach(() => {
  // The rules panel is needed as well, since a new row takes its discount from
  // `#payrollPurchaseDiscount`.
  document.body.innerHTML = rulesPanel + panel;
  // Fields inside a closed block can't be typed into.
  element<HTMLDetailsElement>('.payroll-purchases').open = true;
  element<HTMLInputElement>('#payrollPurchaseDiscount').value = '10';
  startPurchases();
});

const cell = (name: string): HTMLInputElement => element(`[data-purchase="${name}"]`);
const deduction = (): string => element('#payrollPurchaseBody output').textContent.replaceAll('\u00a0', ' ');

test('a new row begins with the usual discount; one of its own stays, be it none', () => {
  renderPurchaseRows();
  expect(readPurchaseRows()).toEqual([{ name: '', amount: 0, discount: 10 }]);
  // A discount of 0 must not be mistaken for a missing one and become 10.
  const bought = [{ name: '<b>"Arroz"', amount: 1234567.5, discount: 0 }];
  renderPurchaseRows(bought);
  expect(readPurchaseRows()).toEqual(bought);
  expect(cell('amount').value).toBe('1,234,567.5');
});

test('what is kept from the wage follows what is typed', async () => {
  renderPurchaseRows();
  // The field starts out as "0", which would otherwise stand before the typed digits.
  await userEvent.fill(cell('amount'), '');
  await userEvent.type(cell('amount'), '12500.505');
  // Decimals are cut, not rounded: 12500.505 is kept as 12,500.50, and 10 % less makes 11,250.45.
  expect([cell('amount').value, deduction()]).toEqual(['12,500.50', '$ 11.250,45']);
  await userEvent.fill(cell('amount'), '');
  // At "1.420" the field turns to "1,420"; the remembered form lets the next ".000" be read as
  // thousands too.
  await userEvent.type(cell('amount'), '1.420.000');
  expect(cell('amount').value).toBe('1,420,000');
  // The reading is clamped to 100, so nothing is left to deduct.
  await userEvent.fill(cell('discount'), '150');
  expect([deduction(), readPurchaseRows()[0]?.discount]).toEqual(['$ 0,00', 100]);
});

test('the closed block tells what it adds and takes away, until the next settlement', () => {
  renderPurchaseRows([{ name: 'Arroz', amount: 10_000, discount: 10 }]);
  applyOtherItems({ otherBonus: 50_000, note: 'Feriado' });
  const gist = element('#payrollPurchaseGist');
  expect(gist.textContent.replaceAll('\u00a0', ' ')).toBe('购物 1 项 −$ 9.000,00 · 奖金 +$ 50.000,00');
  element('#payrollPurchaseBody button').click();
  applyOtherItems();
  expect([readPurchaseRows(), gist.textContent]).toEqual([[], '']);
  expect(readOtherItems()).toEqual({ otherBonus: 0, otherDeduction: 0, note: '' });
});
