/*
 * Checks how long the toast stays, where in the page it stands, and when a message is told
 * somewhere else instead. Fake timers drive the countdown and the exit, so times can be tested to
 * the millisecond. Markup, state and services are set up again before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { beginState } from '../../core/state';
import { element, pretendHost } from '../page-under-test';
import { startProductUpdateNotices, startToast } from './toast';
import markup from './toast.html?raw';

const updated = vi.fn(async () => {});

beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = `
    <dialog id="posProductEditor"><div id="posEditorStatus" class="hidden"></div><input></dialog>
    <dialog id="later"></dialog>${markup}`;
  beginState({ noticeTimer: null });
  // Must come before startProductUpdateNotices, which wraps the notice service it finds; otherwise
  // it would wrap the wrapper of the previous test.
  startToast();
  provide({ noticeRemoteProductUpdate: updated });
  startProductUpdateNotices();
});
afterEach(() => {
  vi.useRealTimers();
  pretendHost();
  document.documentElement.className = '';
});

const toast = (): HTMLElement => element('#notice');
const message = (): string => element('#noticeMessage').textContent;
const isShown = (): boolean => !toast().classList.contains('hidden');

test('a newer notice takes the place of the older one and has its full time', () => {
  services.notice('第一条');
  vi.advanceTimersByTime(4000);
  services.notice('第二条', true);
  expect(message()).toBe('第二条');
  expect([toast().getAttribute('role'), toast().dataset.state]).toEqual(['alert', 'error']);
  // The second notice came at 4000 and lasts until 9000; the first one's end at 5000 must pass
  // without effect.
  vi.advanceTimersByTime(4999);
  expect(isShown()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isShown()).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});

test('stands inside the open dialog and goes home afterwards', () => {
  const dialog = element<HTMLDialogElement>('#later');
  dialog.showModal();
  services.notice('对话框里');
  expect(toast().parentElement).toBe(dialog);
  dialog.close();
  services.notice('页面上');
  // The toast remembers the parent it had before its first move, here the body, and returns there
  // once no dialog is open.
  expect(toast().parentElement).toBe(document.body);
});

test('a failed save is told in the open product editor too, on the phone only there', () => {
  const status = element('#posEditorStatus');
  element<HTMLDialogElement>('#posProductEditor').showModal();
  services.notice('保存失败：价格无效', true);
  expect([status.textContent, message(), isShown()]).toEqual(['保存失败：价格无效', '保存失败：价格无效', true]);

  pretendHost('VarnoAndroid/1.0');
  // The failure prefix is cut off before comparing, so 价格无效 is found in the box already and the
  // box keeps its earlier wording.
  services.notice('商品保存失败：价格无效', true);
  expect([status.textContent, isShown()]).toEqual(['保存失败：价格无效', false]);
  services.notice('TypeError: Failed to fetch', true);
  expect(status.textContent).toMatch(/^连接请求失败/);
});

test('on the phone the toast leaves with an animation, unless nothing may move', () => {
  pretendHost('VarnoAndroid/1.0');
  document.documentElement.className = 'android-native-shell';
  document.documentElement.dataset.varnoMotion = 'standard';
  services.notice('已保存');
  expect(toast().dataset.noticeMotion).toBe('enter');
  // On the phone the toast stays 8000 milliseconds instead of 5000, then keeps its exit mark for
  // another 240 before it is hidden.
  vi.advanceTimersByTime(8000);
  expect([isShown(), toast().dataset.noticeMotion]).toEqual([true, 'exit']);
  vi.advanceTimersByTime(240);
  expect(isShown()).toBe(false);

  document.documentElement.dataset.varnoMotion = 'off';
  services.notice('已保存');
  expect(toast().dataset.noticeMotion).toBeUndefined();
  // With motion off, closing hides the toast in the same call, without an exit timer to wait for.
  element('#noticeClose').click();
  expect(isShown()).toBe(false);
});

test('the bare barcode of a product changed elsewhere becomes the notice that names it', () => {
  services.notice('商品 12345 已在其他设备更新');
  expect(updated).toHaveBeenCalledWith('12345');
  expect(isShown()).toBe(false);
  // An error with the same words is shown as it stands; only ordinary notices are turned into the
  // product's own.
  services.notice('商品 12345 已在其他设备更新', true);
  expect(message()).toBe('商品 12345 已在其他设备更新');
});
