/*
 * Works the box calculator through its real panel markup, with clicks and keys, and reads fields,
 * totals and the snapshot for pictures. The calculator is started once, and its rows live in
 * module state, so they would carry over from test to test. Before each test all three modes are
 * therefore cleared, ending in the adding one, where a test begins unless it chooses another.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import markup from './panel.html?raw';
import { startBoxCalculator } from './start';

beforeAll(() => {
  // The markup has to stand first: without its panel, `startBoxCalculator` returns before it binds
  // anything.
  document.body.innerHTML = `<section id="boxCalculator">${markup}</section>`;
  startBoxCalculator();
  window.LumatraBoxCalculator?.activate();
});
beforeEach(() => {
  for (const mode of ['multiply', 'box', 'add']) {
    choose(mode);
    // The confirm button clears the chosen mode even while its dialog is closed. Whether notes are
    // shown is not reset by this.
    press('#confirmClearBoxCalculator');
  }
});

const press = (selector: string): void => element(selector).click();
const choose = (mode: string): void => press(`[data-calculator-mode="${mode}"]`);
/**
 * Hidden columns are left out, so an index depends on the mode: a row has one field when adding,
 * two when multiplying, three for boxes, and one more while notes are shown.
 */
const inputs = (): HTMLInputElement[] =>
  [...element('#boxCalculatorRows').querySelectorAll('input')].filter((input) => input.checkVisibility());
const values = (): string[] => inputs().map(({ value }) => value);
const locked = (): boolean[] => inputs().map(({ disabled }) => disabled);
const total = (): string[] =>
  ['#boxCalculatorTotal', '#boxCalculatorChineseTotal'].map((id) => element(id).textContent ?? '');
const typeInto = async (index: number, keys: string): Promise<void> => {
  inputs()[index]?.focus();
  await userEvent.keyboard(keys);
};

test('the confirm key alone fills row after row, and adds none to a blank one', async () => {
  choose('box');
  // 40 × 24 × 1250,5 is 1.200.480 and 3 × 12 × 99 is 3.564, together 1.204.044. The Enter after 99
  // opens the third row; the next two walk to its last field, and the third finds nothing further
  // and stays there.
  await typeInto(0, '40{Enter}24{Enter}1250.5{Enter}3{Enter}12{Enter}99{Enter}{Enter}{Enter}{Enter}');
  expect(values()).toEqual(['40,00', '24,00', '1.250,50', '3,00', '12,00', '99,00', '', '', '']);
  expect(document.activeElement).toBe(inputs()[8]);
  expect(total()).toEqual(['1.204.044,00', '一百二十万 四千零四十四']);
});

test('a number is edited as it was typed, and a decimal anywhere gives all of them two', async () => {
  await typeInto(0, '12345{Enter}');
  expect(values()).toEqual(['12.345', '']);
  inputs()[0]?.focus();
  expect(values()).toEqual(['12345', '']);
  // The field in hand keeps its own form, with the typed point as a comma, while the other one
  // gets two decimals. The sum is 12345 + 2.
  await typeInto(1, '2.0');
  expect([...values(), ...total()]).toEqual(['12.345,00', '2,0', '12.347,00', '一万 二千三百四十七']);
  // A second comma makes 2,0, of it: the error takes the place of the total until the comma is
  // deleted.
  await typeInto(1, '{End},');
  expect(total()).toEqual(['输入格式错误', '小数分隔符只能有一个，请检查输入']);
  expect(inputs()[1]?.validationMessage).toBe('小数分隔符只能有一个，请检查输入');
  await userEvent.keyboard('{Backspace}');
  expect(total()[0]).toBe('12.347,00');
});

test('the tabulator selects a number also where it is edited in another form', async () => {
  choose('multiply');
  await typeInto(0, '3{Enter}2400.5');
  inputs()[0]?.focus();
  // On focus the text changes from 2.400,50 to the form it is edited in. If the selection were
  // lost by that, the 7 would be added to the number instead of replacing it.
  await userEvent.tab();
  await userEvent.keyboard('7');
  expect(values()).toEqual(['3', '7']);
});

test('one blank row is open at a time', async () => {
  // Makes three blank rows, of which only the first is open. A number in it opens the second, and
  // deleting that number locks the second again.
  press('#addBoxCalculatorRow');
  press('#addBoxCalculatorRow');
  expect(locked()).toEqual([false, true, true]);
  await typeInto(0, '5');
  expect(locked()).toEqual([false, false, true]);
  await userEvent.keyboard('{Backspace}');
  expect(locked()).toEqual([false, true, true]);
});

test('each mode keeps its rows, and the last one is only cleared when the user says so', async () => {
  await typeInto(0, '7{Enter}-9{Enter}');
  expect([...total(), element('#boxCalculatorTotal').className]).toEqual(['-2', '负二', 'negative']);
  choose('multiply');
  await typeInto(0, '3{Enter}4');
  const [remove] = element('#boxCalculatorRows').querySelectorAll<HTMLElement>('[data-delete-row]');
  // The only row of this mode holds numbers, so its key just opens the dialog; the rows for adding
  // must come through the clearing unharmed.
  remove?.click();
  expect(element<HTMLDialogElement>('#clearBoxCalculatorDialog').open).toBe(true);
  press('#confirmClearBoxCalculator');
  expect(values()).toEqual(['', '']);
  choose('add');
  element('#boxCalculatorRows [data-delete-row]').click();
  expect([values(), total()[0]]).toEqual([['-9', ''], '-9']);
});

test('a note written with an input method is kept, and cut to ten characters', async () => {
  press('#toggleBoxCalculatorNotes');
  const [note] = inputs();
  note?.focus();
  // These are ten characters already, so of the keys that follow nothing fits any more.
  if (note) note.value = '马黛茶五百克装十二包';
  // Chromium says nothing more once the last letters are chosen.
  note?.dispatchEvent(new InputEvent('input', { bubbles: true, isComposing: true }));
  note?.dispatchEvent(new CompositionEvent('compositionend', { bubbles: true, data: '包' }));
  await userEvent.keyboard('  x{Enter}8{Enter}');
  expect(values()).toEqual(['马黛茶五百克装十二包', '8', '', '']);
  // Clearing the rows does not put the notes away, and the next test counts its fields without
  // them.
  press('#toggleBoxCalculatorNotes');
});

test('the pictures get the rows that hold something, with the numbers they have on the screen', async () => {
  choose('box');
  press('#toggleBoxCalculatorNotes');
  await typeInto(0, 'a{Enter}1{Enter}2{Enter}3{Enter}Té{Enter}{Enter}12{Enter}3.5');
  // Empties the first row again. It is left out of the snapshot, but the second keeps its number
  // 2.
  await typeInto(0, '{Backspace}{Enter}{Backspace}{Enter}{Backspace}{Enter}{Backspace}');
  // The notes are hidden now, yet their column is expected, because a row still holds one.
  press('#toggleBoxCalculatorNotes');
  expect(window.LumatraBoxCalculator?.getExportSnapshot?.()).toEqual({
    mode: 'box',
    total: '0,00',
    columns: [
      { key: 'note', label: '备注', numeric: false },
      { key: 'boxes', label: '箱数', numeric: true },
      { key: 'units', label: '箱规', numeric: true },
      { key: 'unitPrice', label: '单价', numeric: true },
      { key: 'subtotal', label: '小计', numeric: true },
    ],
    rows: [
      {
        rowNumber: 2,
        note: 'Té',
        expression: '— × 12 × 3,5',
        subtotal: '0,00',
        cells: ['Té', '—', '12,00', '3,50', '0,00'],
        hasInput: true,
      },
    ],
  });
});
