import { expect, test, vi } from 'vitest';
import { listenForClaims, sayOnce } from './one-speaker';

/** The other window. */
const channel = new BroadcastChannel('varno-payment-said');

test('on a page without encryption a payment is said by the window that claims it first', async () => {
  Object.defineProperty(navigator, 'locks', { configurable: true, value: undefined });
  Object.defineProperty(navigator, 'userActivation', { configurable: true, value: { hasBeenActive: true } });
  const claimed = vi.fn();
  channel.addEventListener('message', ({ data }) => claimed(data.payment));
  listenForClaims();

  const say = vi.fn();
  await sayOnce('own', say);
  expect([claimed.mock.calls, say.mock.calls.length]).toEqual([[['own']], 1]);

  // It hears of the claim after the window has.
  const witness = new BroadcastChannel(channel.name);
  const isHeard = new Promise((resolve) => witness.addEventListener('message', resolve));
  channel.postMessage({ payment: 'said already', rank: 0.9 });
  await isHeard;
  await sayOnce('said already', say);

  const both = sayOnce('claimed by both', say);
  channel.postMessage({ payment: 'claimed by both', rank: 0 });
  await both;
  expect(say).toHaveBeenCalledOnce();
});
