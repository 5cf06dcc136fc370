/*
 * Decides whether a grant may be used on this device. readGrant checks form, scope, time and
 * cashiers; requireSignature then checks who signed it. The second is asynchronous and apart, so
 * readGrant alone can be repeated inside a state update. Whatever fails a check throws, and
 * nothing in the grant is corrected.
 */
import type { CashierShift } from '../../../contract/checkout';
import {
  longestOfflineGrant,
  type OfflineCashierCredential,
  type OfflineCashierGrant,
  offlineGrantKind,
  offlineVerifier,
} from '../../../contract/offline-cashiers';
import { fromBase64 } from '../../core/bytes';
import type { ScopedIdentity } from '../../core/identity';
import { isRecord } from '../../core/json-record';
import { isSignedWith } from '../../core/offline/lease-signature';
import { plainNumber } from '../cashier-number';

/** What a grant must be before anybody opens the till with it. */

const mostCashiers = 10_000;
const uselessText = '本地收银员验证资料已失效，请联网重新读取';

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

/** Whether a grant or a shift is this account's, on this device and with this database. */
export const isOfScope = (
  record: Partial<Pick<CashierShift, 'resource_id' | 'user_id' | 'device_id'>>,
  { resource_id, account_key, device_id }: ScopedIdentity,
): boolean =>
  record.resource_id === resource_id && String(record.user_id) === account_key && record.device_id === device_id;

/** What was opened in time is still handed in after its grant has ended. */
export function readGrant(
  value: unknown,
  scope: ScopedIdentity,
  { now, mayHaveEnded = false }: { now: number; mayHaveEnded?: boolean },
): OfflineCashierGrant {
  // A value that isn't a record becomes an empty one and fails at kind. Missing times become NaN,
  // which is no safe integer and fails below.
  const grant = isRecord(value) ? (value as Partial<OfflineCashierGrant>) : {};
  const { issued_at = Number.NaN, expires_at = Number.NaN } = grant;
  // The grant counts in seconds, the clock in milliseconds. With issued_at 1000 and expires_at
  // 2000 it holds from second 1000 through 1999. mayHaveEnded lifts only that upper end: a grant
  // issued in the future or for too long a span is still refused.
  const seconds = Math.floor(now / 1000);
  const isWhole =
    grant.kind === offlineGrantKind &&
    isOfScope(grant, scope) &&
    grant.signature_algorithm === 'Ed25519' &&
    [grant.signing_key_id, grant.public_key, grant.signature, grant.source].every(isText);
  const isTimely =
    [issued_at, expires_at].every(Number.isSafeInteger) &&
    expires_at > issued_at &&
    expires_at - issued_at <= longestOfflineGrant &&
    issued_at <= seconds &&
    (mayHaveEnded || seconds < expires_at);
  if (!isWhole || !isTimely) throw new Error(uselessText);
  refuseOddCashiers(grant.cashiers);
  if (grant.current_shift && !isOfScope(grant.current_shift, scope)) throw new Error('原班次不属于当前账号或设备');
  return grant as OfflineCashierGrant;
}

function refuseOddCashiers(cashiers: unknown): void {
  // Anything but an array becomes a list with one null, which isCredential refuses. An empty array
  // passes.
  const all = Array.isArray(cashiers) ? cashiers : [null];
  const isDistinct = (key: (cashier: OfflineCashierCredential) => unknown): boolean =>
    new Set(all.map(key)).size === all.length;
  // The order matters: the distinct checks take fields out of each entry, which would fail with a
  // TypeError on null, so isCredential comes before them. Numbers are compared by their
  // plainNumber, so two spellings that it makes equal count as a duplicate.
  const isUsable =
    all.length <= mostCashiers &&
    all.every(isCredential) &&
    isDistinct(({ id }) => id) &&
    isDistinct(({ number }) => plainNumber(number));
  if (!isUsable) throw new Error('收银员验证名单无效');
}

function isCredential(value: unknown): value is OfflineCashierCredential {
  // Exactly the six fields read below: one more and the entry is refused, even if those six are
  // right.
  if (!isRecord(value) || Object.keys(value).length !== 6) return false;
  const { id, number, name, salt, iterations, verifier } = value;
  return (
    Number.isSafeInteger(id) &&
    Number(id) > 0 &&
    /^\d{1,16}$/.test(String(number)) &&
    typeof number === 'string' &&
    typeof name === 'string' &&
    name.length <= 128 &&
    isSalt(salt) &&
    iterations === offlineVerifier.iterations &&
    typeof verifier === 'string' &&
    /^[\da-f]{64}$/.test(verifier)
  );
}

/**
 * The limits apply to the decoded bytes, not to the text: 24 Base64 characters ending in "==" give
 * 16 bytes, just enough. Text that can't be decoded counts as no salt instead of throwing.
 */
function isSalt(salt: unknown): boolean {
  try {
    const { length } = fromBase64(String(salt));
    return length >= 16 && length <= 64;
  } catch {
    return false;
  }
}

/**
 * Only the shop's server makes grants. Its key for them stands in the device's authorization, which is signed itself with
 * the key that this device has known from the beginning.
 */
export async function requireSignature(grant: OfflineCashierGrant, { offline_lease }: ScopedIdentity): Promise<void> {
  // Call readGrant first: it makes sure that the grant's signing_key_id is a text with content, so
  // a scope without a lease or key can't match it.
  const key = offline_lease?.cashier_signing_key;
  // The signature is checked with the public key from the lease, not with the one in the grant,
  // which would only vouch for itself. A check that throws counts as failed.
  const isGenuine =
    key?.signing_key_id === grant.signing_key_id && (await isSignedWith(grant, key.public_key).catch(() => false));
  if (!isGenuine) throw new Error(uselessText);
}
