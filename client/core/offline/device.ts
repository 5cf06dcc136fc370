import { type CurrencyTest, holdCurrent } from '../current';
import { textsRestored } from '../kept-texts';
import { type CachedAccount, LocalDatabase } from './local-database';
import { accountFingerprint, accountMarker, readMarker } from './markers';

/** What the lease and the result cache of this page share. Whoever raises a generation makes all earlier work stale. */
export class OfflineDevice {
  readonly database = new LocalDatabase();
  accountGeneration = 0;
  leaseGeneration = 0;
  /** Set by a withdrawal: no lease counts until one is accepted again. */
  leaseLocked = false;
  fingerprint: string | null = readMarker(accountMarker);

  constructor() {
    void textsRestored().then(() => {
      if (this.accountGeneration === 0) this.fingerprint = readMarker(accountMarker);
    });
  }

  /** Current while neither the account nor the lease changes on this page, and the caller's own test holds. */
  holdLease(isCurrent: CurrencyTest = always): CurrencyTest {
    const isSame = holdCurrent(
      () => this.accountGeneration,
      () => this.leaseGeneration,
    );
    return () => isSame() && isCurrent();
  }
}

export const always: CurrencyTest = () => true;

/** Whether the data on the device belong to the account that signed in last, on any page. */
export function accountIsMarked(account: CachedAccount | undefined): boolean {
  const marker = readMarker(accountMarker);
  return marker === null || marker === accountFingerprint(account?.current_user ?? {});
}

export function staleOperation(): Error {
  return new Error('账号或离线授权已变化，请重试');
}
