import { isAndroidOfflineProductLookup } from '../host/mode';
import { services } from '../services';
import { state } from '../state';

/**
 * A page that has just opened learns one after another who uses it, which shop is his and how to reach its database.
 * Whoever needs one of them waits here for no more than that. None of these fails: what is missing then, the caller says.
 */

/** For what is kept for an account, or depends on its stores. */
export async function untilUserKnown(): Promise<void> {
  // Not longer: the start tab, which the start waits for, may need him too.
  if (!state.dashboard) await state.overviewRead;
}

/** For what belongs to the shop, but not to its database: asked for before, it is answered for none, or for another. */
export async function untilShopFound(): Promise<void> {
  // The start looks for the shop as soon as this is over.
  await state.overviewRead;
  if (!services.currentScopedIdentity().resource_id) await untilConnectionChecked();
}

/** The check that runs now has ended, if there is one. It begins none. */
export async function untilConnectionChecked(): Promise<void> {
  await services.databaseDetection.whenSettled()?.catch(() => {
    // The connection's status tells why.
  });
}

function isConnecting(): boolean {
  const isPending = state.databaseDetectionPending === true || !state.databaseConnection;
  // A connection that is only checked once more can be used, and so can the phone's copy.
  return isPending && !services.canUseSelectedDatabaseRead() && !isAndroidOfflineProductLookup();
}

/** For what needs the shop's products. Where no check runs, it begins one. */
export async function untilConnected(): Promise<void> {
  if (!isConnecting()) return;
  await untilUserKnown();
  await services.ensureInquiryDatabaseAccess().catch(() => {
    // As above.
  });
}
