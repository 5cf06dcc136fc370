import { services } from '../../core/services';
import { state } from '../../core/state';
import { whileQueueWaits } from './queue-limit';
import { hasAuthorizedDatabaseScope, isClockBehind } from './scope';

/**
 * An authorization that can't be verified, such as one that came while the clock was wrong, takes the last one with it.
 * Nobody should have to close the till and connect the shop anew because of that: the next payment asks for another.
 */
export async function regainAuthorization(): Promise<void> {
  if (hasAuthorizedDatabaseScope() || isClockBehind() || !navigator.onLine) return;
  await whileQueueWaits(async () => {
    await services.mobilePostingAuthorization(true);
    await state.pendingLeaseVerification?.promise;
  }).catch(() => {
    // whoever needs the authorization finds none and says why
  });
}
