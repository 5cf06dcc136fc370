import { services } from '../services';

/**
 * Whose products a scope key speaks of: the database and the account, whatever way leads there. A save that failed
 * because the store's network went away is still good on the next way.
 */
export function productPlace(scopeKey: string): string {
  const parts = scopeKey.split('|');
  return `${parts[0]}|${parts.at(-1)}`;
}

export const isPresentPlace = (scopeKey: string): boolean =>
  productPlace(scopeKey) === productPlace(services.posProductMetadataCacheKey());
