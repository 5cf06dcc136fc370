/*
 * Taps on a price inside an open editor dialog and checks which part of its value is selected.
 * Whole clicks come from the browser driver; the disturbed taps are put together from single
 * pointer events, so that something can happen between press and release.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, nextFrame, pretendHost } from '../page-under-test';
import { startDecimalFields } from './decimal-handlers';
import { startNumberSelection } from './selection';

const price = (): HTMLInputElement => element('[name="cost_price"]');
const form = (): HTMLFormElement => element('form');
const selected = (): string => price().value.slice(price().selectionStart ?? 0, price().selectionEnd ?? 0);

beforeAll(() => {
  // Must come before `startNumberSelection`, which asks for the host once and registers no
  // listeners outside the app.
  pretendHost('VarnoAndroid/1.0');
  startDecimalFields();
  startNumberSelection();
});
beforeEach(() => {
  document.body.innerHTML = `<dialog id="posProductEditor"><form id="posProductEditForm" data-mode="edit" data-barcode="1">
    <label><span>成本价</span><input name="cost_price" value="1.234"></label><input name="profit_percent" value="30"></form></dialog>`;
  element<HTMLDialogElement>('dialog').showModal();
});

const pointer = (type: string, target: Element, details: PointerEventInit = {}): void => {
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 1, isPrimary: true, ...details }));
};

test.each(['[name="cost_price"]', 'label > span'])(
  'a tap on %s selects the number, which typing replaces',
  async (target) => {
    await userEvent.click(element(target));
    expect(selected()).toBe('1.234');
    await userEvent.keyboard('5');
    await nextFrame();
    expect([price().value, selected()]).toEqual(['5', '']);
  },
);

test('a long press selects nothing', async () => {
  // 520 ms is just over the 500 ms that a tap may last.
  await userEvent.click(price(), { delay: 520 });
  expect(selected()).toBe('');
});

// Each disturbance comes between pointerdown and pointerup. The move starts from 0,0, so 8 by 8 is
// a distance of about 11.3, over the limit of 10 although neither axis is.
test.each<[string, () => void]>([
  ['moves', () => pointer('pointermove', price(), { clientX: 8, clientY: 8 })],
  ['has a second finger', () => pointer('pointerdown', price(), { pointerId: 2, isPrimary: false })],
  ['is taken by a scroll', () => pointer('pointercancel', price())],
  ['meets another product', () => (form().dataset.barcode = '2')],
  ['meets a locked field', () => (price().readOnly = true)],
])('a tap that %s selects nothing', (_, disturb) => {
  // Focus and a bare caret are given beforehand, so a missing focus can't be the reason that
  // nothing gets selected.
  price().focus();
  price().setSelectionRange(1, 1);
  pointer('pointerdown', price());
  disturb();
  pointer('pointerup', price());
  price().click();
  expect(selected()).toBe('');
});

test('leaves the selection to the editor where it offers that', async () => {
  window.selectPosEditorFieldValue = vi.fn();
  await userEvent.click(price());
  expect(window.selectPosEditorFieldValue).toHaveBeenCalledWith(price());
  // The hook lives on `window` and would otherwise outlast this test.
  delete window.selectPosEditorFieldValue;
});
