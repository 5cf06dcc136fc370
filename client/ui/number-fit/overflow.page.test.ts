/*
 * Runs the shrinking of long numbers and the viewer dialog together in a browser, with the real
 * decimal handling of the fields. Each test gets a new product editor, while the listeners and the
 * viewer, once built, stay for the whole run. A typical test fills a field and clicks it with
 * `open`, changes the text in the dialog with `retype`, presses the apply button, and then
 * compares the field, the status line and whether the dialog is open.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startDecimalFields } from '../numbers/decimal-handlers';
import { element, nextFrame, pretendHost } from '../page-under-test';
import { startNumberOverflow } from './overflow';

const amount = (): HTMLInputElement => element('[name="specification"]');
const viewer = (): HTMLDialogElement => element('#numericInputFullDialog');
const text = (): HTMLInputElement => element('#numericInputFullValue');
const status = (): string => element('#numericInputFullStatus').textContent;

const frame = document.createElement('div');

beforeAll(() => {
  // Comes before `startNumberOverflow`, which asks for the host once and adds no listeners where
  // the viewer isn't active.
  pretendHost('VarnoWindows/2.0');
  startDecimalFields();
  document.body.append(frame);
  startNumberOverflow();
});
beforeEach(async () => {
  // The viewer outlives the editor that is replaced below; left open, it would refuse to open for
  // the next field.
  document.querySelector<HTMLDialogElement>('#numericInputFullDialog')?.close();
  frame.innerHTML = `<dialog id="posProductEditor"><form id="posProductEditForm" data-mode="edit" data-barcode="1">
    <button type="button">保存</button>
    <label><span>规格<small>上次 1</small><kbd>F3</kbd></span><input name="specification" class="pos-numeric-input" step="0.0001" max="999999999"
      style="width: 80px; font: 18px monospace; padding: 0 4px; border: 0"></label>
    <input name="cost_price" class="pos-money-input" style="width: 60px">
    <input name="similar_code" inputmode="numeric" style="width: 60px"></form></dialog>`;
  element<HTMLDialogElement>('#posProductEditor').showModal();
  await nextFrame();
});

/**
 * The input event has the size and the overflow mark worked out; the click then brings the focus,
 * and the viewer opens in a following frame.
 */
async function open(field: HTMLInputElement, value: string): Promise<void> {
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await userEvent.click(field);
  await nextFrame();
}

async function retype(value: string): Promise<void> {
  text().select();
  await userEvent.keyboard(value);
}

// 18px is the field's own size and 12px the smallest one; only the last value is still too wide
// there.
test.each([
  ['123', '18px', 'false'],
  ['12345678', '12.5px', 'false'],
  ['12345678,1234', '12px', 'true'],
])('%s is shown at %s and overflows: %s', async (value, fontSize, overflows) => {
  amount().value = value;
  amount().dispatchEvent(new Event('input', { bubbles: true }));
  await nextFrame();
  expect([amount().style.fontSize, amount().dataset.numericInputOverflow]).toEqual([fontSize, overflows]);
});

test('a number that does not fit opens whole, and closing does not open it again', async () => {
  await open(amount(), '12345678,1234');
  expect([viewer().open, text().value]).toEqual([true, '12.345.678,1234']);
  expect(element('#numericInputFullTitle').textContent).toBe('规格');
  await userEvent.keyboard('{Escape}');
  await nextFrame();
  // The focus is back on the field, which would open the viewer again but for `returningTo`.
  expect([viewer().open, document.activeElement]).toEqual([false, amount()]);
});

test.each([
  ['12346', '12.346'],
  ['12345678.5', '12.345.678,50'],
])('the field takes over %s as %s', async (typed, shown) => {
  await open(amount(), '12345678,1234');
  await retype(typed);
  element('[data-apply]').click();
  expect(viewer().open).toBe(false);
  amount().blur();
  expect(amount().value).toBe(shown);
});

test.each(['12.346', '12,346.5', '1.234,5'])('%s typed for a price reads as it does in the field', async (typed) => {
  const price = element<HTMLInputElement>('[name="cost_price"]');
  await userEvent.click(price);
  await userEvent.keyboard(typed);
  const inField = price.value;
  await open(price, '12345678,12');
  await retype(typed);
  expect(text().value).toBe(inField);
});

test('digits added to a grouped number are added to the number', async () => {
  await open(amount(), '12345678,1234');
  // The caret stands between 12 and the first point: the 9 makes the first group 129, and the
  // caret ends behind it, at 3.
  text().setSelectionRange(2, 2);
  await userEvent.keyboard('9');
  expect([text().value, text().selectionStart]).toEqual(['129.345.678,1234', 3]);
});

// `12-3` is no number at all. `12,34567` is one, so its refusal has to come from the trial copy or
// from reading the field again after the write.
test.each([
  ['12,34567', '请填写有效的数字。'],
  ['12-3', '请填写有效的数字。'],
])('%s, which the field cannot hold, is refused and nothing is lost', async (typed, message) => {
  await open(amount(), '12345678,1234');
  await retype(typed);
  element('[data-apply]').click();
  expect([viewer().open, status(), amount().value]).toEqual([true, message, '12.345.678,1234']);
  // The second attempt gets through because the refusal took the field's restored text as the new
  // state to compare with.
  await retype('7');
  element('[data-apply]').click();
  expect([viewer().open, amount().value]).toEqual([false, '7']);
});

test('nothing is written once the field holds something else or another product', async () => {
  await open(amount(), '12345678,1234');
  // The barcode is part of the scope noted on opening, so this alone makes the open viewer out of
  // date, though the field's text is the same.
  element<HTMLFormElement>('#posProductEditForm').dataset.barcode = '2';
  await retype('7');
  element('[data-apply]').click();
  expect([status(), amount().value]).toEqual(['商品资料已变化，请关闭后重新打开。', '12.345.678,1234']);
});

test('a locked field can be read only', async () => {
  amount().readOnly = true;
  // No input event is sent here: the overflow mark comes from the fit that is made when the field
  // gets the focus.
  amount().value = '12345678,1234';
  await userEvent.click(amount());
  await nextFrame();
  expect([text().readOnly, element('[data-apply]').hidden, element('[data-close]').textContent]).toEqual([
    true,
    true,
    '关闭',
  ]);
});

test('a code keeps its zeros', async () => {
  const code = element<HTMLInputElement>('[name="similar_code"]');
  await open(code, '0077900600236531');
  await retype('0077900600236538');
  element('[data-apply]').click();
  // Taken for a number, the code would lose its two leading zeros.
  expect(code.value).toBe('0077900600236538');
});

test('an amount in dollars takes no third decimal', async () => {
  const core = { ratePrecisionAllowed: (amountText: string) => !/[.,]\d{3}/.test(amountText) };
  Object.assign(window, { VarnoUsdPurchaseCore: core });
  const code = element<HTMLInputElement>('[name="similar_code"]');
  code.dataset.decimals = '2';
  await open(code, '123456789012,5');
  // Position 14 is the end of the text. The 6 makes `,56`, which the check allows; the 7 would
  // make `,567` and is stopped before it appears.
  text().setSelectionRange(14, 14);
  await userEvent.keyboard('67');
  expect([text().value, status()]).toEqual(['123456789012,56', '最多允许两位小数。']);
});
