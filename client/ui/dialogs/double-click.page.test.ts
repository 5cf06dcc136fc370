/*
 * Checks with real double clicks and made-up touch events that a second quick click counts only if
 * no dialog has opened or closed since the first. A button behind everything fills the window, so
 * a click that gets past a dialog reaches it and is counted by the row mock.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { startRequestBusy } from '../notices/request-busy';
import { element } from '../page-under-test';
import { dialogService, startDialog } from './dialog';

startRequestBusy();
startDialog();

const row = vi.fn();
const fill = 'position: fixed; inset: 0; width: 100vw; height: 100vh; max-width: none; max-height: none';
let key: HTMLButtonElement;

beforeEach(() => {
  row.mockClear();
  // A new button each time also drops the listeners that a test has added to the old one.
  document.querySelector('#behind')?.remove();
  document.body.insertAdjacentHTML('beforeend', `<button id="behind" style="${fill}">商品</button>`);
  key = element('#behind');
  key.addEventListener('click', row);
});

test('both clicks of a double click count where nothing opens or closes', async () => {
  await userEvent.dblClick(key);
  expect(row).toHaveBeenCalledTimes(2);
});

test('a double click on a key that asks something leaves the question open', async () => {
  let answer: boolean | undefined;
  key.addEventListener('click', () => void dialogService.confirm('清除？').then((confirmed) => (answer = confirmed)));
  // Near the corner the second click falls on the backdrop of the dialog just opened, which would
  // decline the question.
  await userEvent.dblClick(key, { position: { x: 2, y: 2 } });
  expect([element<HTMLDialogElement>('#varnoActionDialog').open, answer]).toEqual([true, undefined]);
  await userEvent.click(element('#varnoActionConfirm'));
  await vi.waitFor(() => expect(answer).toBe(true));
});

test('a double click on a confirmation neither presses what lies behind nor answers the next question', async () => {
  const first = dialogService.confirm('保存？');
  const second = dialogService.confirm('也删除？');
  await userEvent.dblClick(element('#varnoActionConfirm'));
  expect(await first).toBe(true);
  expect(element('#varnoActionMessage').textContent).toBe('也删除？');
  await userEvent.dblClick(element('#varnoActionConfirm'));
  expect(await second).toBe(true);
  expect(row).not.toHaveBeenCalled();
});

test('a phone tells two quick taps from two slow ones by their time', async () => {
  const tap = (at: number, from: Element): void => {
    const event = new PointerEvent('click', { bubbles: true, detail: 1, pointerType: 'touch', clientX: 9, clientY: 9 });
    Object.defineProperty(event, 'timeStamp', { value: at });
    from.dispatchEvent(event);
  };
  void dialogService.confirm('保存？');
  tap(10_000, element('#varnoActionConfirm'));
  // This tap comes 200 ms after the first at the same point, within 350 ms and 24 pixels, and the
  // dialog has closed in between, so it is dropped. The tap at 11,000 is 800 ms later and starts
  // afresh; the one at 11,200 is quick, but no dialog has changed.
  tap(10_200, key);
  expect(row).not.toHaveBeenCalled();
  tap(11_000, key);
  tap(11_200, key);
  expect(row).toHaveBeenCalledTimes(2);
});
