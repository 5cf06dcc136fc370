/*
 * Drives the order editor in a real browser page, by clicks and keys, and reads the results from
 * the last `onChange` call and from the cards. Reordering and the payment methods are started once
 * for all tests, while each test gets a fresh editor with a cleared mock. Further tests cover the
 * key badges and compare the catalogue's pictures with the computed styles.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { usualPaymentOrder } from '../../../contract/checkout';
import { element, nextFrame } from '../../ui/page-under-test';
import { startReorder } from '../../ui/reorder/reorder';
import type { PaymentMethodSetting, PaymentOrderEditor } from '../services';
import { methods } from './catalogue';
import { paymentIcon } from './icons';
import { createPaymentOrderEditor } from './order-editor';
import { startPaymentMethods } from './start';
import './icons.css';

const onChange = vi.fn<(methods: PaymentMethodSetting[]) => void>();
const enabled = (): string[] =>
  (onChange.mock.lastCall?.[0] ?? []).filter((method) => method.enabled).map(({ code }) => code);
const card = (code: string): HTMLElement => element(`[data-code="${code}"]`);
const press = (code: string, selector: string): void => element(selector, card(code)).click();
let editor: PaymentOrderEditor;

beforeAll(() => {
  startReorder();
  startPaymentMethods();
});
beforeEach(() => {
  onChange.mockClear();
  // The first three of the usual order are on: pesos, transfer and qr.
  const methods = usualPaymentOrder.map((code, index) => ({ code, enabled: index < 3 }));
  editor = createPaymentOrderEditor({ methods, canEdit: true, canSort: true, isCurrent: () => true, onChange });
  document.body.replaceChildren(editor.element);
});

test('payments are ticked, moved, dragged and put back', async () => {
  press('pesos', 'input');
  // A method that is switched off goes behind all others, so pesos is now the last code of the
  // whole list.
  expect([enabled(), onChange.mock.lastCall?.[0].at(-1)?.code]).toEqual([['transfer', 'qr'], 'pesos']);
  press('pvs', 'input');
  // A method that is switched on goes behind those already on, not back to its usual place.
  expect(enabled()).toEqual(['transfer', 'qr', 'pvs']);
  press('pvs', '[data-move="earlier"]');
  expect(enabled()).toEqual(['transfer', 'pvs', 'qr']);
  element('.store-payment-handle', card('qr')).focus();
  await userEvent.keyboard('{ArrowLeft}');
  expect(enabled()).toEqual(['transfer', 'qr', 'pvs']);
  expect(element('.store-payment-position', card('qr')).textContent).toBe('2');
  element('.store-payment-reset').click();
  expect(onChange.mock.lastCall?.[0].map(({ code }) => code)).toEqual(usualPaymentOrder);
  // The reset restores the order but keeps the ticks: pesos stays off and pvs stays on.
  expect(enabled()).toEqual(['transfer', 'qr', 'pvs']);
});

test('at the ends nothing moves, and a closed editor changes nothing', () => {
  press('pesos', '[data-move="earlier"]');
  editor.destroy();
  press('pesos', 'input');
  // The click unticks the box before the editor hears of it, so a destroyed editor has to tick it
  // again.
  expect([onChange.mock.calls.length, element<HTMLInputElement>('input', card('pesos')).checked]).toEqual([0, true]);
});

test('the keys of older software stand beside the names once, however often the editor is drawn', async () => {
  await nextFrame();
  press('qr', 'input');
  // Each tick redraws the cards without badges; the page observer needs a frame to put them back.
  await nextFrame();
  press('qr', 'input');
  await nextFrame();
  const badges = [...document.querySelectorAll('.payment-native-shortcut')].map((badge) => badge.textContent);
  expect(badges.sort()).toEqual(['F2', 'F3', 'F4', 'F6', 'F7', 'F8']);
  expect(document.querySelectorAll('.payment-native-shortcut-reference')).toHaveLength(1);
});

test('pictures are known by their method alone', () => {
  const icons = window.VarnoPaymentIcons;
  expect(icons?.html('qr')).toContain('class="payment-icon payment-icon-qr"');
  expect([icons?.html('f9'), icons?.element('f9').outerHTML, icons?.imageInfo('f9')]).toEqual([
    '',
    '<span></span>',
    null,
  ]);
});

test.each(methods)('$code has the picture that the style sheet cuts out for it', ({ code, path, crop }) => {
  document.body.replaceChildren(paymentIcon(code));
  const style = getComputedStyle(element('.payment-icon'));
  // The custom properties carry the names of the crop's members, so qr must give 40, 140, 280 and
  // 275 in that order.
  const cut = Object.keys(crop).map((side) => Number(style.getPropertyValue(`--${side}`)));
  expect([cut, style.getPropertyValue('--sheet')]).toEqual([Object.values(crop), expect.stringContaining(path)]);
});
