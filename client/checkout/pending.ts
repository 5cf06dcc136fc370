import { areaReady } from '../core/later-areas';

/** Whoever opens the till gets it loaded first. */
export function publishCheckoutPending(): void {
  const standIn = {
    async open(): Promise<boolean> {
      // Whoever stands at the till is part of it.
      await Promise.all([areaReady('cashiers'), areaReady('checkout')]);
      const till = window.OutageCheckout;
      return till !== standIn && till !== undefined && till.open();
    },
    close: () => true,
  };
  window.OutageCheckout = standIn;
}
