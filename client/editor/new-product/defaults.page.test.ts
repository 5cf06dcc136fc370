/*
 * Drives the new product defaults through form fields and the services registry, and compares what
 * then stands in the fields. One helper writes name, quantity and unit; another picks a category
 * and answers with the resulting profit. Together the tests pin down which values fill in by
 * themselves, which belong to the user, and when a question is asked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { element, pretendHost } from '../../ui/page-under-test';
import { field, fill, metadata, openForm } from '../form-under-test';

const categoryHint = () => element('#posCategoryDefaultHint').textContent;
const choose = async (code: string): Promise<string> => {
  element<HTMLSelectElement>('[name="category_code"]').value = code;
  // Setting a select's value by script fires no change event, so the margin is applied by a direct
  // call.
  await services.applyNewCategoryMargin(metadata, code);
  return field('profit_percent').value;
};

beforeEach(() => pretendHost());

function fillProduct(): void {
  fill('name', 'aceite  de oliva');
  fill('specification', '500');
  fill('unit_code', 'ml');
  services.resolvePosUnitInput(field('unit_code'));
}

test('a new product gets its short name until the user writes one', () => {
  openForm('create');
  fillProduct();
  // The double space collapses and the name is cut to 13 characters, so that "*500ML" stays whole.
  expect(field('short_name').value).toBe('ACEITE DE OLI*500ML');
  fill('specification', '0');
  expect([field('short_name').value, field('short_name').checkValidity()]).toEqual(['', false]);
  fill('short_name', 'OLIVA');
  fillProduct();
  expect([field('short_name').value, services.validateNewProductShortName()]).toEqual(['OLIVA', true]);
});

test('the short name of an existing product never changes by itself', () => {
  openForm('edit');
  // Written by script, this marks nothing as typed: the edit mode alone has to protect it.
  field('short_name').value = 'OLIVA';
  fillProduct();
  expect(field('short_name').value).toBe('OLIVA');
});

test('a short name that receipts can not print is refused with the reason', () => {
  const { said } = openForm('create');
  fill('short_name', 'piña');
  expect([services.validateNewProductShortName(), said]).toEqual([false, [expect.stringContaining('ñ')]]);
});

test('a category fills in its profit; one without leaves it to the user', async () => {
  const { questions } = openForm('create');
  expect([await choose('01'), categoryHint()]).toEqual(['35', '']);
  // The 35 that "01" filled in was not typed, so a category without a margin clears it again.
  for (const code of ['02', '03', 'none']) {
    expect([await choose(code), categoryHint()]).toEqual(['', expect.stringContaining('没有默认利润')]);
  }
  expect(questions).toEqual([]);
});

test('a profit that the user typed is replaced only with their consent', async () => {
  const showVarnoConfirm = vi.fn(async () => false);
  openForm('create', { showVarnoConfirm });
  fill('profit_percent', '40');
  // Only "01" has a margin to offer, so it asks once; the other two return before the question.
  expect([await choose('01'), await choose('02'), await choose('03')]).toEqual(['40', '40', '40']);
  expect(showVarnoConfirm).toHaveBeenCalledOnce();
  showVarnoConfirm.mockResolvedValue(true);
  // Consent makes the profit automatic again, so "04" replaces 35 without asking: two calls in
  // all.
  expect([await choose('01'), await choose('04')]).toEqual(['35', '12.5']);
  expect(showVarnoConfirm).toHaveBeenCalledTimes(2);
});

test('in the apps quantities and profit are read and written as they are shown there', async () => {
  pretendHost('VarnoWindows/2.0');
  startDecimalFields();
  openForm('create');
  window.VarnoArgentinaNumbers?.refreshForm(editorForm());
  fill('name', 'arroz');
  fill('specification', '1000');
  // The field shows the grouped form, but the short name gets the plain number.
  expect([field('specification').value, field('short_name').value]).toEqual(['1.000', 'ARROZ*1000']);
  fill('specification', '0,50');
  expect(field('short_name').value).toBe('ARROZ*0.5');
  expect(await choose('04')).toBe('12,50');
});
