import { checkoutPaths, type PaymentPolicy, paymentMethods, shopReplaced } from '../../../contract/checkout';
import { isAbortError, isConnectionFailure } from '../../core/connection-errors';
import type { CurrencyTest } from '../../core/current';
import type { ScopedIdentity } from '../../core/identity';
import { isRecord } from '../../core/json-record';
import { errorCode, errorMessage } from '../../core/requests/error';
import { withoutVendorNames } from '../../core/values/vendor-names';
import { readStoredRecord, writeStoredRecord } from '../session/device-database';
import { regainAuthorization } from '../session/lost-authorization';
import { isShopSilent, whileQueueWaits } from '../session/queue-limit';
import { checkoutApi } from '../session/request';
import {
  abortedStep,
  assertCheckoutScope,
  checkoutScopeToken,
  currentCheckoutScope,
  hasAuthorizedDatabaseScope,
  scopeIdentityKey,
  unauthorizedText,
} from '../session/scope';
import { checkout } from '../state';
import { isPaymentMethod } from './catalogue';
import { isValidPlatformPolicy, thisPlatform } from './order';

/** How this till may be paid: as the shop says, or without a network as it said last for the same rights. */

const refusedText = '付款设置与当前门店授权不一致，请重新连接';
export const noPolicyText = '尚无当前门店的有效付款设置，请联网读取后再结账。';

const scopeFields = ['account_key', 'resource_id', 'device_id', 'permission_version', 'lease_id'] as const;

export function validPaymentPolicy(policy: unknown, scope = currentCheckoutScope()): policy is PaymentPolicy {
  if (!hasAuthorizedDatabaseScope(scope) || !isRecord(policy) || policy.resource_id !== scope.resource_id) return false;
  const { version, scope: issuedFor, methods } = policy;
  if (version === undefined || !isRecord(issuedFor)) return false;
  if (!scopeFields.every((field) => String(issuedFor[field] ?? '') === String(scope[field] ?? ''))) return false;
  if (!Array.isArray(methods) || methods.length !== paymentMethods.length) return false;
  const codes = methods.map((method) => isRecord(method) && typeof method.enabled === 'boolean' && method.code);
  if (!codes.every(isPaymentMethod) || new Set(codes).size !== codes.length) return false;
  const hasPlatforms = policy.platform_ordering_supported === true || policy.platform_enabled_supported === true;
  return !hasPlatforms || isValidPlatformPolicy(policy);
}

/** The present policy, or null with `paymentPolicyError`. An answer that nobody waits for any more fails as an abort. */
export async function refreshPaymentPolicy(isCurrent: CurrencyTest = () => true): Promise<PaymentPolicy | null> {
  await regainAuthorization();
  const token = checkoutScopeToken();
  const scope = currentCheckoutScope();
  const assertCurrent = (): void => {
    assertCheckoutScope(token);
    if (!isCurrent()) throw abortedStep();
  };
  Object.assign(checkout, { paymentPolicy: null, paymentPolicyError: '', paymentPolicyWarning: '' });
  if (!hasAuthorizedDatabaseScope(scope)) {
    checkout.paymentPolicyError = unauthorizedText();
    return null;
  }
  let policy: PaymentPolicy;
  try {
    policy = await readPolicy(scope);
    assertCurrent();
    checkout.paymentPolicy = justHeard(policy);
  } catch (error) {
    assertCurrent();
    if (isAbortError(error)) throw error;
    checkout.paymentPolicyError = paymentPolicyErrorText(error);
    const kept = isRefusal(error) ? null : await keptPolicy(scope);
    assertCurrent();
    if (!kept) return null;
    Object.assign(checkout, { paymentPolicy: kept, paymentPolicyError: '' });
    return kept;
  }
  const isKept = await keepPolicy(scope, policy);
  assertCurrent();
  if (!isKept) checkout.paymentPolicyWarning = '付款设置没有存到这台设备：现在可以收款，断网后可能无法收款。';
  return policy;
}

/** For so long the shop's answer is its present word: between two keys nobody changes his mind. */
const presentMs = 5000;
const heard: { policy?: PaymentPolicy; at: number } = { at: 0 };

function justHeard(policy: PaymentPolicy): PaymentPolicy {
  Object.assign(heard, { policy, at: performance.now() });
  return policy;
}

/** What the till goes by has just come from the shop. */
export const isPolicyPresent = (): boolean =>
  validPaymentPolicy(checkout.paymentPolicy) &&
  checkout.paymentPolicy === heard.policy &&
  performance.now() - heard.at < presentMs;

/** While the cashier still types what he was given, so that nobody has to wait for the answer at "确认收款". */
export async function askPolicyAhead(): Promise<void> {
  const shown = checkout.paymentPolicy;
  if (checkout.paymentCommitting || !validPaymentPolicy(shown) || isPolicyPresent()) return;
  if (!navigator.onLine || isShopSilent()) return;
  const [token, scope] = [checkoutScopeToken(), currentCheckoutScope()];
  try {
    const policy = await readPolicy(scope);
    if (token !== checkoutScopeToken() || checkout.paymentPolicy !== shown || checkout.paymentCommitting) return;
    checkout.paymentPolicy = justHeard(policy);
    await keepPolicy(scope, policy);
  } catch {
    // "确认收款" asks again, and says what is wrong.
  }
}

let running: { lease_id: string; answer: Promise<PaymentPolicy> } | undefined;

/** Whoever asks while the shop is being asked waits for the same answer. */
function readPolicy(scope: ScopedIdentity): Promise<PaymentPolicy> {
  const { lease_id } = scope;
  if (running?.lease_id === lease_id) return running.answer;
  const answer = askShop(scope).finally(() => {
    if (running?.answer === answer) running = undefined;
  });
  running = { lease_id, answer };
  return answer;
}

async function askShop(scope: ScopedIdentity): Promise<PaymentPolicy> {
  const path = checkoutPaths.paymentPolicy + encodeURIComponent(scope.lease_id);
  const policy = await whileQueueWaits((signal) =>
    checkoutApi(path, { cache: 'no-store', transientRetry: false, signal }),
  );
  if (validPaymentPolicy(policy, scope)) return policy;
  throw Object.assign(new Error(refusedText), { isInvalidPolicy: true });
}

const statusOf = (error: unknown): unknown => (isRecord(error) ? (error.status ?? error.status_code) : undefined);

/** The shop has spoken: what it said earlier doesn't count any more. */
const isRefusal = (error: unknown): boolean =>
  (isRecord(error) && error.isInvalidPolicy === true) || [401, 403, 409].includes(Number(statusOf(error)));

export function paymentPolicyErrorText(error: unknown): string {
  const status = statusOf(error);
  if (status === 401) return '登录已失效，请重新登录后再结账。';
  if (status === 403) return '这台设备没有收款权限，请联系店主。';
  if (errorCode(error) === shopReplaced) return errorMessage(error);
  const { name, message } = error instanceof Error ? error : { name: '', message: '' };
  const text = withoutVendorNames(message);
  if (name === 'TypeError' || isConnectionFailure(error)) {
    return '网络连不上，付款设置没有读到，请检查网络后重新读取。';
  }
  return text ? `付款设置没有读到：${text}` : noPolicyText;
}

/** Other rights never see it. It serves both platforms: a browser's width decides which of them it is. */
const copyKey = (scope: ScopedIdentity): string => `payment-policy:${scopeIdentityKey(scope)}`;

const readCopy = (key: string): Promise<{ policy: PaymentPolicy } | undefined> => readStoredRecord('records', key);

/** An authorization that was renewed for the same rights leaves the shop's choice as it was. */
async function keptPolicy(scope: ScopedIdentity): Promise<PaymentPolicy | null> {
  try {
    const key = copyKey(scope);
    // Older releases kept one for each platform.
    const kept = (await readCopy(key)) ?? (await readCopy(`${key}:${thisPlatform()}`));
    const policy = kept && { ...kept.policy, scope: { ...kept.policy.scope, lease_id: scope.lease_id } };
    return validPaymentPolicy(policy, scope) ? policy : null;
  } catch {
    // What can't be read is as good as none: the reason for the first failure is shown.
    return null;
  }
}

/** The same one is written once: the disk takes longer than the shop. */
async function keepPolicy(scope: ScopedIdentity, policy: PaymentPolicy): Promise<boolean> {
  const key = copyKey(scope);
  try {
    // Another window may have written since, and a browser short of room has taken it away.
    const kept = await readCopy(key);
    if (JSON.stringify(kept?.policy) !== JSON.stringify(policy)) await writeStoredRecord('records', { key, policy });
    keptFor = authorizationOf(scope);
    return true;
  } catch {
    return false;
  }
}

const authorizationOf = (scope: ScopedIdentity): string => `${scopeIdentityKey(scope)}:${scope.lease_id}`;
let keptFor = '';

/**
 * Keeps the policy on this device ahead of the first sale under an authorization: were it renewed just before the network
 * goes, the till couldn't take money. What is on the screen stays as it is.
 */
export async function keepPaymentPolicy(): Promise<void> {
  const scope = currentCheckoutScope();
  if (authorizationOf(scope) === keptFor || !hasAuthorizedDatabaseScope(scope) || !navigator.onLine) return;
  await keepPolicy(scope, await readPolicy(scope));
}
