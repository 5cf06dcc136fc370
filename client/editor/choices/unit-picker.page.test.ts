/*
 * Drives the unit field of an opened form with mouse, keys and timers, and checks which unit ends
 * up chosen. The helpers read the text, the code in dataset.unitCode, the validation message and
 * the list's hidden flag, because a choice is complete when all of these agree. Each test opens
 * its own form, and afterEach brings back the real timers.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { services } from '../../core/services';
import { element, pretendHost } from '../../ui/page-under-test';
import { field, fill, metadata, openForm } from '../form-under-test';
import { fillPosProductSelects } from './fill-selects';

const input = () => field('unit_code');
const menu = () => element('#posUnitPickerMenu');
const offered = () => [...menu().querySelectorAll('.pos-unit-picker-option')].map((option) => option.textContent);
const shown = () => [input().value, input().dataset.unitCode, input().validationMessage, menu().hidden];

afterEach(() => {
  vi.useRealTimers();
});

test('the mouse opens the list and chooses from it', async () => {
  openForm();
  await userEvent.click(element('#posUnitPickerToggle'));
  expect(offered()).toEqual(['u1', 'kg2', 'ml3', 'caja4']);
  expect(menu().querySelector('[aria-selected="true"]')?.textContent).toBe('u1');
  await userEvent.click(element('[data-unit-code="4"]', menu()));
  // The last value shows that the focus is back in the field, although the press was on a row of
  // the list.
  expect([...shown(), document.activeElement === input()]).toEqual(['caja', '4', '', true, true]);
  await userEvent.click(input());
  expect(menu().hidden).toBe(false);
  await userEvent.click(element('#posUnitPickerToggle'));
  expect(menu().hidden).toBe(true);
});

test('the keyboard moves through the list, and Enter takes the marked unit', async () => {
  openForm();
  input().focus();
  // The first ArrowDown only opens the list and marks u; the next two reach kg and ml, ArrowUp
  // returns to kg, and Enter takes it.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}{Enter}');
  expect(shown()).toEqual(['kg', '2', '', true]);
  await userEvent.clear(input());
  await userEvent.keyboard('caj');
  expect([offered(), input().dataset.unitCode]).toEqual([['caja4'], '']);
  await userEvent.keyboard('{Escape}');
  expect(menu().hidden).toBe(true);
});

test.each([
  ['公斤', '2', ''],
  ['KILOS', '2', ''],
  ['frasco', '', '没有“frasco”这个单位'],
  ['', '', '请选择单位'],
])('%j typed and left means unit %j', (text, code, message) => {
  vi.useFakeTimers();
  openForm();
  input().focus();
  fill('unit_code', text);
  field('profit_percent').focus();
  // Leaving the field is settled 120 ms after the blur, so the list is still open at 119 ms and
  // the text is resolved one millisecond later.
  vi.advanceTimersByTime(119);
  expect(menu().hidden).toBe(false);
  vi.advanceTimersByTime(1);
  expect(menu().hidden).toBe(true);
  expect(input().dataset.unitCode).toBe(code);
  expect(input().validationMessage).toContain(message);
});

test('a unit that the database lacks is shown, kept and refused until another one is chosen', async () => {
  openForm();
  fillPosProductSelects(metadata, '01', '99');
  await userEvent.click(input());
  expect(offered()[0]).toBe('99数据库里没有');
  // The row for 99 is disabled, so the active mark skips it and stands on the first selectable
  // unit, u with code 1.
  await userEvent.keyboard('{Enter}');
  expect(shown()).toEqual(['u', '1', '', true]);

  fillPosProductSelects(metadata, '01', '99');
  expect(services.resolvePosUnitInput(input(), true)).toBeNull();
  expect([input().dataset.unitCode, input().validationMessage]).toEqual(['99', expect.stringContaining('原来的单位')]);
});

test('Enter in the empty unit field of a new product on the phone is left to the next step', async () => {
  pretendHost('VarnoAndroid/3.0');
  window.VarnoAndroid = JSON.parse('{}');
  Object.assign(window.VarnoAndroid ?? {}, { getProductBackupStatus: () => '{}' });
  openForm('create');
  await userEvent.click(input());
  await userEvent.keyboard('{Enter}');
  // Enter went past the picker: nothing is chosen and the list stays open.
  expect([input().value, menu().hidden]).toEqual(['', false]);
  delete window.VarnoAndroid;
  pretendHost();
});
