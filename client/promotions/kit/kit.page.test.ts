/*
 * Tries out the building blocks of the promotion editors in a real browser page: alerts and
 * questions, form fields and the block with a product's facts. The app's dialog is replaced by one
 * mock for both alerts and questions, whose answers each test gives by hand and at the moment it
 * needs. Window globals and phonePage.current are shared, so they are reset after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { AppBridge } from '../../core/bridge/app-bridge';
import { element } from '../../ui/page-under-test';
import type { DialogOptions } from '../../ui/services';
import { createLabelledField, fieldNumber } from './fields';
import { phonePage } from './phone-page';
import { createProductFacts } from './product-facts';
import { confirmPromotionAction, showPhoneAlert } from './questions';

/**
 * Holds the resolvers in the order of asking: answers[0] belongs to the first dialog of the test.
 */
const answers: ((confirmed: boolean) => void)[] = [];
const ask = vi.fn((_options?: DialogOptions | string) => new Promise<boolean>((answer) => answers.push(answer)));

beforeEach(() => {
  ask.mockClear();
  answers.length = 0;
  window.LumatraDialog = { confirm: ask, alert: ask, close: () => {} };
  // The open dialog stands for the editor: questions check its `open` attribute, and the product
  // block looks in it for the line that takes errors.
  document.body.innerHTML = '<dialog open><p class="promo-rule-error"></p></dialog>';
});
afterEach(() => {
  window.LumatraDialog = undefined;
  window.LumatraAppBridge = undefined;
  phonePage.current = null;
});

test('only the phone puts a message into a dialog, and one at a time', async () => {
  await page.viewport(1280, 800);
  expect([showPhoneAlert('a'), ask.mock.calls.length]).toEqual([false, 0]);
  await page.viewport(390, 844);
  // The second message also counts as taken, though no second dialog opens while the first is
  // unanswered.
  expect([showPhoneAlert('a'), showPhoneAlert('b'), ask.mock.calls.length]).toEqual([true, true, 1]);
  answers[0]?.(true);
  // Lets the reaction to the answer run, which clears the mark of an open alert; without this turn
  // "c" would be swallowed too.
  await Promise.resolve();
  showPhoneAlert('c');
  expect(ask).toHaveBeenLastCalledWith(expect.objectContaining({ message: 'c' }));
  // The mark lives in the module, so an unanswered alert would still block those of later tests.
  answers[1]?.(true);
});

test('a question counts as confirmed only while its editor is open', async () => {
  const confirm = () => confirmPromotionAction(element('dialog'), '确认移除商品？', '可乐', '将从活动中移除。', '移除');
  const answered = confirm();
  answers[0]?.(true);
  expect(await answered).toBe(true);
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ message: '“可乐”将从活动中移除。', focusCancel: true }));
  const late = confirm();
  // The editor closes before the answer comes, so even a "yes" ends as false.
  element<HTMLDialogElement>('dialog').close();
  answers[1]?.(true);
  expect(await late).toBe(false);
});

test('a quantity is at least one, a percentage at most a hundred', () => {
  const quantity = createLabelledField(document.body, '件数', 'quantity', 'number', 3, { min: '1', step: '1' });
  const percent = createLabelledField(document.body, '减免', 'discount_percent', 'amount', 150);
  // Setting the value from code fires no event, so the input event is sent by hand to trigger the
  // correction.
  const typed = ['-2', '', '0'].map((value) => {
    quantity.value = value;
    quantity.dispatchEvent(new Event('input'));
    return quantity.value;
  });
  expect([typed, fieldNumber(percent), percent.required]).toEqual([['1', '', '1'], 100, true]);
});

test('the block of a product shows its price, and leads to where that is changed', async () => {
  const prices: Record<string, number> = { a: 1234.5, b: 10 };
  const reopenProductDraft = vi.fn(async () => {
    throw new Error('商品已经删除');
  });
  // Has to be there before the input event below, as the block enables its button only with both a
  // barcode and this bridge method.
  window.LumatraAppBridge = { reopenProductDraft } as unknown as AppBridge;
  const block = createProductFacts(element('dialog'), { barcode: '', priceOf: (barcode) => prices[barcode] });
  const button = element<HTMLButtonElement>('button', block);
  const input = element<HTMLInputElement>('input', block);
  expect([button.disabled, block.textContent]).toEqual([true, expect.stringContaining('—')]);
  input.value = 'a';
  input.dispatchEvent(new Event('input', { bubbles: true }));
  expect(element('strong', block).textContent).toMatch(/1\.234,50/);
  button.click();
  // The click handler is asynchronous and catches the failure itself, so the text appears a little
  // later.
  await expect.poll(() => element('.promo-rule-error').textContent).toBe('商品已经删除');
  expect(reopenProductDraft).toHaveBeenCalledWith('edit', 'a');

  const editProduct = vi.fn(async () => {});
  // An open editor with its own editProduct goes before the app bridge, and is also given the
  // button that was pressed.
  phonePage.current = { editor: Object.assign(element('dialog'), { editProduct }), returnHost: document.body };
  button.click();
  expect(editProduct).toHaveBeenCalledWith({ barcode: 'a' }, button);
});
