/*
 * Drives both calculators in a real browser page, from the keys pressed to the texts shown. The
 * panel is built once and shared by the tests, while the custom formula is put back to one blank
 * row and one new column before each of them. Controls are found by their visible names, and
 * results are read from the table, the two totals or the export snapshot. The later steps of a
 * test build on the rows its earlier ones left.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import markup from '../box-calculator/panel.html?raw';
import { startBoxCalculator } from '../box-calculator/start';
import { clearRows, insertColumn, sheet } from './sheet';
import { startCustomCalculator } from './start';
import table from './table.html?raw';

// The calculator of boxes starts first: joinActivation in start.ts wraps the activate function of
// window.LumatraBoxCalculator and does nothing if that object isn't there yet.
beforeAll(() => {
  const panel = markup.replace('<!-- include tools/custom-calculator/table.html -->', table);
  document.body.innerHTML = `<section id="boxCalculator">${panel}</section>`;
  startBoxCalculator();
  startCustomCalculator();
});
// The new column is an unconfigured addition. Pressing the mode comes last, because that draws the
// table from the sheet just reset. Rounding and the display of notes are not reset here.
beforeEach(() => {
  clearRows();
  sheet.columns = [];
  insertColumn();
  mode('自定义').click();
});

/**
 * Takes the first visible match in document order. A string must equal the whole label, a pattern
 * may match a part of it, and an aria-label counts before the text. Hidden controls are passed
 * over, so the calculator that is closed can't answer for the open one.
 */
function control(name: string | RegExp, root: ParentNode = document): HTMLElement {
  const found = [...root.querySelectorAll<HTMLElement>('button, input')].find((one) => {
    const label = one.ariaLabel ?? one.textContent?.trim() ?? '';
    return one.checkVisibility() && (typeof name === 'string' ? label === name : name.test(label));
  });
  if (!found) throw new Error(`There is no ${name}.`);
  return found;
}
const mode = (name: string): HTMLElement => control(name, element('.box-calculator-mode-grid'));
/**
 * Looks up each name just before its click, since a click may redraw the table or rebuild the menu
 * and so replace the buttons.
 */
const press = (...names: (string | RegExp)[]): void => {
  for (const name of names) control(name).click();
};
const closeMenu = (): Promise<void> => userEvent.keyboard('{Escape}');

async function type(field: string, keys: string): Promise<void> {
  control(field).focus();
  await userEvent.keyboard(keys);
}

/** What the rows show, from left to right. */
const rows = (): string[] =>
  [...element('#customCalculatorRows').querySelectorAll('tr')].map((row) =>
    [...row.querySelectorAll('input'), element('[data-column="subtotal"]', row)]
      .map((cell) => (cell instanceof HTMLInputElement ? cell.value : cell.textContent))
      .join(' | '),
  );
const total = (): string[] =>
  ['#boxCalculatorTotal', '#boxCalculatorChineseTotal'].map((id) => element(id).textContent ?? '');

test('a price is typed as the shop writes it', async () => {
  for (const [keys, shown] of [
    ['1.460,50', '1460,50'],
    ['1,460.50', '1460,50'],
    ['1.460.000', '1460000'],
    ['12.5', '12,5'],
    ['1.460{Backspace}7', '1,47'],
  ] as const) {
    // The field is the same in each round, so its content is selected for the new keys to replace
    // it.
    const field = control('第 1 行基础数值');
    if (field instanceof HTMLInputElement) field.select();
    await type('第 1 行基础数值', keys);
    // The keys stand on both sides of the comparison, so that a failure tells which case it was.
    expect([keys, field]).toEqual([keys, expect.objectContaining({ value: shown })]);
  }
});

test('the value for all rows outlives the first row, and each row keeps it afterwards', async () => {
  // Enter goes from the base to the operation and on to a new row, which gives bases 10, 20 and
  // 30. Making the column fixed keeps the 5 of the first row and drops the 7 of the second.
  await type('第 1 行基础数值', '10{Enter}5{Enter}20{Enter}7{Enter}30');
  press(/^设置运算/, '× 乘法', /^固定值/);
  await closeMenu();
  expect(rows()).toEqual(['10 | 5 | 50', '20 | 5 | 100', '30 | 5 | 150']);

  // The confirm key passes over what stands in the first row.
  await type('第 3 行基础数值', '{Enter}1,5{Enter}{Enter}');
  expect(rows()).toEqual([
    '10,00 | 5,00 | 50,00',
    '20,00 | 5,00 | 100,00',
    '30,00 | 5,00 | 150,00',
    '1,50 | 5,00 | 7,50',
    ' | 5,00 | ',
  ]);
  // The second name is looked up after the first row is gone, so it means the row with 1,50.
  // Deleting the first row hands its 5 on to the row with 20, and the total is 100 + 150.
  press('删除此行，第 1 行', '删除此行，第 3 行');
  expect(rows()).toEqual(['20 | 5 | 100', '30 | 5 | 150', ' | 5 | ']);
  expect(total()).toEqual(['250', '二百五十']);

  // Switching the fixed value off copies the 5 into each row. The 4 typed next therefore changes
  // one row, and deleting the first row passes nothing on.
  press(/^设置运算/, /^固定值/);
  await closeMenu();
  await type('第 2 行乘法', '{Backspace}4');
  press('删除此行，第 1 行');
  expect(rows()).toEqual(['30 | 4 | 120', ' | 5 | ']);
});

test('columns come and go with their values, wherever they stand', async () => {
  await type('第 1 行基础数值', '100{Enter}20');
  press(/^设置运算/, '在后面插入一列');
  await type('第 1 行加法', '{End}');
  const [, second] = sheet.columns;
  // Both columns are additions at this point and have the same label, so the search is limited to
  // the header of the second.
  control(/^设置运算，当前加法/, element(`th[data-column="${second?.id}"]`)).click();
  press('÷ 除法');
  await closeMenu();
  await type('第 1 行除法', '7');
  // The steps run from left to right: 100 + 20 is 120, and 120 / 7 is rounded to 17,14.
  expect(rows()).toEqual(['100,00 | 20,00 | 7 | 17,14']);
  press(/^设置运算，当前加法/, '删除此列');
  expect(rows()).toEqual(['100,00 | 7,00 | 14,29']);
  // Once the last column is gone, no operation's header is left to add one from, so the menu of
  // the subtotal offers it.
  press(/^设置运算，当前除法/, '删除此列', '小计，设置取整', '增加一列运算');
  expect(rows()).toEqual(['100 |  | —']);
});

test('a key that can not belong to a number is undone where it was typed', async () => {
  await type('第 1 行基础数值', '1.2.3');
  expect(control('第 1 行基础数值')).toHaveProperty('value', '1,23');
  // Three steps left put the caret behind the 1. The x is undone without moving it, so the 5 lands
  // there and not at the end.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{ArrowLeft}x5');
  expect(control('第 1 行基础数值')).toHaveProperty('value', '15,23');
});

test('the common keys reach only the calculator that is open', async () => {
  mode('加减').click();
  // This 8 belongs to the calculator of boxes and must survive what follows.
  await type('第 1 行数值', '8');
  mode('自定义').click();
  await type('第 1 行基础数值', '5{Enter}0');
  press(/^设置运算/, '÷ 除法');
  await closeMenu();
  expect(total()).toEqual(['无法汇总', '第 1 行：不能除以 0']);
  press(/新增行$/, '备注', '清空', '确定清空');
  expect(rows()).toEqual([' |  |  | ']);
  // The table still shows a blank row, but the snapshot leaves out rows without any value.
  expect(window.VarnoCustomCalculator?.getExportSnapshot?.()).toMatchObject({ mode: 'custom', rows: [] });

  await window.LumatraBoxCalculator?.activate({ mode: 'multiply' });
  expect(window.VarnoCustomCalculator?.getExportSnapshot?.()).toBeNull();
  // One row with its 8 and the notes unpressed: adding, clearing and switching the notes above
  // didn't reach the calculator of boxes.
  expect([total(), element('#boxCalculatorRows').children.length]).toEqual([['8', '八'], 1]);
  expect(element('#toggleBoxCalculatorNotes').ariaPressed).toBe('false');
});
