/*
 * Fills prices into the editor's form and checks when a save is held back, when the warning
 * appears and whom the switch applies to. The save itself isn't run: the tests call the function
 * that decides whether to block it, where true means that the save stops.
 */
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';

const checkSwitch = () => element<HTMLInputElement>('#posRetailEndingConfirmationEnabled');
const warning = () => element('#posRetailPriceWarning');
const save = () =>
  services.blockSaveForRetailEndingConfirmation(
    services.getPosMoneyNumber(field('retail_price')),
    services.posEditorCostForCalculation(),
  );

// The switch is kept in local storage, so a test that turns it off would otherwise affect the
// next.
beforeEach(() => localStorage.clear());

test('an odd price is saved at the second press, and asked about again once it was touched', async () => {
  openForm();
  fill('cost_price', '1000');
  fill('retail_price', '1234');
  expect(warning().textContent).toContain('尾数');
  expect(save()).toBe(true);
  // The caret is placed in an animation frame, after the blocking call has returned.
  await nextFrame();
  const price = field('retail_price');
  expect([document.activeElement === price, price.value, price.selectionStart]).toEqual([true, '1234', 4]);
  expect(element('#posEditorStatus').textContent).toContain('请再次点击保存');
  expect(save()).toBe(false);
  // The same number again, yet the input withdraws the confirmation.
  fill('retail_price', '1234');
  expect(save()).toBe(true);
  // Here the price stays and the cost moves: 1234.00|1001.00 no longer matches the confirmed
  // 1234.00|1000.00.
  fill('cost_price', '1001');
  expect(save()).toBe(true);
  // 1239 ends in 9 and lies above 1001, so nothing is left to confirm.
  fill('retail_price', '1239');
  expect([save(), warning().textContent, warning().matches('.hidden')]).toEqual([false, '', true]);
});

test('a price is judged once it has been typed, not at its first digit', async () => {
  openForm();
  fill('cost_price', '1000');
  field('retail_price').focus();
  // 1 is below the cost of 1000 and has an odd ending, but the field still has the focus.
  await userEvent.keyboard('1');
  expect(warning().textContent).toBe('');
  await userEvent.keyboard('29');
  // Leaving the field brings the judgement on 129.
  field('retail_price').blur();
  expect(warning().textContent).toContain('低于成本价');
});

test('whoever switches the check off is no longer asked; other accounts are', () => {
  openForm();
  fill('retail_price', '1234');
  checkSwitch().click();
  expect([save(), warning().textContent, services.retailEndingConfirmationEnabled()]).toEqual([false, '', false]);
  // The setting is stored under the account, and this one has none, so the check is on again.
  Object.assign(state, { account: { id: '2' } });
  services.syncRetailEndingConfirmation();
  expect([checkSwitch().checked, save()]).toEqual([true, true]);
});

test('a price below cost outside the editor is asked about, whatever the switch says', async () => {
  const { questions } = openForm();
  // Switched off first, to show that the question outside the editor doesn't depend on it.
  checkSwitch().click();
  for (const [retail, cost] of [
    [null, 1000],
    [900, 0],
    [1000, 1000],
  ] as const) {
    expect(await services.confirmPosRetailBelowCost(retail, cost)).toBe(true);
  }
  // No price, no cost and a price equal to the cost each pass without a question.
  expect(questions).toEqual([]);
  await services.confirmPosRetailBelowCost(900, 1000, { continueScanning: true });
  expect(questions[0]?.message).toMatch(/900,00.*1\.000,00.*继续扫码？$/);
});
