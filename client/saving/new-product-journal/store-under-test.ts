import type { OfflineDraftStore, OfflineNewProductDraft } from '../new-products/services';

/** Records by their keys, as the device keeps them. They outlive the page that wrote them. */
export type StoredDrafts = Map<string, OfflineNewProductDraft>;

type Around = <Result>(run: () => Result) => Promise<Result>;

/** `around` may delay an operation, or refuse it. */
export function storeOf(
  stored: StoredDrafts,
  scope: () => string,
  around: Around = async (run) => run(),
): OfflineDraftStore {
  return {
    scope,
    list: () => around(() => structuredClone([...stored.values()])),
    transaction: (key, update) =>
      around(() => {
        const outcome = update(structuredClone(stored.get(key) ?? null));
        if (outcome) stored.set(key, structuredClone(outcome));
        else stored.delete(key);
        return outcome;
      }),
  };
}
