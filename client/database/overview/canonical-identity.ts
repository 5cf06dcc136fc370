import { corePaths, type User } from '../../../contract/core';
import { services } from '../../core/services';
import { forgetIdentity } from '../../core/sessions/lease-bookkeeping';
import { state } from '../../core/state';
import { sameCurrentIdentity } from '../chosen/facts';

/**
 * The dashboard and the account must belong to the person who signed in. Another tab may have signed in as somebody
 * else: then nothing of theirs is shown here, and the page is left.
 */
export async function assertCanonicalIdentity(user: User): Promise<void> {
  state.signedInIdentity ??= await services.api<User>(corePaths.me);
  if (sameCurrentIdentity(state.signedInIdentity, user)) return;
  services.databaseBackupChoice()?.handleHealthy();
  services.clearChosenDatabaseBackupData();
  state.dashboard = null;
  state.account = null;
  forgetIdentity();
  const limit = AbortSignal.timeout(5000);
  await services.api(corePaths.logout, { method: 'POST', connectionDetection: true, signal: limit }).catch(() => {
    // The page is left whatever the server says, or doesn't say.
  });
  services.openSignInPage();
  throw new Error('登录账号已变化，请重新登录。');
}
