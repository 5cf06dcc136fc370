import { beforeAll, expect, test, vi } from 'vitest';
import { provide } from '../core/services';
import { element } from '../ui/page-under-test';
import { startPurchaseClicks } from './page-clicks';

beforeAll(startPurchaseClicks);

test('a second press on a slow line does not switch a schedule back', async () => {
  document.body.innerHTML = '<button data-toggle-schedule="5">停用</button>';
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

test('a deletion of which only the answer was lost leaves the list', async () => {
  document.body.innerHTML = '<button data-delete-schedule="5">删除</button>';
  const notice = vi.fn();
  provide({
    api: () => Promise.reject(new Error('连接请求失败')),
    showVarnoConfirm: async () => true,
    notice,
    loadSchedules: async () => document.body.replaceChildren(),
  });
  element('button').click();
  await vi.waitFor(() => expect(notice).toHaveBeenCalled());
  expect(document.querySelector('[data-delete-schedule]')).toBeNull();
});
