/*
 * Presses the search keys and Enter in a real form and checks which mode is submitted, what the
 * query then holds and which key is marked. The search is started on new markup before each test
 * and its keys are rendered from the defaults, with no mode chosen yet.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../ui/look/base.css';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { normalizeSearchMethods } from './methods';
import { startDetailSearch } from './start';

/**
 * Receives the mode as it stands at the moment of submitting, so a mode that was set too late
 * would show up here.
 */
const searched = vi.fn();
const field = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);
const search = () => {
  if (!window.VarnoDetailSearch) throw new Error('The details have no search.');
  return window.VarnoDetailSearch;
};
/**
 * An empty result means that the search left the query alone because no mode is chosen.
 */
const sent = (text: string): string => {
  const query = new URLSearchParams();
  return search().query(query, text) ? String(query) : '';
};

beforeEach(() => {
  searched.mockClear();
  document.body.innerHTML = `
    <form id="salesDetailsFilters"><input id="salesDetailsProductSearch"><input type="hidden" id="salesDetailsSearchMode">
      <div><button id="salesDetailsSearchButton">条码</button><button type="button" id="openSalesDetailsBarcodeScanner">扫码</button></div></form>`;
  element('#salesDetailsFilters').addEventListener('submit', (event) => {
    event.preventDefault();
    searched(field('salesDetailsSearchMode').value);
  });
  startDetailSearch();
  search().render(normalizeSearchMethods());
});

test('each key searches in its own way', async () => {
  expect(sent('leche')).toBe('');
  await userEvent.click(element('[data-detail-search-mode="keyword"]'));
  expect([searched.mock.calls, sent('leche')]).toEqual([[['keyword']], 'search_mode=keyword&product_name=leche']);
  await userEvent.click(element('#openSalesDetailsBarcodeScanner'));
  // The camera key chooses barcode, so the query and the prompt are those of a barcode.
  expect([sent('779'), field('salesDetailsProductSearch').placeholder]).toEqual([
    'search_mode=barcode&barcode=779',
    '输入条码',
  ]);
  // Only the barcode key is marked: the camera's key carries 'scan', which is never the mode once
  // it has been chosen.
  expect([...document.querySelectorAll('.active')].map((key) => key.textContent)).toEqual(['条码']);
});

test('Enter finds a scanned barcode after a search by name, and leaves other ways alone', async () => {
  const type = (text: string): Promise<void> => userEvent.fill(field('salesDetailsProductSearch'), text);
  // Choosing sets the mode without submitting, so the calls counted below come from Enter alone.
  search().choose('keyword');
  // The space is dropped before the test for digits: '77912' is a barcode and turns the mode from
  // keyword to barcode.
  await type('7791 2');
  await userEvent.keyboard('{Enter}');
  await type('leche');
  await userEvent.keyboard('{Enter}');
  search().choose('internal');
  // Digits alone don't change 'internal', as only keyword and barcode give way to each other.
  await type('12');
  await userEvent.keyboard('{Enter}');
  expect(searched.mock.calls.flat()).toEqual(['barcode', 'keyword', 'internal']);
});

test('a way to search that is no longer offered is no longer chosen', () => {
  search().choose('keyword');
  search().render(normalizeSearchMethods([{ key: 'keyword', visible: false }]));
  // Hiding the chosen key empties the field, so the next text is searched without a mode.
  expect(field('salesDetailsSearchMode').value).toBe('');
  expect(element('[data-detail-search-mode="keyword"]').checkVisibility()).toBe(false);
});
