/*
 * Tests that a payment is spoken by one window, with a second BroadcastChannel in the same page
 * playing the other window. The tests post claims on it or wait until this window's claims reach
 * it, then advance the faked setTimeout by hand. The second test takes the locks away and leaves
 * them away, so the order of the tests matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listenForClaims, sayOnce } from './one-speaker';

/** The other window. */
const channel = new BroadcastChannel('varno-payment-said');
const claimed = vi.fn();
channel.addEventListener('message', ({ data }) => claimed(data.payment));

async function claimElsewhere(payment: string, rank: number): Promise<void> {
  // Opened last, it hears of the claim after this window has.
  const witness = new BroadcastChannel(channel.name);
  const isHeard = new Promise<void>((resolve) => {
    witness.onmessage = ({ data }) => void (data.rank === rank && resolve());
  });
  channel.postMessage({ payment, rank, forMs: 600_000 });
  await isHeard;
}

const say = vi.fn();

beforeEach(() => {
  Object.defineProperty(navigator, 'userActivation', { configurable: true, value: { hasBeenActive: true } });
  listenForClaims();
  // Time stands until the other window has heard, or has been heard: on a busy machine that takes longer than it may.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  for (const mock of [claimed, say]) mock.mockReset();
});
afterEach(() => vi.useRealTimers());

test('a window whose line was cut keeps silent about a payment that another one has said minutes ago', async () => {
  await claimElsewhere('said', 0);
  // The claim is kept for 600 000 ms, so after 300 000 ms it still silences this window.
  vi.advanceTimersByTime(5 * 60_000);
  await sayOnce('said', say);
  // Not awaited: the lock is held for another ten seconds of faked time after speaking.
  void sayOnce('own', say);
  await expect.poll(() => claimed.mock.calls).toEqual([['own']]);
  expect(say).toHaveBeenCalledOnce();
});

test('on a page without encryption a payment is said by the window that claims it first', async () => {
  Object.defineProperty(navigator, 'locks', { configurable: true, value: undefined });
  const own = sayOnce('first', say);
  await expect.poll(() => claimed.mock.calls).toEqual([['first']]);
  vi.advanceTimersByTime(100);
  await own;
  expect(say).toHaveBeenCalledOnce();

  // A claim heard beforehand silences at whatever rank, even 0.9.
  await claimElsewhere('said already', 0.9);
  await sayOnce('said already', say);

  const both = sayOnce('claimed by both', say);
  // No random rank is below 0, so this window loses.
  await claimElsewhere('claimed by both', 0);
  vi.advanceTimersByTime(100);
  await both;
  expect(say).toHaveBeenCalledOnce();
});
