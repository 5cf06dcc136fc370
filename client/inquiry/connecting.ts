import { isAndroidOfflineProductLookup } from '../core/host/mode';
import { services } from '../core/services';
import { state } from '../core/state';

function isConnecting(): boolean {
  const isPending = state.databaseDetectionPending === true || !state.databaseConnection;
  // A connection that is only checked once more can be used, and so can the phone's copy.
  return isPending && !services.canUseSelectedDatabaseRead() && !isAndroidOfflineProductLookup();
}

/**
 * Who presses a key while the page still looks for the way to the products waits for it, and isn't told that there is
 * none. Whatever came of it, the key says itself what it lacks.
 */
export async function untilConnected(): Promise<void> {
  if (!isConnecting()) return;
  if (!state.dashboard) await state.overviewRead;
  await services.ensureInquiryDatabaseAccess().catch(() => {});
}
