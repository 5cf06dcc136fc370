import { scopeIdentityKey } from '../session/scope';
import { checkout } from '../state';
import { reloadCatalog } from './loading';
import { refreshCatalog } from './refresh';
import { shouldTryLiveDatabase } from './status';

/** An empty shop has a catalogue too. */
export const hasProducts = (): boolean => checkout.products.size > 0 || checkout.catalog !== null;

let reading: { identity: string; done: Promise<void> } | null = null;

/**
 * Done when there are products to look in, or none can be had. A device that opens its till for the first time reads them
 * just then, and the first customer's codes wait for it.
 */
export function productsAtHand(): Promise<void> {
  if (hasProducts()) return Promise.resolve();
  const identity = scopeIdentityKey();
  if (reading?.identity === identity) return reading.done;
  const started = { identity, done: read() };
  reading = started;
  return started.done.finally(() => {
    if (reading === started) reading = null;
  });
}

async function read(): Promise<void> {
  await reloadCatalog().catch(() => {
    // What is kept can't be read: the shop sends it anew.
  });
  if (!hasProducts() && shouldTryLiveDatabase()) await refreshCatalog({ quiet: true });
}
