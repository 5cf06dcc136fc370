/*
 * Presses keys and clicks in an opened editor and checks where the cursor lands, what is selected
 * and when a save is called. Each test opens its form through open, whose answers replace single
 * services, such as a mocked savePosProduct. The helpers focused and selected read the result from
 * the page itself, so the tests cover the handlers together with the browser's own focus and
 * selection.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type Services, services } from '../../core/services';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import { field, fill, openForm } from '../form-under-test';
import type { EditorMode } from '../services';
import { startEditorKeyboard } from '../start-keyboard';

/**
 * Falls back to the id, and gives an empty string when the cursor is in no field.
 */
const focused = (): string => document.activeElement?.getAttribute('name') ?? document.activeElement?.id ?? '';
/**
 * An empty result means a bare caret, which is how the click tests tell placing the caret from
 * selecting the price.
 */
const selected = (name: string): string => {
  const { value, selectionStart, selectionEnd } = field(name);
  return value.slice(selectionStart ?? 0, selectionEnd ?? 0);
};

function open(mode: EditorMode = 'edit', answers: Partial<Services> = {}): void {
  openForm(mode, answers);
  startEditorKeyboard();
}

beforeEach(async () => {
  pretendHost();
  await page.viewport(1280, 800);
});

test('Enter leads through the fields of a product, and past those that can not be filled in', async () => {
  open();
  field('name').focus();
  const way = [];
  // The count bounds the loop, so a cursor that gets stuck fails the comparison below instead of
  // hanging the test. It also stops at the retail price, where one more Enter would save.
  while (way.length < 11) {
    await userEvent.keyboard('{Enter}');
    way.push(focused());
  }
  expect(way).toEqual([
    'chinese_name',
    'specification',
    'unit_code',
    'category_code',
    'subcategory_code',
    'carton_price',
    'carton_quantity',
    'cost_price',
    'total_fee_percent',
    'profit_percent',
    'retail_price',
  ]);
  // Enter must not leave a line break behind in the name, which is a text area.
  expect(field('name').value).toBe('');
});

test('the first key replaces the price that the cursor has come to', async () => {
  open();
  fill('cost_price', '1250');
  field('carton_quantity').focus();
  await userEvent.keyboard('{Enter}');
  expect(selected('cost_price')).toBe('1250');
  // The arrow drops the selection but the price stays armed, so 3 still replaces 1250. The 1 makes
  // 31, the caret steps back between the two digits, and 5 gives 351: only the first key
  // overwrites.
  await userEvent.keyboard('{ArrowRight}');
  await nextFrame();
  await userEvent.keyboard('31{ArrowLeft}5');
  expect(field('cost_price').value).toBe('351');
});

test('a click into the price that has the cursor places the caret there', async () => {
  open();
  fill('cost_price', '1250');
  field('carton_quantity').focus();
  await userEvent.keyboard('{Enter}');
  await userEvent.click(field('cost_price'));
  await nextFrame();
  expect(selected('cost_price')).toBe('');
  await userEvent.keyboard('{Backspace}');
  // One of the four digits is gone, whichever the click landed on. Had the price still been armed
  // or selected, more would have been lost.
  expect(field('cost_price').value).toHaveLength(3);
});

test.each(['', 'VarnoWindows/2.0'])(
  'the first click into a price is meant for all of it, the second for a digit [%s]',
  async (host) => {
    pretendHost(host);
    open();
    fill('retail_price', '1.710');
    // The cursor starts elsewhere, so that the next click is the one that enters the price.
    field('name').focus();
    await userEvent.click(field('retail_price'));
    await userEvent.keyboard('1990');
    // Compared as a number, because the text may carry points between the thousands.
    expect(services.getPosMoneyNumber(field('retail_price'))).toBe(1990);
    await userEvent.click(field('retail_price'));
    expect(selected('retail_price')).toBe('');
  },
);

test('moving backwards arms nothing', async () => {
  open();
  fill('cost_price', '1250');
  field('total_fee_percent').focus();
  // Going back from the fee to the cost is no next step, so the focus handler leaves the price
  // unarmed and a key would edit it.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect([focused(), field('cost_price').dataset.posOverwriteSequence]).toEqual(['cost_price', undefined]);
});

test('a unit that does not exist keeps the cursor, and says so', async () => {
  open();
  // No unit matches xyz, so the step is refused and the message names what was typed. With kg the
  // field also gets the code 2, and the cursor may go on.
  await userEvent.fill(field('unit_code'), 'xyz');
  await userEvent.keyboard('{Enter}');
  expect([focused(), field('unit_code').validationMessage]).toEqual(['unit_code', expect.stringContaining('xyz')]);
  await userEvent.fill(field('unit_code'), 'kg');
  await userEvent.keyboard('{Enter}');
  expect([focused(), field('unit_code').dataset.unitCode]).toEqual(['category_code', '2']);
});

test('Enter on the retail price saves once, and a save that only asks gives the cursor back', async () => {
  const savePosProduct = vi.fn(async () => {});
  open('edit', { savePosProduct });
  field('retail_price').focus();
  const enter = (repeat: boolean) =>
    field('retail_price').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, repeat }));
  enter(false);
  // A held key repeats its keydown. The handler swallows the repeats on the retail price, or one
  // long press would save several times.
  enter(true);
  expect(savePosProduct).toHaveBeenCalledExactlyOnceWith(element('#savePosProductDesktop'));
  await vi.waitFor(() => expect(focused()).toBe('retail_price'));
  // While the save button is disabled, Enter must not start another save, so the count stays at
  // one.
  element<HTMLButtonElement>('#savePosProductDesktop').disabled = true;
  enter(false);
  expect(savePosProduct).toHaveBeenCalledOnce();
});

test('on a phone Enter on the retail price presses the red key, and the next-field key leads on to the stock', async () => {
  await page.viewport(390, 844);
  const savePosProduct = vi.fn(async () => {});
  open('edit', { savePosProduct });
  // A disabled field can't take the focus, so the stock has to be enabled to be a step at all.
  element<HTMLInputElement>('#posInventoryDelta').disabled = false;
  const red = element('#saveAndQueuePosProduct');
  element('#savePosProductDesktop').classList.remove('main');
  red.classList.add('main');
  field('retail_price').focus();
  await userEvent.keyboard('{Enter}');
  expect(savePosProduct).toHaveBeenCalledExactlyOnceWith(red);
  await vi.waitFor(() => expect(focused()).toBe('retail_price'));
  // End moves on without saving, unlike Enter, and on a phone it jumps from the retail price
  // straight to the stock.
  await userEvent.keyboard('{End}');
  expect(focused()).toBe('posInventoryDelta');
  for (const details of document.querySelectorAll('details')) details.open = false;
  await userEvent.keyboard('{Enter}');
  // The body holds the focus once a field is blurred and no other takes it.
  expect(document.activeElement).toBe(document.body);
});

test('fields that the user has struck out are passed over', async () => {
  window.VarnoAndroidEditorSkip = { isSkipped: (target) => target.matches('[name="chinese_name"]') };
  open();
  field('name').focus();
  await userEvent.keyboard('{Enter}');
  // Removed before the comparison, so that a failure there doesn't leave the rule in place for
  // later tests.
  delete window.VarnoAndroidEditorSkip;
  expect(focused()).toBe('specification');
});

test('on the phone app Enter fills the empty fields of a new product', async () => {
  pretendHost('VarnoAndroid/3.0');
  vi.stubGlobal('VarnoAndroid', { getProductBackupStatus: () => '{}' });
  open('create');
  field('specification').focus();
  await userEvent.keyboard('{Enter}');
  // The specification gets its default 1 before it is checked, so the same Enter can go on to the
  // unit.
  expect([field('specification').value, focused()]).toEqual(['1', 'unit_code']);
  await userEvent.keyboard('{Enter}');
  vi.unstubAllGlobals();
  // The field shows u while the dataset keeps the unit's code, here 1.
  expect([field('unit_code').value, field('unit_code').dataset.unitCode]).toEqual(['u', '1']);
});
