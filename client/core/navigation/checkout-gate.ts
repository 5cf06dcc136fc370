import type { CurrencyTest } from '../current';
import { isRecord } from '../json-record';
import { withinAnswerLimit } from '../requests/answer-limit';
import { services } from '../services';
import { outOfTimeTexts, whyNoLease } from '../sessions/lease-bookkeeping';
import { state } from '../state';

/** Nobody waits longer than this for a lease. */
const leaseWaitMs = 5000;

const noLeaseText = '这台设备还没有当前商品数据库的收银授权，请联网后重新连接数据库。';
export const checkoutDeniedText = '当前账号没有收银权限，请联系店主开通。';

function connectionIsReady(): boolean {
  return (
    Boolean(state.databaseAccess) &&
    Boolean(state.databaseConnection) &&
    state.databaseConnection?.mode !== 'unavailable' &&
    state.databaseDetectionPending === false &&
    !state.databaseConnectionFailed
  );
}

/** Without a network the signed authorization alone decides: for this the device keeps it. */
function mayWorkOffline(): boolean {
  return window.LumatraOffline?.isOffline === true && services.currentScopedIdentity().lease_valid;
}

const mayGoOn = (): boolean => connectionIsReady() || mayWorkOffline();

/** Whoever has set the clock right needn't load the page anew. */
async function readKeptLease(): Promise<void> {
  if (window.lumatraOfflineAuthorizationLease || !window.LumatraOffline?.isOffline) return;
  const lease = await window.LumatraOffline.currentOfflineLease();
  // Another one may have come meanwhile.
  window.lumatraOfflineAuthorizationLease ??= lease;
}

/** Why this device's authorization counts for nothing; empty when nobody has said. */
function leaseProblem(): string {
  const { account_key, resource_id } = services.currentScopedIdentity();
  const reason = whyNoLease({ id: account_key }, { id: resource_id });
  return reason === 'none' ? (state.offlineLeaseError ?? '') : outOfTimeTexts[reason];
}

/**
 * The checkout opens only on a database that answers, and with an authorization that lets it go on when the network
 * fails. Answers silently with false once the caller has lost interest or the account or the database has changed.
 */
export async function ensureDatabaseConnectionBeforeCheckout(isWanted = (): boolean => true): Promise<boolean> {
  // Whoever opens the shop presses before the page has read whose it is, which takes longest without a network.
  if (!mayGoOn()) await state.overviewRead;
  if (!mayGoOn()) await readKeptLease();
  const before = services.currentScopedIdentity();
  if (!mayGoOn()) {
    // The connection that the check leaves behind tells more than its error.
    await services.loadDatabaseAccess({ trigger: 'checkout-open', force: true }).catch(() => null);
    if (!isWanted()) return false;
    if (!mayGoOn()) {
      // With an authorization it would open without the computer.
      const problem = window.LumatraOffline?.isOffline ? leaseProblem() : '';
      if (problem) void services.showVarnoHelp({ icon: '!', title: '收银暂时打不开', message: problem });
      else window.VarnoDatabaseFeedback?.open();
      return false;
    }
  }

  const after = services.currentScopedIdentity();
  if (before.account_key && before.account_key !== after.account_key) return false;
  if (before.resource_id && before.resource_id !== after.resource_id) return false;
  const leaseSettled = after.lease_valid || (await leaseArrives(isWanted));

  const final = services.currentScopedIdentity();
  if (!isWanted() || !mayGoOn()) return false;
  if (final.account_key !== after.account_key || final.resource_id !== after.resource_id) return false;
  return mayCheckOut(final, leaseSettled);
}

function mayCheckOut(identity: { lease_valid: boolean; permissions: string[] }, leaseSettled: boolean): boolean {
  let refusal = '';
  if (!leaseSettled) refusal = '收银授权还在准备中，请稍候再打开收银。';
  else if (!identity.lease_valid) refusal = leaseProblem() || noLeaseText;
  else if (!identity.permissions.includes('checkout_sale')) refusal = checkoutDeniedText;
  if (refusal) services.notice(refusal, true);
  return !refusal;
}

/** Answers false when it takes too long. */
async function leaseArrives(isWanted: CurrencyTest): Promise<boolean> {
  try {
    await withinAnswerLimit(() => obtainLease(isWanted), leaseWaitMs);
    return true;
  } catch (error) {
    // After a refusal there is none, which is said then.
    return !(isRecord(error) && error.name === 'TimeoutError');
  }
}

/** A connection brings it along, but the store's computer itself connects without one: there it has to be asked for. */
async function obtainLease(isWanted: CurrencyTest): Promise<void> {
  await pendingVerification();
  if (services.currentScopedIdentity().lease_valid || !isWanted()) return;
  await services.mobilePostingAuthorization(true);
  await pendingVerification();
}

async function pendingVerification(): Promise<void> {
  const { pendingLeaseVerification: verification } = state;
  if (verification?.isCurrent()) await verification.promise.catch(() => {});
}
