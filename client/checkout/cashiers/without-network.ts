import type { CashierIdentity } from '../../../contract/checkout';
import { isRecord } from '../../core/json-record';
import type { CheckoutApi } from '../services';
import { waitingShiftText } from './entry-rules';
import { keptRoster } from './kept-roster';
import type { EntryContext, SignIn } from './sign-in';

/** What this device itself knows of its cashiers. In the phone app and the desktop shell that is nothing. */

/** A router whose line is dead still counts as a network for the browser; the page has noticed. */
export const isWithoutNetwork = (): boolean => !navigator.onLine || window.LumatraOffline?.isOffline === true;

/** The phone app and the desktop shell send such shifts by themselves. */
const ownShifts = () => (window.NativeIdentity ? undefined : window.VarnoCashierOffline);

export async function ownContext({ expected }: SignIn): Promise<EntryContext | null> {
  const context = await window.VarnoCashierOffline?.context(expected).catch(() => null);
  return isRecord(context) ? context : null;
}

export const isOwnContextOf = (context: EntryContext | null, { expected }: SignIn): context is EntryContext =>
  context?.offline_local === true &&
  context.resource_id === expected.resource_id &&
  context.actor_id === expected.account_key &&
  context.device_id === expected.device_id;

/** Cashiers whose password this device can't check yet. */
export function unknownHere({ expected, context }: SignIn): CashierIdentity[] {
  if (!context?.offline_local) return [];
  const known = new Set(context.items?.map(({ id }) => id));
  return keptRoster(expected).filter(({ id }) => !known.has(id));
}

export function waitingForNetworkText(cashiers: readonly CashierIdentity[]): string {
  const names = cashiers.slice(0, 3).map(({ name }) => name);
  const who = names.join('、') + (cashiers.length > names.length ? `等${cashiers.length}人` : '');
  return who && `${who}：等网络恢复后先登录一次，以后断网也能登录。`;
}

/** Seals what the server lets this device know. */
export async function deviceKey({ expected }: SignIn): Promise<string> {
  const prepared = await window.VarnoCashierOffline?.prepareRequest(expected).catch(() => undefined);
  return prepared?.offline_key ?? '';
}

/** Hands in the shifts that were opened here; one that the shop can't take keeps the till shut. */
export async function handInOwnShifts(signIn: SignIn, signal: AbortSignal): Promise<void> {
  const shifts = ownShifts();
  if (!shifts) return;
  let sent: unknown;
  const send: CheckoutApi = (path, options) => {
    sent = cashierOf(options?.json);
    return signIn.api(path, { ...options, signal });
  };
  try {
    await shifts.syncPending(signIn.expected, send, true);
    signIn.waitingShift = '';
  } catch (error) {
    const cashier = signIn.roster.find(({ id }) => id === sent);
    const waiting = waitingShiftText(error, cashier);
    if (!waiting) throw error;
    signIn.waitingShift = waiting;
  }
}

const cashierOf = (sent: unknown): unknown =>
  isRecord(sent) && isRecord(sent.proof) ? sent.proof.cashier_id : undefined;

export const handInBeforeEntry = ({ expected, api }: SignIn): Promise<unknown> | undefined =>
  ownShifts()?.syncPending(expected, api);
