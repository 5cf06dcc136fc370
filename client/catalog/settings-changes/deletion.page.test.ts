/*
 * Presses the real delete button on a small form, with the dialog and the request to the shop
 * replaced by mocks. The tests look at which request ids were sent, how many questions were asked
 * and what the status says. `isCurrent` and `key` describe the target that the button reads on
 * each press.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import type { DialogOptions } from '../../ui/services';
import { bindDeletion } from './deletion';

const answer = vi.fn<(body: Record<string, unknown>) => Promise<unknown>>();
const ask = vi.fn(async (_question?: DialogOptions | string) => true);
const complete = vi.fn();
const setBusy = vi.fn();
let isCurrent = true;
let key = 'first';

const status = (): string => element('#status').textContent ?? '';
const ids = (): unknown[] => answer.mock.calls.map(([{ request_id }]) => request_id);
async function press(): Promise<void> {
  setBusy.mockClear();
  element<HTMLButtonElement>('[data-catalog-delete]').click();
  // Busy and then not busy again marks the end of the whole deletion, so the tests can look at its
  // outcome.
  await vi.waitFor(() => expect(setBusy.mock.calls).toEqual([[true], [false]]));
}

beforeEach(() => {
  vi.resetAllMocks();
  ask.mockResolvedValue(true);
  isCurrent = true;
  // Unanswered requests are kept in the module under their key beyond a single test. A new key,
  // "first+" and then "first++", keeps one test from repeating the request of another.
  key += '+';
  document.body.innerHTML = '<form></form><p id="status"></p>';
  window.LumatraDialog = { confirm: ask, alert: ask, close: () => {} };
  provide({ api: (async (_: string, { json }: ApiOptions) => answer(received(json))) as never });
  const target = { name: '饮料', payload: { category_id: '5' }, current: () => isCurrent };
  bindDeletion({
    ...{ form: element('form'), kind: 'category', status: element('#status'), setBusy, complete },
    read: () => ({ key, ...target }),
  });
});

test('a deletion without an answer is asked for again under its id, after a refusal under a new one', async () => {
  // Status 0 is no refusal, so the request is kept; the 409 below drops it.
  answer.mockRejectedValueOnce(new ApiError(0, { message: '连接中断' }));
  await press();
  expect(status()).toContain('删除结果尚未确认：连接中断');
  answer.mockRejectedValueOnce(new ApiError(409, { message: '还有 3 件商品在用' }));
  await press();
  expect(status()).toBe('未删除：还有 3 件商品在用');
  answer.mockResolvedValueOnce({ status: 'completed' });
  await press();
  // Three presses with two warnings each make six questions, but only the last deletion completes.
  expect([complete.mock.calls.length, ask.mock.calls.length]).toEqual([1, 6]);
  const [first, second, third] = ids();
  expect([first === second, first === third]).toEqual([true, false]);
});

test('nothing is sent unless both warnings are confirmed, and still speak of the same', async () => {
  ask.mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  await press();
  ask.mockImplementationOnce(async () => {
    isCurrent = false;
    return true;
  });
  await press();
  // The first press asks two questions, the second stops after one because its subject has
  // changed: three in all.
  expect([answer.mock.calls, ask.mock.calls.length, status()]).toEqual([[], 3, '']);
});
