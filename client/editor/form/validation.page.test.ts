/*
 * Runs the form's check in a real browser page and looks at what the user gets from it: the
 * message, the marks, the cursor and the status line. The forms come from openFilled or openForm,
 * the check goes through the services as a save would, and `said` collects the notices. Later
 * tests cover what typing does afterwards, units typed behind a number, stored percentages, closed
 * folds and the numbers of the apps.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { startNumberSigns } from '../../ui/numbers/number-signs';
import { composeText, element, pasteText, pretendHost } from '../../ui/page-under-test';
import { type FormUnderTest, field, fill, openForm } from '../form-under-test';
import { setupPosEditorStatusNotice } from '../status-line/notice';

/**
 * With these values the edit form passes, as the first row of the table below expects. The tests
 * spoil some of them or add others.
 */
const valid = { name: 'ARROZ', specification: '1', unit_code: 'kg', retail_price: '1230' };

function openFilled(values: Record<string, string> = {}): FormUnderTest {
  const form = openForm('edit');
  for (const [name, value] of Object.entries({ ...valid, ...values })) fill(name, value);
  return form;
}

function validate(): boolean {
  const form = editorForm();
  return form !== null && services.validatePosEditorForm(form);
}

beforeEach(() => pretendHost());

// In the messages the dot groups thousands: 1200 is refused because it is above 1.000, one
// thousand. In a field's value it is the decimal sign, so 1.234 has three decimals and fails for
// those.
test.each([
  [{}, ''],
  [{ cost_price: '0', carton_price: '' }, ''],
  [{ retail_price: '999999999' }, ''],
  [{ specification: '0.0001' }, ''],
  [{ name: '  ' }, '请填写商品名称'],
  [{ specification: '' }, '请填写规格'],
  [{ specification: '0' }, '规格要大于 0'],
  [{ unit_code: 'frasco' }, 'frasco'],
  [{ retail_price: '' }, '请填写零售价'],
  [{ retail_price: '0' }, '零售价要大于 0'],
  [{ retail_price: '1000000000' }, '零售价要大于 0'],
  [{ cost_price: '-1' }, '成本价要填'],
  [{ carton_price: 'x' }, '整箱价要填'],
  [{ profit_percent: '1200' }, '利润要填 0 到 1.000'],
  [{ profit_percent: '1.234' }, '利润小数位数太多'],
])('a form with %j is answered with %j', (values, message) => {
  // A valid form says nothing, and a wrong one gives a single notice.
  const { said } = openFilled(values);
  expect([validate(), said]).toEqual([!message, message ? [expect.stringContaining(message)] : []]);
});

test('of several wrong fields the first in the form is named and gets the cursor', () => {
  const { said } = openFilled({ retail_price: '', cost_price: '-1', specification: '' });
  expect(validate()).toBe(false);
  // The prefix belongs to the text, and the notice and the status line say the same.
  expect([said, document.activeElement]).toEqual([['还不能保存：请填写规格'], field('specification')]);
  expect(element('#posEditorStatus').textContent).toBe('还不能保存：请填写规格');
});

test('all that is wrong is marked at once, each until something else stands in it', () => {
  openFilled({ specification: '', unit_code: '' });
  const marked = () => [...document.querySelectorAll('[aria-invalid="true"]')].map((one) => one.getAttribute('name'));
  validate();
  expect(marked()).toEqual(['specification', 'unit_code']);
  fill('specification', '2');
  expect(marked()).toEqual(['unit_code']);
  // A reset sends no input or change from the fields, so their marks have to go by the form's own
  // reset event.
  editorForm()?.reset();
  expect(marked()).toEqual([]);
});

test('the complaint beside the keys goes with its reason, and the next one takes its place', async () => {
  const dismiss = vi.fn();
  vi.stubGlobal('VarnoSaveResultNotices', { dismiss });
  openFilled({ name: '', specification: '', retail_price: '' });
  setupPosEditorStatusNotice();
  const box = element('#posEditorStatus');
  // The close button comes to stand in the same box, so the message is read from the first child
  // alone.
  const status = () => box.firstChild?.textContent ?? '';
  validate();
  // The box is not visible at once. It has to be by the time a field changes, because a hidden box
  // is taken for a closed message, and then no further complaint is shown.
  await expect.poll(() => box.classList.contains('hidden')).toBe(false);
  expect(status()).toBe('还不能保存：请填写商品名称');
  // This repairs the third fault while the message is about the first, so the message stays as it
  // is.
  fill('retail_price', '1230');
  expect(status()).toBe('还不能保存：请填写商品名称');
  fill('name', 'A');
  expect(status()).toBe('还不能保存：请填写规格');
  // One call so far: filling in the price changed nothing on screen, and only the name's complaint
  // was replaced.
  expect(dismiss.mock.calls).toEqual([['还不能保存：请填写商品名称']]);
  fill('specification', '1');
  expect(status()).toBe('');

  fill('name', '');
  fill('retail_price', '');
  validate();
  await expect.poll(() => box.contains(element('#posEditorStatusClose'))).toBe(true);
  element('#posEditorStatusClose').click();
  // The retail price is still missing, but after the user has closed the message the next
  // complaint doesn't open it again.
  fill('name', 'A');
  expect(status()).toBe('');
});

test('a unit behind the specification goes to its own field, unless another one stands there', async () => {
  const { said } = openForm('create');
  const [specification, unit] = [field('specification'), field('unit_code')];
  specification.focus();
  // The digit stays and the letters end up in the unit field, which also has the cursor
  // afterwards.
  await userEvent.keyboard('1kg');
  expect([specification.value, unit.value, document.activeElement, said]).toEqual(['1', 'kg', unit, []]);
  specification.select();
  // Now kg stands in the unit field. It is kept, the m is dropped from the specification, and the
  // user is told why.
  await userEvent.keyboard('5m');
  expect([specification.value, unit.value, said]).toEqual(['5', 'kg', [expect.stringContaining('规格只填数字')]]);
  fill('unit_code', '');
  specification.select();
  // With the unit field empty again, pasted text is split in the same way, the space between
  // number and unit included.
  pasteText('500 ml');
  expect([specification.value, unit.value]).toEqual(['500', 'ml']);
});

test('a mistyped number is no specification with a unit, nor is a composed one typed twice', async () => {
  startNumberSigns();
  openForm('edit');
  const specification = field('specification');
  for (const write of [pasteText, composeText])
    for (const text of ['12o0', '1e3', '500g']) {
      fill('specification', '');
      specification.focus();
      await write(text);
      // Pasted, 500g leaves its number behind; composed, it leaves nothing, and 12o0 and 1e3 leave
      // nothing either way. The text stands in the comparison so that a failure shows which one it
      // was.
      expect([text, specification.value]).toEqual([text, write === pasteText && text === '500g' ? '500' : '']);
    }
});

test('a percentage that another program stored with more decimals lets its product be saved', () => {
  const loaded = () => editorForm()?.dispatchEvent(new CustomEvent('posproductloaded'));
  openFilled({ profit_percent: '33.333' });
  loaded();
  expect(validate()).toBe(true);
  fill('profit_percent', '30');
  loaded();
  // What counts is the value at the time of loading: 33.333 passes when the product came with it,
  // but not when it is typed over a loaded 30.
  fill('profit_percent', '33.333');
  expect(validate()).toBe(false);
});

test('a wrong field in a closed fold is shown', () => {
  openFilled();
  const quantity = element<HTMLInputElement>('#posNetQuantity');
  // The browser doesn't validate a disabled field, so its -1 would go unnoticed.
  quantity.disabled = false;
  quantity.value = '-1';
  // A field in a closed fold can't take the cursor, so having it there proves that the fold was
  // opened.
  expect([validate(), document.activeElement]).toEqual([false, quantity]);
});

test.each(['VarnoWindows/2.0', 'VarnoAndroid/3.0'])(
  'in an app the limits hold for the numbers shown there [%s]',
  (host) => {
    pretendHost(host);
    // Both rows run in one window, so the handlers are started only if they aren't there yet.
    if (!window.VarnoArgentinaNumbers) startDecimalFields();
    openForm();
    window.VarnoArgentinaNumbers?.refreshForm(editorForm());
    for (const [name, value] of Object.entries(valid)) fill(name, value);
    fill('specification', '1000');
    // The comma is the decimal sign here. 24,5 is within the limit, and 2000 below is above it.
    fill('profit_percent', '24,5');
    expect(validate()).toBe(true);
    fill('profit_percent', '2000');
    expect([validate(), document.activeElement]).toEqual([false, field('profit_percent')]);
  },
);
