import { holdCurrent } from '../core/current';
import { type CurrencyTest, services } from '../core/services';

/** Whose wholesalers and prices the server tells of; empty while the page is still finding out. */
export const presentShop = (): string => services.currentScopedIdentity().resource_id;

/**
 * What the present shop answers; null once nobody waits for it any more. A page that has just opened learns its shop while
 * it reads: the server may have answered for another one of the owner's, so it is asked again.
 */
export async function askPresentShop<Reply>(ask: () => Promise<Reply>, isWanted: CurrencyTest): Promise<Reply | null> {
  for (;;) {
    const isSameShop = holdCurrent(presentShop);
    try {
      const reply = await ask();
      if (!isWanted()) return null;
      if (isSameShop()) return reply;
    } catch (error) {
      if (!isWanted()) return null;
      if (isSameShop()) throw error;
    }
  }
}
