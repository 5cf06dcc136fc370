import type { DeviceGrantRecord } from '../../../contract/database';

/** The word under which a device's access is shown: an override of the server goes before its plain status. */
export function databaseGrantDisplayStatus({
  display_status,
  status,
}: Partial<Pick<DeviceGrantRecord, 'display_status' | 'status'>>): string {
  return display_status || status || 'pending';
}

/** In use, or switched off for a while: only such a grant can be changed. */
export function isLiveGrant(grant: Partial<DeviceGrantRecord>): boolean {
  return ['active', 'suspended'].includes(databaseGrantDisplayStatus(grant));
}
