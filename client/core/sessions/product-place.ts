import { services } from '../services';

/**
 * The product scope key says in one text which database is reached, on which way and by whom. Compare whole keys where
 * the way matters; whoever asks for less of it asks here. An unknown database is an empty text, as everywhere.
 */
export function productScopeKey(resourceId: string, mode: string, base: string, accountId: string): string {
  return [resourceId, mode, base, accountId].join('|');
}

export function resourceOf(scopeKey: string): string {
  return scopeKey.split('|')[0] ?? '';
}

/**
 * Whose products a scope key speaks of: the database and the account, whatever way leads there. Work that was begun
 * before the store's network went away is still good on the next way.
 */
export function productPlace(scopeKey: string): string {
  return `${resourceOf(scopeKey)}|${scopeKey.split('|').at(-1)}`;
}

export function presentPlace(): string {
  return productPlace(services.posProductMetadataCacheKey());
}

/** The database and the account, each empty until the page has learnt it. */
export function presentPlaceParts(): readonly string[] {
  return presentPlace().split('|');
}

export function isPresentPlace(scopeKey: string): boolean {
  return productPlace(scopeKey) === presentPlace();
}

/** The key for sending what was begun under this one: the way may have changed since. Another place's key stays, and is refused. */
export function keyOnPresentWay(scopeKey: string): string {
  return isPresentPlace(scopeKey) ? services.posProductMetadataCacheKey() : scopeKey;
}
