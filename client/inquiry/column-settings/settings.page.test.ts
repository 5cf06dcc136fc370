/*
 * Tries the settings dialog with its real markup in a page that also holds the product table. The
 * page and its listeners are made once, while each test starts with empty storage, one product
 * with a stock of 7 and a freshly opened dialog. The tests then fill in the form, press its
 * buttons and compare the table heads, the messages and what is stored.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readJson } from '../../core/storage';
import { element } from '../../ui/page-under-test';
import { type OpenInquiry, openInquiry, product } from '../inquiry-under-test';
import { startTableSettings } from './settings';
import dialogMarkup from './settings.html?raw';

let page: OpenInquiry;
// The markup has to be in the document before startTableSettings, which looks up the elements it
// listens to right away.
beforeAll(() => {
  page = openInquiry();
  document.body.insertAdjacentHTML('beforeend', dialogMarkup);
  startTableSettings();
});

const dialog = () => element<HTMLDialogElement>('#inquiryTableSettingsDialog');
const field = (name: string) => element<HTMLInputElement>(`[name="${name}"]`);
const save = () => element<HTMLFormElement>('#inquiryTableSettingsForm').requestSubmit();
const shownHeads = () =>
  [...document.querySelectorAll('th[data-column-key]:not(.inquiry-column-hidden) .desktop-sort-label')].map(
    ({ textContent }) => textContent,
  );

beforeEach(() => {
  page.said.length = 0;
  localStorage.clear();
  // Storage is emptied first and the copy in state dropped after it, so the next drawing has to
  // start from the usual preferences.
  state.inquiryTablePreferences = null;
  state.marketSearchRows = [product('1', { stock: 7 })];
  services.renderMarketSearchRows();
  // A test may leave the dialog open, as the refused save does, so it is closed before the button
  // opens it again.
  dialog().close();
  element('#openInquiryTableSettings').click();
});

it('columns are shown, worded, styled and ordered as the form says, in the rows on screen too', () => {
  field('column_visible_stock').checked = true;
  field('column_visible_unit').checked = false;
  // A label with tags in it must come out as plain text, in the head as well as in the cell's
  // data-label.
  field('column_label_stock').value = '<b>剩余</b>';
  field('column_color_stock').value = '#112233';
  // Prepending a row that is already in the list moves it, and the rows' order becomes the
  // columns' order.
  element('#inquiryColumnSettingsRows').prepend(element('.inquiry-column-setting-row[data-column-key="stock"]'));
  save();
  expect(shownHeads()).toEqual(['<b>剩余</b>', '名称', '规格', '零售价', '条码', '更新时间']);
  const [first] = element<HTMLTableSectionElement>('#marketSearchBody').rows[0]?.cells ?? [];
  expect([first?.textContent, first?.dataset.label, first?.style.color]).toEqual([
    '7',
    '<b>剩余</b>',
    'rgb(17, 34, 51)',
  ]);
  expect([dialog().open, page.said]).toEqual([false, ['界面设置已保存']]);
  expect(readJson('lumatraInquiryTable:local')).toEqual(state.inquiryTablePreferences);
});

it("a column changes places with its neighbour by the row's own buttons", () => {
  const order = (): string[] =>
    [...document.querySelectorAll<HTMLElement>('.inquiry-column-setting-row')].map(
      ({ dataset }) => dataset.columnKey ?? '',
    );
  const [first = '', second = '', ...rest] = order();
  // Finds a button by the end of its aria-label, whatever column name stands before it.
  const press = (key: string, name: RegExp): void => {
    const buttons = element(`[data-column-key="${key}"].inquiry-column-setting-row`).querySelectorAll('button');
    [...buttons].find(({ ariaLabel }) => name.test(ariaLabel ?? ''))?.click();
  };
  press(first, /下移$/);
  expect(order()).toEqual([second, first, ...rest]);
  press(first, /上移$/);
  // The first press up brings the row back to the top; this second one has no neighbour above and
  // must change nothing.
  press(first, /上移$/);
  expect(order()).toEqual([first, second, ...rest]);
});

it('a table without columns is refused, and the dialog stays open', () => {
  for (const box of document.querySelectorAll<HTMLInputElement>('[name^="column_visible_"]')) box.checked = false;
  save();
  expect(page.said[0]).toContain('至少勾选一列');
  expect(dialog().open).toBe(true);
  // The refusal comes before anything is written, so storage is still empty.
  expect(readJson('lumatraInquiryTable:local')).toBeNull();
});

it('the usual settings come back at a press', () => {
  // Something has to be stored first, or the null expected after the reset would prove nothing.
  field('column_visible_stock').checked = true;
  save();
  element('#openInquiryTableSettings').click();
  element('#resetInquiryTableSettings').click();
  expect(readJson('lumatraInquiryTable:local')).toBeNull();
  expect(field('column_visible_stock').checked).toBe(false);
  expect(shownHeads()).toEqual(['名称', '规格', '单位', '零售价', '条码', '更新时间']);
});
