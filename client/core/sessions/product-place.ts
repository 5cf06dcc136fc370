import { services } from '../services';
import { state } from '../state';
import { whoseIs } from './whose';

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

/** Nothing that was known has changed: the page has only learnt more. Each part is empty until it is known. */
export function hasOnlyLearnt(before: readonly string[], after: readonly string[]): boolean {
  return before.every((part, index) => part === '' || part === after[index]);
}

/**
 * Nobody has turned to another shop or account between the two scope keys. A page that has just opened, or finds its
 * database again, doesn't know them for a moment: what was chosen or typed there is meant for those that it finds.
 */
export function isSamePlace(before: string, after: string): boolean {
  return whoseIs(productPlace(before).split('|'), productPlace(after).split('|')) !== 'another';
}

/** Tells after each wait whether the shop and the account are still the same, as `isSamePlace` understands it. */
export function holdPlace(): () => boolean {
  const before = presentPlace();
  return () => isSamePlace(before, presentPlace());
}

/**
 * What was read under one scope key is still true under the other. That is less often so than that what was chosen stays:
 * before the page knew its shop, whoever has several was answered for the first.
 */
export function answersHold(before: string, after: string): boolean {
  const wasForFirst = !resourceOf(before) && resourceOf(after) !== '';
  return isSamePlace(before, after) && !(wasForFirst && (state.databaseAccess?.resources.length ?? 0) > 1);
}

export function isPresentPlace(scopeKey: string): boolean {
  return productPlace(scopeKey) === presentPlace();
}

/** The key for sending what was begun under this one: the way may have changed since. Another place's key stays, and is refused. */
export function keyOnPresentWay(scopeKey: string): string {
  return isPresentPlace(scopeKey) ? services.posProductMetadataCacheKey() : scopeKey;
}
