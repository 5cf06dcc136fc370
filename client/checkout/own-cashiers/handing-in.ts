/*
 * Sends the openings kept on this device to the server one at a time and notes which of them it
 * has taken. A round first puts back openings that were given up but whose shift has receipts
 * after all, then sends the unsent ones in their kept order. A reply has to be complete and of
 * this till before it is compared with the proof, and only then is the opening marked. The steps
 * share the kept state of the scope and change it through updateState alone, so another window may
 * write between them.
 */
import { checkoutPaths, entryRefusals } from '../../../contract/checkout';
import type { OfflineEntrySync } from '../../../contract/offline-cashiers';
import type { ScopedIdentity } from '../../core/identity';
import { isRecord } from '../../core/json-record';
import { errorStatus, isRefusedAs } from '../../core/requests/error';
import type { CashierEntry, CheckoutApi } from '../services';
import { isOfScope, readGrant } from './grant-rules';
import { type OfflineCashierState, type OfflineShiftOpening, readState, updateState } from './kept-state';
import { offlineScopeKey } from './scope';
import { shiftHasReceipts } from './shift-receipts';

/** Tells the server who opened the till while it couldn't be asked, in the order in which it happened. */

interface HandedIn {
  synced: number;
  /** Still to be sent. */
  pending: number;
}

/**
 * Acknowledging only sets a mark and leaves the opening in the list, so the length of `pending`
 * isn't what is still to be sent.
 */
const unsent = ({ pending }: OfflineCashierState): OfflineShiftOpening[] => pending.filter(({ acked }) => !acked);

/** Fails with the first opening that isn't taken; later ones wait. `setAside` gives up one that never sold anything. */
export async function syncPending(scope: ScopedIdentity, send: CheckoutApi, setAside = false): Promise<HandedIn> {
  const scopeKey = offlineScopeKey(scope);
  if (typeof send !== 'function') throw new Error('收银同步连接不可用');
  await restoreAttemptWithReceipts(scopeKey);
  let synced = 0;
  // The list is taken once, after the restoring. An opening added during the round isn't sent in
  // it, but the fresh read at the end counts it.
  for (const opening of unsent(await readState(scopeKey))) {
    // An opening outlives its grant, so one that has ended still passes here. A grant refused for
    // another reason stops the round, with or without `setAside`, since this stands outside the
    // try.
    readGrant(opening.grant, scope, { now: Date.now(), mayHaveEnded: true });
    try {
      const reply = checkedEntry(await sendOpening(scope, opening, send), scope);
      await acknowledge(scopeKey, opening, reply);
      synced += 1;
    } catch (error) {
      // An opening that was set aside counts neither as synced nor as pending: a round with one
      // such opening answers 0 and 0.
      if (!setAside || !(await setAsideEmptyAttempt(scopeKey, opening, error))) throw error;
    }
  }
  return { synced, pending: unsent(await readState(scopeKey)).length };
}

const sendOpening = (
  { resource_id }: ScopedIdentity,
  { grant, proof }: OfflineShiftOpening,
  send: CheckoutApi,
): Promise<unknown> =>
  send(checkoutPaths.offlineEntry, {
    method: 'POST',
    json: { resource_id, grant, proof } satisfies OfflineEntrySync,
    preserveDatabaseSessionOnForbidden: true,
  });

/** A sign-in as the server answers it, for this very till. */
export function checkedEntry(value: unknown, scope: ScopedIdentity): CashierEntry {
  // Anything but a record becomes an empty entry, so it fails with the message below and not with
  // a TypeError.
  const entry = isRecord(value) ? (value as Partial<CashierEntry>) : {};
  const { entry_id, shift, cashier, opening_cash_cents: cash } = entry;
  // The opening cash may be 0 but not a fraction, and it has to stand twice with the same amount:
  // 100000 in the entry needs 100000 in its shift.
  const isWhole =
    typeof entry_id === 'string' &&
    entry_id !== '' &&
    typeof shift?.id === 'string' &&
    shift.id !== '' &&
    isOfScope(shift, scope) &&
    Number.isSafeInteger(cashier?.id) &&
    Number(cashier?.id) > 0 &&
    Number.isSafeInteger(cash) &&
    Number(cash) >= 0 &&
    cash === shift.opening_cash_cents;
  if (!isWhole) throw new Error('门店的开班回执不完整，原记录已保留');
  return entry as CashierEntry;
}

async function acknowledge(scopeKey: string, { proof }: OfflineShiftOpening, reply: CashierEntry): Promise<void> {
  // A complete reply can still be about another opening. This is compared before anything is
  // written, so on a mismatch the opening stays unsent.
  const isSame =
    reply.entry_id === proof.entry_id &&
    reply.shift.id === proof.shift_id &&
    reply.cashier.id === proof.cashier_id &&
    reply.opening_cash_cents === proof.opening_cash_cents;
  if (!isSame) throw new Error('收银同步回执与本地记录不一致，原记录已保留');
  await updateState(scopeKey, (state) => {
    for (const opening of state.pending) if (opening.proof.entry_id === proof.entry_id) opening.acked = true;
    // Its drawer has been counted meanwhile: whoever comes next needs to know what the shop knows.
    if (reply.shift.status !== 'open') Object.assign(state, { current: null, grant: null, revoked: true });
    else if (state.current?.entry_id === proof.entry_id) state.current = reply;
  });
}

/** Somebody signed in here, sold nothing and went to another till: that mustn't keep this one shut. */
async function setAsideEmptyAttempt(
  scopeKey: string,
  { proof, result }: OfflineShiftOpening,
  error: unknown,
): Promise<boolean> {
  const isElsewhere = errorStatus(error) === 409 && isRefusedAs(error, entryRefusals.cashierAtWork);
  const isOwn = proof.entry_id && proof.shift_id && result.shift.id === proof.shift_id && result.local_offline;
  // A sale made after this look isn't lost: the next round finds its receipt and puts the opening
  // back.
  if (!isElsewhere || !isOwn || (await shiftHasReceipts(proof.shift_id))) return false;
  return updateState(scopeKey, (state) => {
    const { current, grant } = state;
    const ofShift = state.pending.filter((opening) => opening.proof.shift_id === proof.shift_id);
    const refused = ofShift.find((opening) => opening.proof.entry_id === proof.entry_id);
    // One of these is enough to keep the opening: another of the shift was acked or belongs to
    // another cashier, somebody else or another shift is current, or the grant names the shift.
    // Without a current entry the second line is true as well.
    const isKnownToShop =
      ofShift.some((opening) => opening.acked || opening.proof.cashier_id !== proof.cashier_id) ||
      current?.shift.id !== proof.shift_id ||
      current.cashier.id !== proof.cashier_id ||
      grant?.current_shift?.id === proof.shift_id;
    if (!refused || isKnownToShop) return false;
    state.pending = state.pending.filter((opening) => opening !== refused);
    state.rejectedOpenings = [...(state.rejectedOpenings ?? []), refused];
    // `ofShift` was counted with the refused one. Of two openings by the same cashier, the first
    // refusal leaves the shift current, and the second finds a length of 1 and ends it.
    if (ofShift.length === 1) Object.assign(state, { current: null, grant: null, revoked: true });
    return true;
  });
}

/** Another window has sold something in that shift after all. */
async function restoreAttemptWithReceipts(scopeKey: string): Promise<void> {
  const { rejectedOpenings = [] } = await readState(scopeKey);
  for (const { proof } of rejectedOpenings) {
    if (!(await shiftHasReceipts(proof.shift_id))) continue;
    await updateState(scopeKey, (state) => {
      const isIt = (opening: OfflineShiftOpening): boolean => opening.proof.entry_id === proof.entry_id;
      const restored = state.rejectedOpenings?.find(isIt);
      // Another window may have put it back since the read above; without this check it would be
      // pending twice.
      if (!restored) return;
      state.rejectedOpenings = state.rejectedOpenings?.filter((opening) => !isIt(opening)) ?? [];
      state.pending.push(restored);
    });
  }
}
