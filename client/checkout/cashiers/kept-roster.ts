/*
 * Stores the list of cashiers on the device, separately for each account, shop and device. Reading
 * gives an empty list whenever the stored one is absent, too old or damaged, so callers needn't
 * handle errors.
 */
import type { CashierIdentity } from '../../../contract/checkout';
import type { ScopedIdentity } from '../../core/identity';
import { isRecord } from '../../core/json-record';
import { readJson, removeStored, writeJson } from '../../core/storage';
import { rosterOf } from './entry-rules';

/** The list of cashiers as this device read it last: there at once when somebody wants to sign in. */

const longestMs = 7 * 24 * 3600 * 1000;

const storedAt = ({ account_key, resource_id, device_id }: ScopedIdentity): string =>
  `varnoCashierRoster:v1:${JSON.stringify([account_key, resource_id, device_id])}`;

export function keptRoster(scope: ScopedIdentity): CashierIdentity[] {
  const kept = readJson(storedAt(scope));
  if (!isRecord(kept)) return [];
  const age = Date.now() - Number(kept.updatedAt);
  // Written as a negation so that NaN, from a missing or unreadable time, is refused as well. So
  // is a time in the future, after the clock was set back.
  if (!(age >= 0 && age < longestMs)) return [];
  try {
    return rosterOf(kept.items);
  } catch {
    return [];
  }
}

export const keepRoster = (scope: ScopedIdentity, items: readonly CashierIdentity[]): boolean =>
  writeJson(storedAt(scope), { items, updatedAt: Date.now() });

export const forgetRoster = (scope: ScopedIdentity): void => removeStored(storedAt(scope));
