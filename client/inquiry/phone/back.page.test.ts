/*
 * Puts a page handler under the back key, starts the wrapper of back.ts over it and counts what
 * each press sets off. The order is what matters: the page's own use comes first, then ending a
 * search, then going to the inquiry. False means that the press is left to the app.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { provide } from '../../core/services';
import { startWayBackToInquiry } from './back';

const back = () => window.VarnoNativeBack?.consume();

afterEach(() => {
  document.documentElement.classList.remove('android-native-shell');
});

it('the back key leads to the inquiry when the page has no other use for it', () => {
  document.documentElement.classList.add('android-native-shell');
  document.body.innerHTML = '<button class="tab" data-tab="priceSearch">商品</button>';
  const tab = document.querySelector('button');
  // The click has to make the tab active, or the third press would open it again.
  const opened = vi.fn(() => tab?.classList.add('active'));
  tab?.addEventListener('click', opened);
  const page = vi.fn(() => true);
  // It must stand here before the start, which takes over the consume it finds.
  window.VarnoNativeBack = { consume: page };
  startWayBackToInquiry();
  expect([back(), opened.mock.calls.length]).toEqual([true, 0]);
  page.mockReturnValue(false);
  expect([back(), opened.mock.calls.length]).toEqual([true, 1]);
  expect([back(), opened.mock.calls.length]).toEqual([false, 1]);
});

it('a search ends before the app is left', () => {
  document.documentElement.classList.add('android-native-shell');
  document.body.innerHTML = `<button class="tab active" data-tab="priceSearch">商品</button>
    <section class="tab-panel active" id="priceSearch"><input id="globalSearchInput" value="leche"></section>`;
  // It returns a promise because endSearch attaches a catch to it.
  const runInquirySearch = vi.fn(async () => {});
  provide({ runInquirySearch });
  window.VarnoNativeBack = { consume: () => false };
  startWayBackToInquiry();
  expect([back(), document.querySelector('input')?.value, runInquirySearch.mock.calls.length]).toEqual([true, '', 1]);
  expect(back()).toBe(false);
});
