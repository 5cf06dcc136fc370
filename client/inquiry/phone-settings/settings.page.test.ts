/*
 * Tries the phone's settings dialog together with the table settings and the reordering it relies
 * on. The tests look at three places: the rows in the dialog, the keys below the search box and
 * what has been stored. They share one page, so each begins by going back to the usual ways to
 * search through the dialog's own buttons, and then finds the dialog open.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { services } from '../../core/services';
import { readJson } from '../../core/storage';
import { element } from '../../ui/page-under-test';
import { startReorder } from '../../ui/reorder/reorder';
import { startTableSettings } from '../column-settings/settings';
import dialogMarkup from '../column-settings/settings.html?raw';
import { methodsKey, openPhoneInquiry } from '../phone/phone-under-test';
import { start } from './start';

const dialog = () => element<HTMLDialogElement>('#inquiryTableSettingsDialog');
const boxOf = (method: string) => element<HTMLInputElement>(`[data-search-method-option="${method}"] input`);
const order = () =>
  [...document.querySelectorAll<HTMLElement>('[data-search-method-option]')].map(
    ({ dataset }) => dataset.searchMethodOption,
  );
/**
 * Keys that aren't chosen stay in the page but hidden, so they have to be left out here.
 */
const keys = () =>
  [...document.querySelectorAll<HTMLElement>('#androidInquiryActions > :not([hidden])')].map(
    ({ dataset }) => dataset.searchMethod,
  );
const save = () => element<HTMLFormElement>('#inquiryTableSettingsForm').requestSubmit();
const open = () => element('#openInquiryTableSettings').click();

beforeAll(() => {
  startReorder();
  openPhoneInquiry();
  // Stands before the dialog in the page, so a search of the whole document would find this field
  // first and move the wrong one.
  document.body.insertAdjacentHTML('afterbegin', '<label class="inquiry-header-size" id="otherTable"></label>');
  // The dialog has to be in the page before the two starts that follow, which work on it.
  document.body.insertAdjacentHTML('beforeend', dialogMarkup);
  startTableSettings();
  start();
});
afterAll(() => {
  delete window.VarnoAndroid;
});

beforeEach(() => {
  open();
  // Resetting changes only the draft, so it must be saved; opening again then begins a new draft
  // from the stored choice.
  element('#androidSearchMethodsReset').click();
  save();
  open();
});

it('the size of the heads stands among what the products show, and that of another table stays there', () => {
  expect(element('[name="header_font_size"]').closest('.android-inquiry-settings-section')?.textContent).toContain(
    '商品显示',
  );
  expect(element('#otherTable').parentElement).toBe(document.body);
});

it('the chosen ways to search have keys once they are saved, not before', () => {
  boxOf('category').click();
  boxOf('barcode').click();
  // Nothing has been saved yet, so the keys are still the usual three. After saving, the category
  // comes last although it was ticked first: the keys follow the order of the rows, not that of
  // the taps.
  expect(keys()).toEqual(['keyword', 'barcode', 'scan']);
  save();
  expect(keys()).toEqual(['keyword', 'scan', 'category']);
  expect(readJson(methodsKey)).toMatchObject({ selected: ['keyword', 'scan', 'category'] });
  open();
  boxOf('sales').click();
  // Closing without saving drops the draft, so the tick for sales is gone when the dialog opens
  // again.
  dialog().close();
  open();
  expect([boxOf('sales').checked, keys()]).toEqual([false, ['keyword', 'scan', 'category']]);
});

it('the last one can’t be put away', () => {
  // The first two clicks put a key away; the third would leave none, so the box for scanning is
  // ticked again.
  for (const method of ['keyword', 'barcode', 'scan']) boxOf(method).click();
  expect(boxOf('scan').checked).toBe(true);
  save();
  expect(keys()).toEqual(['scan']);
});

it.each([
  ['ArrowRight', 'keyword', 1],
  ['ArrowDown', 'keyword', 3],
  ['ArrowUp', 'barcode', 1],
])('%s moves a way to search: %s comes to place %i', async (key, method, place) => {
  element(`[data-search-drag="${method}"]`).focus();
  await userEvent.keyboard(`{${key}}`);
  // Asked twice: first of the draft, then after saving and opening again, when the place has to
  // come from what was stored. The keyword starts at place 0, so ArrowRight brings it to 1 and
  // ArrowDown to 3.
  expect(order().indexOf(method)).toBe(place);
  save();
  open();
  expect(order().indexOf(method)).toBe(place);
});

it('whoever has put away the present way to search goes on with the first one left', () => {
  // The mode must be the one about to lose its key; with barcode gone, the keyword is the first
  // way left.
  services.setInquirySearchMode('barcode', { focus: false });
  boxOf('barcode').click();
  save();
  expect(services.inquirySearchMode()).toBe('keyword');
});

it('without the category key its category no longer narrows the list', () => {
  const told: string[] = [];
  window.addEventListener('varno-inquiry-category-method-removed', () => told.push('removed'), { once: true });
  boxOf('category').click();
  save();
  open();
  // Adding the category tells nothing; only the second save, which takes it away again, sends the
  // event.
  expect(told).toEqual([]);
  boxOf('category').click();
  save();
  expect(told).toEqual(['removed']);
});

it('prices have their cents on the phone only when the user wants them', () => {
  const cents = () => element<HTMLInputElement>('[name="show_preview_decimals"]');
  // Shown without cents until the user ticks the box, and the preference is read back only after
  // saving.
  expect(cents().checked).toBe(false);
  cents().click();
  save();
  expect(services.readInquiryTablePreferences().showPreviewDecimals).toBe(true);
});
