/*
 * Signs a cashier in from the grant kept on this device. It checks grant and request, counts an
 * attempt, checks the password and then records the opening in the kept state. The password is
 * checked between two separate state updates, so the second one confirms that the grant is still
 * the same. A request repeated under its operation_id gets its first result again; a new one goes
 * on with the current shift or starts another.
 */
import { type CashierShift, mostCash } from '../../../contract/checkout';
import {
  type OfflineCashierCredential,
  type OfflineCashierGrant,
  offlineVerifier,
} from '../../../contract/offline-cashiers';
import { randomHex } from '../../core/bytes';
import type { ScopedIdentity } from '../../core/identity';
import { quantity } from '../../ui/numbers/amounts';
import { isSameNumber } from '../cashier-number';
import type { CashierEntry, OfflineEntryRequest } from '../services';
import { isOfScope, readGrant, requireSignature } from './grant-rules';
import {
  currentCashierId,
  currentShift,
  grantInForce,
  type OfflineCashierState,
  type OfflineShiftOpening,
  readState,
  updateState,
} from './kept-state';
import { checkPassword, type KnownPassword, proofOf } from './password';
import { offlineScopeKey } from './scope';

/**
 * Five attempts within 60,000 ms are let through; a sixth is refused until the oldest of them is a
 * minute old.
 */
const mostAttempts = 5;
const attemptMs = 60_000;

/** Opens the till, or goes on at it, with a password that this device checks by itself. */
export async function enterOffline(
  scope: ScopedIdentity,
  request: OfflineEntryRequest,
  password: string,
): Promise<CashierEntry> {
  const scopeKey = offlineScopeKey(scope);
  // Throws unless the grant fits this scope right now. It is called again for each state that is
  // read, as the grant may have ended or been replaced in between.
  const presentGrant = (state: OfflineCashierState): OfflineCashierGrant =>
    readGrant(grantInForce(state), scope, { now: Date.now() });
  const grant = presentGrant(await readState(scopeKey));
  await requireSignature(grant, scope);
  refuseOddRequest(request, scope);

  // An update of its own, apart from the opening, so that a password error thrown further down
  // doesn't undo the count. The id it answers lets a successful sign-in strike out exactly this
  // attempt.
  const attempt = await updateState(scopeKey, (state) => {
    presentGrant(state);
    return countAttempt(state);
  });
  const cashier = findCashier(grant, request);
  // An unknown cashier and a password of the wrong form get the same answer, which doesn't say
  // which of the two was wrong. Either has already cost an attempt.
  if (!cashier || !offlineVerifier.password.test(password)) throw new Error('收银员或密码不正确，请检查后重试');
  const known = await checkPassword(password, cashier);
  if (!known) throw new Error('密码不正确，请重新输入。');

  return updateState(scopeKey, async (state) => {
    // The password was checked against a cashier of the earlier grant. Under another signature
    // that cashier may have a new password or be gone, so the check has to be made again.
    if (presentGrant(state).signature !== grant.signature) throw new Error('收银员资料刚刚更新过，请再输入一次密码。');
    const entering: Entering = { scope, request, grant, cashier };
    let opening = repeatedOpening(state, entering);
    // A repeated opening already stands in pending; adding it again would record one sign-in
    // twice.
    if (!opening) {
      opening = await newOpening(state, entering, known);
      state.pending.push(opening);
      state.current = opening.result;
    }
    state.attempts = state.attempts.filter(({ id }) => id !== attempt);
    // A copy, because opening.result is the same object as the one in the kept state: changes by
    // the caller mustn't reach it.
    return structuredClone(opening.result);
  });
}

function refuseOddRequest(request: OfflineEntryRequest, { resource_id }: ScopedIdentity): void {
  const { operation_id, opening_cash_cents: cash, cashier_id, cashier_number } = request;
  // The cash is a whole number of cents from 0 to mostCash. Exactly one of cashier_id and
  // cashier_number must be given: both or neither is refused.
  const isWhole =
    (request.resource_id === undefined || request.resource_id === resource_id) &&
    /^[\w-]{8,128}$/.test(operation_id) &&
    Number.isSafeInteger(cash) &&
    cash >= 0 &&
    cash <= mostCash &&
    (cashier_id === undefined) !== (cashier_number === undefined);
  if (!isWhole) throw new Error('收银登录内容无效');
}

/** Counted before the password is tried: whoever closes the page in between has used it up. */
function countAttempt(state: OfflineCashierState): string {
  const now = Date.now();
  // The distance counts in both directions. If the clock is set back ten minutes, earlier attempts
  // lie in the future; without Math.abs they would go on counting until the clock had caught up.
  state.attempts = state.attempts.filter(({ at }) => Math.abs(now - at) < attemptMs);
  if (state.attempts.length >= mostAttempts) throw new Error('密码输错次数过多，请一分钟后再试。');
  const id = `attempt-${randomHex()}`;
  state.attempts.push({ id, at: now });
  return id;
}

function findCashier(
  { cashiers }: OfflineCashierGrant,
  { cashier_id, cashier_number = '' }: OfflineEntryRequest,
): OfflineCashierCredential | undefined {
  // An id decides alone. A missing number has become '' and fails the pattern, so nobody is found.
  if (cashier_id !== undefined) return cashiers.find(({ id }) => id === cashier_id);
  if (!/^\d{1,16}$/.test(cashier_number)) return undefined;
  return cashiers.find(({ number }) => isSameNumber(number, cashier_number));
}

interface Entering {
  scope: ScopedIdentity;
  request: OfflineEntryRequest;
  grant: OfflineCashierGrant;
  cashier: OfflineCashierCredential;
}

/** The same sign-in once more, whose answer didn't arrive. */
function repeatedOpening({ pending }: OfflineCashierState, { request, cashier }: Entering): OfflineShiftOpening | null {
  // The operation_id names one sign-in, so cashier and cash must be the same as the first time. If
  // 100,000 cents were registered and 90,000 come now, it throws and names the first sum, 1000
  // pesos with two decimals.
  const first = pending.find(({ proof }) => proof.operation_id === request.operation_id);
  if (!first) return null;
  const { cashier: known, opening_cash_cents: cash } = first.result;
  if (known.id !== cashier.id) {
    const who = `${known.number} · ${known.name}`;
    throw new Error(`这次开班已经登记给 ${who}。请选择这位收银员，输入对应的密码。要换人，请先交班。`);
  }
  if (cash !== request.opening_cash_cents) {
    const pesos = quantity(cash / 100, { atLeast: 2, atMost: 2 });
    throw new Error(`这次开班时登记的底金是 ${pesos} 比索。请填回这个金额，再输入密码。`);
  }
  return first;
}

async function newOpening(
  state: OfflineCashierState,
  entering: Entering,
  known: KnownPassword,
): Promise<OfflineShiftOpening> {
  const { request, grant } = entering;
  const { id, number, name } = entering.cashier;
  const { opening_cash_cents, operation_id } = request;
  const created_at = new Date().toISOString();
  // Null means that there is no current shift, and only then is one started; a shift that doesn't
  // fit throws instead. The entry_id is new in both cases, so one shift can have several entries.
  const shift = continuedShift(state, entering) ?? newShift(entering, created_at);
  const entry_id = `entry-${randomHex()}`;
  const said = { entry_id, shift_id: shift.id, cashier_id: id, opening_cash_cents, operation_id, created_at };
  return {
    grant,
    proof: await proofOf(said, known, grant.signature),
    result: { entry_id, shift, cashier: { id, number, name }, opening_cash_cents, local_offline: true },
    acked: false,
  };
}

/** A drawer that hasn't been counted belongs to whoever works at it. */
function continuedShift(state: OfflineCashierState, { scope, request, cashier }: Entering): CashierShift | null {
  const shift = currentShift(state);
  if (!shift) return null;
  if (shift.status !== 'open') throw new Error('本班正在交班，请等交班完成后再登录。');
  // Scope, opening cash and cashier must all agree, or the open shift would pass to somebody else
  // or change its starting sum.
  const isSame =
    isOfScope(shift, scope) &&
    shift.opening_cash_cents === request.opening_cash_cents &&
    currentCashierId(state) === cashier.id;
  if (!isSame) throw new Error('原班次尚未交班，请使用原收银员及原底金继续');
  return shift;
}

/**
 * Takes its resource, user and device from the scope fields that isOfScope compares, so
 * continuedShift recognises the shift at the next sign-in.
 */
const newShift = ({ scope, request, grant }: Entering, opened_at: string): CashierShift => ({
  id: `shift-${randomHex()}`,
  resource_id: scope.resource_id,
  user_id: scope.account_key,
  device_id: scope.device_id,
  store_id: grant.store_id,
  register_code: grant.register_code,
  opening_cash_cents: request.opening_cash_cents,
  status: 'open',
  opened_at,
});
