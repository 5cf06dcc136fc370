/*
 * Tests the status notice in a real dialog under fake timers, first as on a computer, then with an
 * Android host. Each test opens the page, writes into the box as any writer would, and moves the
 * clock to just before and just after a limit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { element, pretendHost } from '../../ui/page-under-test';
import { setupPosEditorStatusNotice } from './notice';

const box = (): HTMLElement => element('#posEditorStatus');
const copy = (): string => element('.pos-editor-status-copy').innerHTML;

async function open(host?: string): Promise<void> {
  document.body.innerHTML = '<dialog id="posProductEditor"><div class="hidden" id="posEditorStatus"></div></dialog>';
  element<HTMLDialogElement>('#posProductEditor').showModal();
  pretendHost(host);
  setupPosEditorStatusNotice();
}

/** The box answers once the browser has told it of the change. */
async function say(message: string): Promise<void> {
  box().textContent = message;
  // Advancing by zero still awaits, which lets the mutation observer's callback run before the
  // next check.
  await vi.advanceTimersByTimeAsync(0);
}

const isShown = (): boolean => !box().classList.contains('hidden');

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('on a computer an ordinary message goes after a while; one that matters stays until it is closed', async () => {
  await open();
  await say('图片已移除');
  await vi.advanceTimersByTimeAsync(10_000);
  // The same text again starts a new 15 seconds, because writing it removes the close key. At 20
  // seconds in all, only 10 of them have passed.
  await say('图片已移除');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([isShown(), box().role]).toEqual([true, 'status']);
  await vi.advanceTimersByTimeAsync(5000);
  expect(isShown()).toBe(false);

  // The text contains 失败, so no timer is set and a minute changes nothing.
  await say('商品保存失败：网络断了');
  await vi.advanceTimersByTimeAsync(60_000);
  expect([isShown(), box().getAttribute('role')]).toEqual([true, 'alert']);
  element('#posEditorStatusClose').click();
  expect(isShown()).toBe(false);
  await say('');
  // No child is left: the empty text took the close key out and it is not put back.
  expect([isShown(), box().childElementCount]).toEqual([false, 0]);
});

test('on the phone every message has its time, and the request to confirm a price two lines', async () => {
  await open('VarnoAndroid/1.0');
  await say('零售价尚未保存，请确认金额；如果正确，请再次点击保存。');
  expect(copy()).toBe('<span>零售价尚未保存，请确认金额</span><span>如果正确，请再次点击保存。</span>');
  // 7900 ms lies under the limit of 8000; the next 200 pass it. A dissolve of 2500 ms would still
  // show the box then, so it went without one.
  await vi.advanceTimersByTimeAsync(7900);
  expect(isShown()).toBe(true);
  await vi.advanceTimersByTimeAsync(200);
  expect(isShown()).toBe(false);

  await say('<b>资料</b>');
  expect(copy()).toContain('&lt;b&gt;');
  element<HTMLDialogElement>('#posProductEditor').close();
  await vi.advanceTimersByTimeAsync(0);
  expect(isShown()).toBe(false);
});
