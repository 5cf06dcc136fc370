import { services } from '../../core/services';
import { state } from '../../core/state';
import { whileQueueWaits } from './queue-limit';
import { hasAuthorizedDatabaseScope } from './scope';

/**
 * Nobody should have to close the till and connect the shop anew because its authorization was lost, has run out or came
 * while the clock was wrong: the next payment asks for another, which also tells what time it is.
 */
export async function regainAuthorization(): Promise<void> {
  if (hasAuthorizedDatabaseScope() || !navigator.onLine) return;
  await whileQueueWaits(async () => {
    await services.mobilePostingAuthorization(true);
    await state.pendingLeaseVerification?.promise;
  }).catch(() => {
    // whoever needs the authorization finds none and says why
  });
}
