import { expect, test, vi } from 'vitest';
import { provide } from '../core/services';
import { element } from '../ui/page-under-test';
import { startPurchaseClicks } from './page-clicks';

test('a second press on a slow line does not switch a schedule back', async () => {
  document.body.innerHTML = '<button data-toggle-schedule="5">停用</button>';
  let answer = (_: unknown): void => {};
  const api = vi.fn(() => new Promise((resolve) => (answer = resolve)));
  provide({ api: api as never, notice: () => {}, loadSchedules: async () => {} });
  startPurchaseClicks();
  const button = element<HTMLButtonElement>('button');
  button.click();
  button.click();
  expect(api).toHaveBeenCalledOnce();
  answer({});
  await vi.waitFor(() => expect(button.disabled).toBe(false));
});
