/*
 * Checks the switches behind window.VarnoSunmiHandheld by working them as the app would and
 * looking at localStorage, the page's class and the events sent out. Before each test a terminal
 * is opened anew, and told collects the details of the change events, so a test can tell a stored
 * switch from a refused one.
 */
import { afterAll, beforeEach, expect, it, vi } from 'vitest';
import { services } from '../../core/services';
import { pretendHost } from '../../ui/page-under-test';
import type { OpenInquiry } from '../inquiry-under-test';
import { openTerminal } from './handheld-under-test';

const key = 'varno-sunmi-handheld-mode-v1';
const told = vi.fn();
let page: OpenInquiry;

const terminal = () => {
  if (!window.VarnoSunmiHandheld) throw new Error('The terminal has no switches.');
  return window.VarnoSunmiHandheld;
};

// This listener stays for the whole run, so told is emptied before each test, and after
// openTerminal, so that nothing announced by the opening is counted.
window.addEventListener('varno-sunmi-handheld-change', (event) => {
  if (event instanceof CustomEvent) told(event.detail);
});

beforeEach(() => {
  page = openTerminal();
  told.mockClear();
});
afterAll(() => {
  pretendHost();
  delete window.VarnoAndroid;
  delete window.VarnoSunmiHandheld;
});

it('a switch is kept by the device, and all who ask for it hear of the change', () => {
  expect(terminal().setEnabled(false)).toBe(true);
  expect(told).toHaveBeenCalledWith({ enabled: false, globalEnabled: false, allowQr: false });
  expect([localStorage.getItem(key), document.documentElement.classList.contains('sunmi-handheld-mode')]).toEqual([
    'false',
    false,
  ]);
});

it('as a phone it holds the whole shop again', () => {
  expect(services.refreshAndroidCatalog).not.toHaveBeenCalled();
  terminal().setEnabled(false);
  expect(services.refreshAndroidCatalog).toHaveBeenCalledWith({ force: true });
});

it('a switch that the device does not keep stays as it was', () => {
  // A setItem that does nothing throws no error, so the loss shows only when the value is read
  // back.
  const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {});
  expect([terminal().setEnabled(false), terminal().enabled()]).toEqual([false, true]);
  expect([page.said, told.mock.calls]).toEqual([[expect.stringContaining('没有保存')], []]);
  write.mockRestore();
});

it('follows what was switched in another window', () => {
  localStorage.setItem(key, 'false');
  // Browsers send storage events to other windows, not to the one that wrote, so the test has to
  // dispatch the event itself.
  window.dispatchEvent(new StorageEvent('storage', { key }));
  expect([terminal().enabled(), told.mock.calls.length > 0]).toEqual([false, true]);
});

// Taking 'scan' out of a list that holds nothing else would leave no method at all, so two others
// step in.
it.each([
  [['scan', 'keyword'], ['keyword']],
  [['scan'], ['keyword', 'barcode']],
])('needs no camera: %j', (chosen, left) => {
  expect(terminal().methods(chosen)).toEqual(left);
  terminal().setEnabled(false);
  expect(terminal().methods(chosen)).toEqual(chosen);
});

it('a code is not lost in silence when its program can not be loaded', async () => {
  services.receiveHardwareScan = () => Promise.reject(new Error('没有加载成功'));
  expect(await terminal().receiveHardwareScan({ value: '77', type: 'EAN-13' })).toBe(false);
  expect(page.said).toEqual(['没有加载成功']);
});

it('a browser is no terminal, and reads the sales by itself', () => {
  terminal().setQuerySales(false);
  expect(terminal().querySales()).toBe(false);
  // Outside the app the 'false' just stored for the sales no longer counts.
  pretendHost();
  delete window.VarnoAndroid;
  expect([terminal().enabled(), terminal().setEnabled(true), terminal().querySales()]).toEqual([false, false, true]);
});
