import { provide } from '../core/services';

/** No exchange rate is read yet. */
export function provideToolsPending(): void {
  provide({
    refreshExchangeRate: async () => {},
    refreshYuanRate: async () => {},
    refreshCrossRate: async () => {},
  });
}
