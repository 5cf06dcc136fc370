/*
 * Gives tests a paired device by way of the same routes that the program uses: the owner makes a
 * code, the guest claims it, and the owner's access list yields the grant.
 */
import {
  type DatabaseAccessData,
  type DeviceGrantPermissions,
  type DeviceGrantRecord,
  databasePaths,
  type ShopRole,
} from '../../contract/database';
import { demoResource } from '../demo';
import type { Visitor } from '../shop-under-test';

/**
 * With two rights set, a claim becomes active at once, without the owner's approval.
 */
export const readOnly: DeviceGrantPermissions = {
  permission_policy: 'product_reports_v1',
  lan_read: true,
  lan_write: false,
  lan_reports: false,
  remote_read: true,
  remote_write: false,
  remote_reports: false,
};

/** For tests: the owner lets the guest use his database at the device where she is signed in. */
export async function pair(
  owner: Visitor,
  guest: Visitor,
  name: string,
  choice: DeviceGrantPermissions & { staff_role?: ShopRole } = readOnly,
): Promise<DeviceGrantRecord> {
  // The choice is spread last, so a test can add a staff role to the rights.
  const request = { expected_user_number: name, expires_minutes: 10, ...choice };
  const { body: code } = await owner.post(`${databasePaths.pairingCodes}?resource_id=${demoResource}`, request);
  const claimed = await guest.post(databasePaths.claimPairingCode, { pairing_code: code.pairing_code });
  if (claimed.status !== 200) throw new Error(`${name} could not be let in.`);
  const { body } = await owner.get<DatabaseAccessData>(databasePaths.access);
  // A guest may hold several grants; the last one listed is taken.
  const grant = body.grants.filter((entry) => entry.username === name).at(-1);
  if (!grant) throw new Error('The paired device has no grant.');
  return grant;
}
