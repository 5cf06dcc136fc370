import { corePaths, type User } from '../../../contract/core';
import { type Dashboard, databasePaths } from '../../../contract/database';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { isFromDeviceCopy } from '../../core/rights/capabilities';
import { services } from '../../core/services';
import { accountScope } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { sameCurrentIdentity } from '../chosen/facts';
import { untilGivenUp } from '../page-facts';

let isShownUnderThisSignIn: CurrencyTest = () => true;

/** What the page shows from now on was asked for under this sign-in. */
export function holdSignIn(isSame: CurrencyTest): void {
  isShownUnderThisSignIn = isSame;
}

/** Somebody has signed in since, in another tab: perhaps somebody else. */
export function isOtherSignIn(): boolean {
  return !isShownUnderThisSignIn();
}

/** The page shows what this device kept, or what an earlier sign-in could see. */
export function isPageOutdated(): boolean {
  return isOtherSignIn() || isFromDeviceCopy(state.dashboard?.current_user);
}

/** Reads anew what the page shows, as soon as the server answers; fails until then. */
export async function renewPage(): Promise<void> {
  const read = <Reply>(path: string): Promise<Reply> =>
    services.api(path, { cache: 'no-store', connectionDetection: true, signal: untilGivenUp() });
  const isSameSignIn = holdCurrent(accountScope);
  const user = await read<User>(corePaths.me);
  if (!sameCurrentIdentity(user, state.signedInIdentity)) {
    location.reload();
    return;
  }
  // The access session ended with the sign-in under which it was given.
  const hasLostSession = isOtherSignIn();
  const prefetchedData = await read<Dashboard>(databasePaths.dashboard);
  await services.loadDashboard({ prefetchedData, isSameSignIn });
  const isWithoutConnection = !state.databaseDetectionPending && !services.databaseConnectionReadyForReuse();
  if (hasLostSession || isWithoutConnection) {
    services.refreshDatabaseConnectionAfterNetworkChange({ type: 'pos-node-health' });
  }
}
