/*
 * Moves column rows by real key presses and checks their order, the focus and the disabled
 * buttons, with rows that are put into an already bound list, as when a dialog is filled late.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, nextFrame } from '../page-under-test';
import { startColumnReorder } from './columns';
import { startReorder } from './reorder';

const list = (): HTMLElement => element('#inquiryColumnSettingsRows');
const dialog = (): HTMLDialogElement => element('dialog');
const grip = (key: string): HTMLElement => element(`[data-column-key="${key}"] .inquiry-drag-handle`);
const order = (): string[] => [...list().children].map((row) => row.getAttribute('data-column-key') ?? '');
const lockedButtons = (): string[] =>
  [...list().querySelectorAll('button:disabled')].map((button) => button.getAttribute('aria-label') ?? '');

test('columns move by the keys of their grips, and the buttons at the ends of the list know it', async () => {
  document.body.innerHTML = '<dialog><div id="inquiryColumnSettingsRows"></div></dialog>';
  startReorder();
  startColumnReorder();
  const rows = ['name', 'unit', 'price'].map(
    (key) => `<div class="inquiry-column-setting-row" data-column-key="${key}">
      <span class="inquiry-drag-handle" aria-label="移动 ${key}">⠿</span>
      <button data-column-move="-1" aria-label="${key} up">↑</button>
      <button data-column-move="1" aria-label="${key} down">↓</button></div>`,
  );
  list().innerHTML = rows.join('');
  dialog().showModal();
  // The rows came after the start, so the page observer has to prepare their grips and buttons
  // first.
  await nextFrame();
  expect(lockedButtons()).toEqual(['name up', 'price down']);
  grip('price').focus();
  // From name, unit, price the first key gives name, price, unit and the second price, name, unit.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  expect([order(), document.activeElement]).toEqual([['price', 'name', 'unit'], grip('price')]);
  expect(lockedButtons()).toEqual(['price up', 'unit down']);
  // Leaves a dialog that is displayed but has no open attribute: the grip can still take the
  // focus, but `canStart` finds no `dialog[open]`, so the key must leave the order alone.
  dialog().close();
  dialog().show();
  dialog().removeAttribute('open');
  dialog().style.display = 'block';
  grip('price').focus();
  await userEvent.keyboard('{ArrowDown}');
  expect(order()).toEqual(['price', 'name', 'unit']);
});
