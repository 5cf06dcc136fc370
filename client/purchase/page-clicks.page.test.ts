/*
 * Presses schedule buttons in a bare document while stubbed services play the server. The tests
 * hold back or refuse single answers to look at the moments in between: when the button is locked,
 * what is told, and when the list is read.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { provide } from '../core/services';
import { element } from '../ui/page-under-test';
import { startPurchaseClicks } from './page-clicks';

// Once for the whole file: the listener sits on the document and outlives the replaced body, so
// registering it before each test would make one press act several times.
beforeAll(startPurchaseClicks);

test('a second press on a slow line does not switch a schedule back', async () => {
  document.body.innerHTML = '<button data-toggle-schedule="5">停用</button>';
  // Becomes the resolver of the request once `api` is called, so the test decides when the server
  // answers.
  let answer = (_: unknown): void => {};
  const api = vi.fn(() => new Promise((resolve) => (answer = resolve)));
  provide({ api: api as never, notice: () => {}, loadSchedules: async () => {} });
  const button = element<HTMLButtonElement>('button');
  button.click();
  button.click();
  expect(api).toHaveBeenCalledOnce();
  answer({});
  await vi.waitFor(() => expect(button.disabled).toBe(false));
});

test('a deletion of which only the answer was lost leaves the list, and its failure is told before that is read', async () => {
  document.body.innerHTML = '<button data-delete-schedule="5">删除</button>';
  const notice = vi.fn();
  let show = (): void => {};
  provide({
    api: () => Promise.reject(new Error('连接请求失败')),
    showVarnoConfirm: async () => true,
    notice,
    loadSchedules: () =>
      new Promise<void>((resolve) => {
        // Reading the list stays open until the test calls this, which also empties the page as a
        // fresh list would.
        show = () => resolve(document.body.replaceChildren());
      }),
  });
  const button = element<HTMLButtonElement>('button');
  button.click();
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith('连接请求失败', true));
  // The failure has been told, but the list is still being read, so the button must stay locked.
  expect(button.disabled).toBe(true);
  show();
  expect(document.querySelector('[data-delete-schedule]')).toBeNull();
});

test('a change that was made is not told as failed when only the list cannot be read', async () => {
  document.body.innerHTML = '<button data-toggle-schedule="5">停用</button>';
  const notice = vi.fn();
  provide({
    api: (async () => ({})) as never,
    notice,
    loadSchedules: () => Promise.reject(new Error('连接请求失败')),
  });
  const button = element<HTMLButtonElement>('button');
  button.click();
  await vi.waitFor(() => expect(button.disabled).toBe(false));
  // The last call counts, because the success was told before the list failed.
  expect(notice).toHaveBeenLastCalledWith('定时采集已切换，但列表没有刷新：连接请求失败', true);
});
