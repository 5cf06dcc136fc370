import type { OfflineAuthorizationLease } from '../../../contract/core';

const clockAllowance = 5 * 60_000;

/**
 * Whether a lease holds at this moment. The floor is the latest moment that the device is known to have seen: a clock
 * set back behind it makes no expired lease good again. 0 is no floor.
 */
export function leaseTimeIsValid(
  lease: Partial<OfflineAuthorizationLease> | null | undefined,
  now: number = Date.now(),
  floor: number = Number(window.lumatraOfflineTrustedTimeFloorMs) || 0,
): boolean {
  const issued = Date.parse(String(lease?.issued_at));
  const expires = Date.parse(String(lease?.expires_at));
  if (![now, issued, expires].every(Number.isFinite)) return false;
  return issued <= now + clockAllowance && expires > now && (!floor || now + clockAllowance >= floor);
}

export function raisedFloor(floor: number, lease: OfflineAuthorizationLease, now: number): number {
  return Math.max(floor, now, Date.parse(lease.issued_at) || 0);
}
