/*
 * Reports to the shop at intervals that a cashier is still working here, and reports the end.
 * start puts a session into `running` with its own timer; end, a refusal or a changed identity
 * takes it out, so at most one runs. `generation` rises with each end, which lets start recognise
 * a sign-in that began before it.
 */
import {
  cashierPaths,
  type WorkSessionActivity,
  type WorkSessionEnd,
  type WorkSessionReply,
} from '../../../contract/cashier';
import type { Id } from '../../../contract/values';
import type { CheckoutApi } from '../../checkout/services';
import type { ScopedIdentity } from '../../core/identity';
import { errorStatus } from '../../core/requests/error';
import type { CashierAttendance } from '../services';

/**
 * The first report goes out one interval after the start, 45 seconds, not at once.
 */
const beatMs = 45_000;
/** Somebody else works here now, or this device may no longer tell. */
const endingRefusals = [401, 403, 409];

interface WorkSession {
  readonly api: CheckoutApi;
  readonly entryId: Id;
  readonly resourceId: Id;
  readonly timer: number;
}

let generation = 0;
let running: WorkSession | null = null;

const identityOf = ({ account_key, resource_id, device_id }: ScopedIdentity): string =>
  JSON.stringify([account_key, resource_id, device_id]);

type Target = Pick<WorkSession, 'api' | 'resourceId'>;

const post = <Reply>({ api, resourceId }: Target, action: 'activity' | 'end', body: object): Promise<Reply> =>
  api(`${cashierPaths.workSessions}${encodeURIComponent(resourceId)}/${action}`, {
    method: 'POST',
    json: body,
    preserveDatabaseSessionOnForbidden: true,
  });

/**
 * A failure is swallowed, so signing out goes on even when the shop can't be told.
 */
const tellEnd = (target: Target, entry_id: Id, reason: WorkSessionEnd['reason']): Promise<unknown> =>
  post(target, 'end', { entry_id, reason } satisfies WorkSessionEnd).catch(() => {});

/**
 * May be called with nothing running: clearing an undefined timer does nothing.
 */
function stop(): void {
  window.clearInterval(running?.timer);
  running = null;
}

export const attendance: CashierAttendance = {
  generation: () => generation,

  start({ entry_id: entryId }, { api, scope, expectedScope, generation: begun }) {
    const resourceId = expectedScope.resource_id;
    if (!entryId || !resourceId) return;
    // The user signed out while the cashier signed in.
    if (begun !== undefined && begun !== generation) {
      void tellEnd({ api, resourceId }, entryId, 'logout');
      return;
    }
    stop();
    const expected = identityOf(expectedScope);
    const session: WorkSession = { api, entryId, resourceId, timer: window.setInterval(() => void beat(), beatMs) };
    running = session;

    async function beat(): Promise<void> {
      // The scope is asked for afresh at each beat, so nothing is sent under another identity.
      if (identityOf(scope()) !== expected) return stopOwn();
      try {
        const { state } = await post<WorkSessionReply>(session, 'activity', {
          entry_id: entryId,
        } satisfies WorkSessionActivity);
        if (state !== 'active') stopOwn();
      } catch (error) {
        // Other failures, such as a 500, leave the timer running, and the next beat tries again.
        if (endingRefusals.includes(errorStatus(error))) stopOwn();
      }
    }
    /** A late answer says nothing about the cashier who came after. */
    const stopOwn = (): void => {
      if (running === session) stop();
    };
  },

  async end(reason) {
    // Raised even when nothing runs, since a sign-in may be under way.
    generation += 1;
    const ended = running;
    stop();
    if (ended) await tellEnd(ended, ended.entryId, reason);
  },
};
