import { corePaths, type LeaseSigningKey, type OfflineAuthorizationLease } from '../../../contract/core';
import { type CurrencyTest, holdCurrent } from '../current';
import type { AcceptedLease, LeaseOptions, Services } from '../services';
import { outOfTimeTexts, whyOutOfTime } from '../sessions/lease-bookkeeping';
import { LeaseRefusal } from '../sessions/lease-refusal';
import { state } from '../state';
import { accountIsMarked, always, type OfflineDevice, staleOperation } from './device';
import { verifyOfflineLeaseSignature } from './lease-signature';
import { leaseTimeIsValid, raisedFloor } from './lease-time';
import { keepRecord, readRecord, removeRecord } from './local-database';
import {
  accountMarker,
  invalidatedLease,
  leaseMarker,
  namesLease,
  readMarker,
  tryWriteMarker,
  writeMarker,
} from './markers';

/** Verifies, keeps and withdraws the signed permission to work with one store database without a network. */
export class OfflineLeases {
  readonly #device: OfflineDevice;
  /** How many this page was given: of several that are verified at once the newest counts. */
  #given = 0;

  constructor(device: OfflineDevice) {
    this.#device = device;
  }

  /**
   * The last lease counts until the new one has been verified, and goes on counting when the line drops meanwhile. Only
   * one that is no good takes it along.
   */
  async remember(
    lease: OfflineAuthorizationLease,
    key: LeaseSigningKey | null | undefined,
    options: LeaseOptions = {},
  ): Promise<AcceptedLease> {
    const { isCurrent: callerIsCurrent = always, publish = true } = options;
    const device = this.#device;
    if (!isComplete(lease)) throw new LeaseRefusal('离线授权内容不完整或已过期');
    if (!callerIsCurrent()) throw staleOperation();
    this.#given += 1;
    const isNewest = holdCurrent(() => this.#given);
    const isWithdrawn = watchWithdrawal();
    const isWanted = device.holdLease(() => isNewest() && callerIsCurrent() && !isWithdrawn());
    try {
      await this.#verify(lease, key);
    } catch (error) {
      if (error instanceof LeaseRefusal && isWanted()) this.#dropLast(lease, publish);
      throw error;
    }
    if (!isWanted()) throw staleOperation();

    device.leaseGeneration += 1;
    const isCurrent = device.holdLease(callerIsCurrent);
    device.database.abortOutdated();
    const trustedFloorMs = await this.#keep(lease, () => isCurrent() && !isWithdrawn()).catch((error: unknown) => {
      // A device without room keeps none, and its page goes on selling all the same.
      if (error instanceof DOMException && error.name === 'QuotaExceededError') return Date.parse(lease.issued_at);
      throw isCurrent() ? error : staleOperation();
    });
    if (!isCurrent()) throw staleOperation();
    device.leaseLocked = false;
    if (publish) {
      window.lumatraOfflineTrustedTimeFloorMs = trustedFloorMs;
      window.lumatraOfflineAuthorizationLease = lease;
    }
    return { lease, trustedFloorMs, isCurrent };
  }

  async current(userId?: string): Promise<OfflineAuthorizationLease | null> {
    try {
      return await this.#current(String(userId ?? ''));
    } catch {
      // a lease that can't be read grants nothing
      return null;
    }
  }

  invalidate(options: LeaseOptions & { reconcileStatus?: string } = {}): {
    isCurrent: CurrencyTest;
    done: Promise<void>;
  } {
    const { isCurrent: callerIsCurrent = always, publish = true, reconcileStatus } = options;
    const device = this.#device;
    if (!callerIsCurrent()) throw staleOperation();
    device.leaseGeneration += 1;
    const isCurrent = device.holdLease(callerIsCurrent);
    device.leaseLocked = true;
    if (publish) window.lumatraOfflineAuthorizationLease = null;
    tryWriteMarker(leaseMarker, `${invalidatedLease}${device.accountGeneration}:${device.leaseGeneration}`);
    const isNewest = holdMarker(isCurrent);
    device.database.abortOutdated();

    const done = device.database.write(['meta'], isNewest, async (transaction) => {
      removeRecord(transaction, 'offline_authorization_lease');
      if (!reconcileStatus) return;
      const outcome = { status: reconcileStatus, checked_at: new Date().toISOString() };
      keepRecord(transaction, 'offline_authorization_reconcile', outcome);
    });
    // The lease counts for nothing already, so callers needn't wait for its removal.
    done.catch(() => undefined);
    return { isCurrent, done };
  }

  lock(status = 'reauthorization_required'): Promise<void> {
    return this.invalidate({ reconcileStatus: status }).done;
  }

  /** The caller makes sure that the page works online. */
  async reconcile(api: Services['api']): Promise<{ status: string } | null> {
    const areSameGenerations = this.#device.holdLease();
    const areSameMarkers = holdCurrent(
      () => readMarker(accountMarker),
      () => readMarker(leaseMarker),
    );
    const isCurrent = (): boolean => areSameGenerations() && areSameMarkers();
    const lease = await this.current();
    if (!lease || !isCurrent()) return null;
    const reply = await api<{ status: string } | null>(corePaths.reconcileLease, {
      method: 'POST',
      json: { lease },
      changesNothing: true,
    });
    // The page that a network puts in between says nothing about the lease.
    if (!isCurrent() || typeof reply?.status !== 'string') return null;
    if (reply.status !== 'active') await this.lock(reply.status);
    return reply;
  }

  /** Answers the time that the clock must not go behind from now on. */
  async #keep(lease: OfflineAuthorizationLease, isCurrent: CurrencyTest): Promise<number> {
    const before = readMarker(leaseMarker) ?? '';
    try {
      return await this.#device.database.write(['meta'], isCurrent, async (transaction) => {
        const trusted_floor_ms = await floorUnder(transaction, lease);
        keepRecord(transaction, 'offline_authorization_lease', lease);
        keepRecord(transaction, 'offline_authorization_public_key', {
          signing_key_id: lease.signing_key_id,
          public_key: lease.public_key,
          enrolled_at: new Date().toISOString(),
        });
        keepRecord(transaction, 'offline_authorization_clock', { trusted_floor_ms });
        // Pages that write at the same time take turns: the marker names the lease that the last of them has kept.
        if (isCurrent()) writeMarker(leaseMarker, lease.lease_id);
        return trusted_floor_ms;
      });
    } catch (error) {
      if (readMarker(leaseMarker) === lease.lease_id) tryWriteMarker(leaseMarker, before);
      throw error;
    }
  }

  /** Whoever sends a lease that is no good may have sent the last one, too. */
  #dropLast(refused: OfflineAuthorizationLease, publish: boolean): void {
    this.#device.leaseGeneration += 1;
    tryWriteMarker(leaseMarker, refused.lease_id);
    if (publish) window.lumatraOfflineAuthorizationLease = null;
  }

  async #verify(lease: OfflineAuthorizationLease, key: LeaseSigningKey | null | undefined): Promise<void> {
    if (key?.signature_algorithm !== 'Ed25519' || !isSameKey(key, lease)) {
      throw new LeaseRefusal('离线授权的签名密钥不一致，请重新连接');
    }
    const pinned = await this.#device.database.read('offline_authorization_public_key');
    // A device keeps the first signing key that it accepted, until somebody gives his password anew.
    if (pinned && !isSameKey(pinned, key)) throw new LeaseRefusal('离线授权的签名密钥已更换，请退出登录后重新登录');
    if (!(await verifyOfflineLeaseSignature(lease, key.public_key))) throw new LeaseRefusal('离线授权签名无效');
    const kept = await this.#device.database.read('offline_authorization_lease');
    const floor = provenFloor(lease, kept) ?? (await this.#readFloor());
    if (!leaseTimeIsValid(lease, Date.now(), floor)) {
      throw new Error('离线授权已过期，或本机时间不正确，请校准时间后重新连接');
    }
  }

  async #current(userId: string): Promise<OfflineAuthorizationLease | null> {
    const device = this.#device;
    if (device.leaseLocked) return null;
    const isCurrent = device.holdLease();
    const lease = await device.database.read('offline_authorization_lease');
    if (!lease || !(await this.#isMarked(lease))) return null;
    if (userId && String(lease.user_id) !== userId) return null;
    const floor = await this.#readFloor();
    if (!leaseTimeIsValid(lease, Date.now(), floor)) {
      state.offlineLeaseError = outOfTimeTexts[whyOutOfTime(lease, floor)];
      return null;
    }
    const pinned = await device.database.read('offline_authorization_public_key');
    if (!pinned || pinned.signing_key_id !== lease.signing_key_id) return null;
    if (!(await verifyOfflineLeaseSignature(lease, pinned.public_key))) return null;

    const raised = await device.database.write(['meta'], isCurrent, (transaction) => raiseFloor(transaction, lease));
    // Another page may have signed out or withdrawn the lease meanwhile.
    if (!(await this.#isMarked(lease)) || device.leaseLocked || !isCurrent()) return null;
    window.lumatraOfflineTrustedTimeFloorMs = raised;
    return lease;
  }

  /** Whether both markers still speak for this lease and for the account it was given to. */
  async #isMarked(lease: OfflineAuthorizationLease): Promise<boolean> {
    const account = await this.#device.database.read('offline_auth');
    const marker = readMarker(leaseMarker);
    const user = account?.current_user;
    return (
      (!marker || marker === lease.lease_id) &&
      accountIsMarked(account) &&
      (!user || String(user.id) === String(lease.user_id))
    );
  }

  async #readFloor(): Promise<number> {
    return (await this.#device.database.read('offline_authorization_clock'))?.trusted_floor_ms ?? 0;
  }
}

/** Pages work side by side: the one that wrote the lease marker last decides what the device keeps. */
function holdMarker(isCurrent: CurrencyTest): CurrencyTest {
  const isSame = holdCurrent(() => readMarker(leaseMarker));
  return () => isCurrent() && isSame();
}

/** True once any page has signed out or given up the lease; that another page keeps a newer one is no withdrawal. */
function watchWithdrawal(): CurrencyTest {
  const isSameMarker = holdCurrent(() => readMarker(leaseMarker));
  const isSameAccount = holdCurrent(() => readMarker(accountMarker));
  return () => !isSameAccount() || !(isSameMarker() || namesLease(readMarker(leaseMarker)));
}

function isComplete(lease: Partial<OfflineAuthorizationLease> | null | undefined): boolean {
  const { lease_id, user_id, resource_id, device_id, permission_version, signature } = lease ?? {};
  return [lease_id, user_id, resource_id, device_id, permission_version, signature].every(Boolean);
}

type NamedKey = Pick<LeaseSigningKey, 'signing_key_id' | 'public_key'>;

function isSameKey(one: NamedKey, other: NamedKey): boolean {
  return one.signing_key_id === other.signing_key_id && one.public_key === other.public_key;
}

/**
 * What the server has just given in answer to this page proves the time, also to a device whose clock was fast for a
 * while. The lease that it keeps already proves nothing.
 */
function provenFloor(lease: OfflineAuthorizationLease, kept: OfflineAuthorizationLease | undefined): number | null {
  return kept?.lease_id === lease.lease_id ? null : Date.parse(lease.issued_at);
}

async function floorUnder(transaction: IDBTransaction, lease: OfflineAuthorizationLease): Promise<number> {
  const kept = await readRecord(transaction, 'offline_authorization_lease');
  const clock = await readRecord(transaction, 'offline_authorization_clock');
  return provenFloor(lease, kept) ?? raisedFloor(clock?.trusted_floor_ms ?? 0, lease, Date.now());
}

/** Reads and writes in one transaction, so that pages working side by side never move the floor back. */
async function raiseFloor(transaction: IDBTransaction, lease: OfflineAuthorizationLease): Promise<number> {
  const clock = await readRecord(transaction, 'offline_authorization_clock');
  const floor = raisedFloor(clock?.trusted_floor_ms ?? 0, lease, Date.now());
  keepRecord(transaction, 'offline_authorization_clock', { trusted_floor_ms: floor });
  return floor;
}
