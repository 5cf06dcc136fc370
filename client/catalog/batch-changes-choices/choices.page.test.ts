/*
 * Tests the choices of the batch edit dialog as they work on the phone: categories, units, similar
 * codes, suppliers and the shared picker menu. The dialog is opened and the parts are started
 * once, so the tests share one page, one `batch` and the choices made so far; only the mocked
 * `api`, the filled choices and the focus are renewed before each. The tests act through typing,
 * keys, clicks and focus, then compare the rows on screen with the value held by the select or
 * hidden field behind them.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { element, nextFrame } from '../../ui/page-under-test';
import { batch } from '../batch-changes-state/workspace';
import { clearChoice, fillBatchChoices, fillBatchSubcategories } from './choices';
import { openEditDialog, type } from './edit-dialog-under-test';
import { startMenus } from './menus';
import { startBatchPickers } from './picker';
import { startSimilarCodes } from './similar-codes';
import { chosenSupplier, startSuppliers } from './suppliers';
import { clearBatchUnit, resolveBatchUnit, startUnitField } from './unit-field';

const api = vi.fn();

const select = (key: string): HTMLSelectElement => element(`select[data-batch-value="${key}"]`);
const trigger = (key: string): HTMLInputElement => element(`[data-batch-picker-trigger="${key}"]`);
const unit = (): HTMLInputElement => element('[data-batch-unit-input]');
const unitCode = (): string => element<HTMLInputElement>('[type="hidden"][data-batch-value="unit_code"]').value;
const codes = (): HTMLInputElement => element('#batchSimilarCode');
/**
 * Reads the rows of a menu only while it is shown, so an empty list also stands for a closed menu.
 * Paragraphs count as well, since messages appear in them.
 */
const rowsOf = (menu: string): (string | null)[] =>
  [...document.querySelectorAll(`${menu}:not([hidden]) :is(button, p)`)].map((row) => row.textContent);
const picked = '#batchSelectPickerMenu';

function press(target: HTMLElement, key: string): KeyboardEvent {
  // It must be cancelable, or `defaultPrevented` would stay false whatever the handlers do.
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
  target.dispatchEvent(event);
  return event;
}

const supplier = (id: string, changes: object = {}): object => ({
  source: 'LUMATRA',
  id,
  code: `00${id}`,
  name: `Distribuidora ${id}`,
  stopped: false,
  ...changes,
});
/**
 * `total` speaks for the whole directory, while `items` may be just one part of it.
 */
const page = (items: object[], total: number): object => ({ protocol: 1, resource: 'shop-1', items, total });

beforeAll(() => {
  // The dialog and its services are put in place before the parts that work with them are started.
  openEditDialog('VarnoAndroid/1.0', { api, refreshBatchFields: () => {} });
  startMenus();
  startUnitField();
  startSimilarCodes();
  startSuppliers();
  startBatchPickers();
});
beforeEach(() => {
  api.mockReset();
  fillBatchChoices();
  // Focus moves to a plain field, because focusing a trigger that already has the focus would fire
  // no event.
  element('[data-batch-value="specification"]').focus();
});

test('a new category brings its own subcategories and takes the old one away, unless one is chosen again', () => {
  const subcategories = (): string[] => [...select('subcategory_code').options].map(({ text }) => text);
  const hint = element('[data-batch-subcategory-hint]');
  // Setting a value from a script fires no change event, so the subcategories are refilled by
  // hand. Category '02' leaves only 奶酪, and the choice falls on the one that clears.
  select('category_code').value = '02';
  fillBatchSubcategories(true);
  expect(subcategories()).toEqual(['—', '清空二级分类', '奶酪']);
  expect([select('subcategory_code').value, hint.hidden]).toEqual([clearChoice, false]);
  // Without a category both subcategories are offered with their parent in brackets. Nothing is to
  // be cleared then, so the value is empty and the hint is hidden.
  select('category_code').value = '';
  fillBatchSubcategories(true);
  expect(subcategories()).toEqual(['—', '清空二级分类', '果汁（饮料）', '奶酪（乳品）']);
  expect([select('subcategory_code').value, hint.hidden]).toEqual(['', true]);
});

test('a typed unit is the one called exactly so, else the first that begins so', () => {
  // 'u' doesn't begin with 'k' and is left out. 'kilo', whose code is exactly 'k', comes before
  // 'kg', though the metadata lists it later.
  type('[data-batch-unit-input]', 'k');
  expect(rowsOf('#batchUnits')).toEqual(['kilo', 'kg']);
  // The field shows the name 'kg', while the hidden field beside it holds the code '2'.
  unit().value = 'kg';
  resolveBatchUnit(true);
  expect([unit().value, unitCode()]).toEqual(['kg', '2']);
  // No unit matches, so the earlier code '2' must not stay behind, and the field is marked invalid
  // until `clearBatchUnit` lifts that.
  type('[data-batch-unit-input]', 'arroba');
  expect(() => resolveBatchUnit(true)).toThrow('没有匹配到单位，请输入或选择已有单位。');
  expect([unitCode(), unit().validity.valid]).toEqual(['', false]);
  clearBatchUnit();
  expect(unit().validity.valid).toBe(true);
});

test('codes in use are offered by any part of them; an answer that comes after the list was put away isn’t shown', async () => {
  const items = [
    { code: 'Cab-1', product_count: 3 },
    { code: 'leche', product_count: 2 },
  ];
  // The mock answers both codes whatever is asked, so it is the page that leaves out 'leche',
  // which has no 'ab' in it.
  api.mockResolvedValue({ items });
  type('#batchSimilarCode', 'ab');
  await vi.waitFor(() => expect(rowsOf('#batchSimilarCodes')).toEqual(['Cab-1 · 3 件商品']));
  element('[data-batch-group-code]').click();
  expect([codes().value, rowsOf('#batchSimilarCodes')]).toEqual(['Cab-1', []]);

  // The answer is held back until the test calls `answer`. The promise runs its executor at once,
  // so the placeholder is replaced before anything is typed.
  let answer = (_: object): void => {};
  api.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  type('#batchSimilarCode', 'l');
  expect(press(codes(), 'Escape').defaultPrevented).toBe(true);
  // 'leche' contains the typed 'l', so a row would appear here if a late answer could open the
  // list again.
  answer({ items });
  await nextFrame();
  expect(rowsOf('#batchSimilarCodes')).toEqual([]);
});

test('without the list of codes any code may still be typed', async () => {
  api.mockRejectedValue(new Error('连接中断'));
  type('#batchSimilarCode', 'nuevo');
  // The failure appears as a row in the menu, and the typed code stays in the field.
  await vi.waitFor(() =>
    expect(rowsOf('#batchSimilarCodes')).toEqual(['已有价格联动暂不可用，仍可自行填写：连接中断']),
  );
  expect(codes().value).toBe('nuevo');
});

test('a directory that changes while it is read offers nobody; read again, it offers all but those stopped', async () => {
  // The first page counts 3 suppliers and the second 2, so the directory changed between them. The
  // supplier already read is dropped as well: the select keeps a single option.
  api.mockResolvedValueOnce(page([supplier('1')], 3)).mockResolvedValueOnce(page([supplier('2')], 2));
  trigger('supplier_selection').focus();
  trigger('supplier_selection').click();
  await vi.waitFor(() => expect(element('#batchProductEditStatus').textContent).toContain('供应商目录刚有改动'));
  expect([api.mock.calls.length, select('supplier_selection').length]).toEqual([2, 1]);

  // Now both pages say 3 and together bring 3. The stopped supplier counts towards the total but
  // isn't offered, and the one without a code is shown by name alone.
  api.mockResolvedValueOnce(page([supplier('1', { stopped: true }), supplier('2')], 3));
  api.mockResolvedValueOnce(page([supplier('3', { code: '' })], 3));
  // Leaving the trigger and coming back gives it a new focus event, which starts the reading
  // again.
  trigger('product_form').focus();
  trigger('supplier_selection').focus();
  await vi.waitFor(() =>
    expect(rowsOf(picked)).toEqual(['不修改', 'Distribuidora 2\u00a0·\u00a0002', 'Distribuidora 3']),
  );
  element(`${picked} button:last-child`).click();
  expect(chosenSupplier()).toEqual({ resource: 'shop-1', source: 'LUMATRA', id: '3', code: '' });
});

test('another shop has other suppliers', async () => {
  // The supplier chosen in the test before belongs to the old context and must be gone under the
  // new key.
  batch.contextKey = 'shop|2';
  api.mockResolvedValue(page([], 0));
  trigger('product_form').focus();
  trigger('supplier_selection').focus();
  // Nothing is awaited since the focus, so this sees the menu before the answer arrives.
  expect([select('supplier_selection').value, rowsOf(picked)]).toEqual(['', ['正在读取供应商…']]);
  expect(chosenSupplier).toThrow('请选择供应商');
  // `batch` is shared, so the tests that follow need the old key back.
  batch.contextKey = 'shop|';
});

test('on the phone a choice is found by typing, and taken as if it came from the list', () => {
  const changed = vi.fn();
  select('category_code').addEventListener('change', changed);
  trigger('category_code').focus();
  expect(rowsOf(picked)).toEqual(['不修改', '饮料', '乳品']);
  type('[data-batch-picker-trigger="category_code"]', '乳');
  expect(rowsOf(picked)).toEqual(['乳品']);
  // Enter takes the only row left. The select behind the field gets '02' and fires one change
  // event, so its listeners hear of it just as with a choice made in the select itself.
  press(trigger('category_code'), 'Enter');
  expect([select('category_code').value, trigger('category_code').value, rowsOf(picked)]).toEqual(['02', '乳品', []]);
  expect(changed).toHaveBeenCalledOnce();
});

test('letters that are quicker than the next frame replace the choice, and the next ones come behind them', () => {
  // Only the animation frames are faked, so the test decides when the next one comes.
  vi.useFakeTimers({ toFake: ['requestAnimationFrame', 'cancelAnimationFrame'] });
  select('category_code').value = '02';
  // The field shows the name of the new choice only after a change event.
  select('category_code').dispatchEvent(new Event('change'));
  const field = trigger('category_code');
  const selected = (): string => field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0);
  field.focus();
  expect(selected()).toBe('乳品');
  // The letter arrives before the frame does. If that frame selected the text again, the next
  // letter would replace '饮' instead of following it.
  type('[data-batch-picker-trigger="category_code"]', '饮');
  vi.advanceTimersToNextFrame();
  expect(selected()).toBe('');
  vi.useRealTimers();
});

test('what was typed to look for a choice goes when the list is left; Escape and the phone’s back key close the list alone', () => {
  type('[data-batch-picker-trigger="product_form"]', '停');
  expect(press(trigger('product_form'), 'Escape').defaultPrevented).toBe(true);
  expect([trigger('product_form').value, rowsOf(picked)]).toEqual(['', []]);
  // With the list closed, Escape is left to the dialog.
  expect(press(trigger('product_form'), 'Escape').defaultPrevented).toBe(false);

  // `dispatchEvent` answers false when a handler prevented the default, so false means that the
  // dialog stays open.
  const goBack = (): boolean => element('dialog').dispatchEvent(new Event('cancel', { cancelable: true }));
  trigger('product_form').click();
  // The entries are evaluated from left to right: the first cancel closes the list and is
  // prevented, the second finds no list and goes through.
  expect([rowsOf(picked).length > 0, goBack(), rowsOf(picked), goBack()]).toEqual([true, false, [], true]);
});
