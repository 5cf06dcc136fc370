/*
 * Drives `shareLooks` on a fake clock, so that a wait of 3000 ms costs no time and begins exactly
 * when the test says.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { shareLooks } from './shared-looks';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('all share one look; who asks anew gets the next, which finds the printer that he has added', async () => {
  const printers = ['zebra'];
  const look = vi.fn(async () => [...printers]);
  const ask = shareLooks(look, 3000);
  expect(await Promise.all(['ana', 'luis'].map(ask))).toEqual([['zebra'], ['zebra']]);
  printers.push('oficina');
  const anew = Promise.all(['ana', 'ana', 'luis'].map(ask));
  // "li" hasn't asked before, so he joins the first look while ana and luis wait.
  expect(await ask('li')).toEqual(['zebra']);
  await vi.advanceTimersByTimeAsync(3000);
  expect(await anew).toEqual([printers, printers, printers]);
  expect(look).toHaveBeenCalledTimes(2);
});
