import { afterEach, expect, test, vi } from 'vitest';
import { listenForClaims, sayOnce } from './one-speaker';

/** The other window. */
const channel = new BroadcastChannel('varno-payment-said');

afterEach(() => vi.useRealTimers());

test('on a page without encryption a payment is said by the window that claims it first', async () => {
  Object.defineProperty(navigator, 'locks', { configurable: true, value: undefined });
  Object.defineProperty(navigator, 'userActivation', { configurable: true, value: { hasBeenActive: true } });
  const claimed = vi.fn();
  channel.addEventListener('message', ({ data }) => claimed(data.payment));
  listenForClaims();

  const say = vi.fn();
  // Time stands until the other window has heard, or has been heard: on a busy machine that takes longer than it may.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const own = sayOnce('own', say);
  await expect.poll(() => claimed.mock.calls).toEqual([['own']]);
  vi.runAllTimers();
  await own;
  expect(say).toHaveBeenCalledOnce();

  // It hears of each claim after the window has.
  const witness = new BroadcastChannel(channel.name);
  const claimElsewhere = async (payment: string, rank: number): Promise<void> => {
    const isHeard = new Promise<void>((resolve) => {
      witness.onmessage = ({ data }) => void (data.rank === rank && resolve());
    });
    channel.postMessage({ payment, rank });
    await isHeard;
  };
  await claimElsewhere('said already', 0.9);
  await sayOnce('said already', say);

  const both = sayOnce('claimed by both', say);
  await claimElsewhere('claimed by both', 0);
  vi.advanceTimersByTime(100);
  await both;
  expect(say).toHaveBeenCalledOnce();
});
