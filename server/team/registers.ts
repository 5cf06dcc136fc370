/*
 * Keeps the registers of a store: their numbers, their names and the device that stands at each. A
 * register can be added with a device or without one; standAtRegister later gives a free one to a
 * device that serves it.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import { invalidInput } from '../requests/errors';
import type { Fields } from '../requests/input';
import { requireEnabled, type TeamManager } from './managers';
import { findPerson } from './people';
import { readName } from './person-input';

interface Register {
  id: Id;
  number: string;
  display_name: string;
  /** Null until a device stands there. */
  device_id: Id | null;
}

export const registersOf = (db: Database, resourceId: Id): Register[] =>
  db
    .prepare<[Id], Register>(
      'SELECT id, number, display_name, device_id FROM registers WHERE resource_id = ? ORDER BY number, id',
    )
    .all(resourceId);

export function addRegister(db: Database, resourceId: Id, name: string, deviceId: Id | null, now: number): void {
  // Numbers are stored as text, so they are converted before the search for the lowest free one.
  // With 01, 02 and 04 taken, the new register becomes 03.
  const taken = new Set(registersOf(db, resourceId).map(({ number }) => Number(number)));
  let number = 1;
  while (taken.has(number)) number += 1;
  db.prepare(
    'INSERT INTO registers (id, resource_id, number, display_name, device_id, created_at) VALUES (?, ?, ?, ?, ?, ?)',
  ).run(randomUUID(), resourceId, String(number).padStart(2, '0'), name, deviceId, now);
}

/** A device stands at one register. So the same device and name sent again, after a lost answer, are the same register. */
export function createRegister(db: Database, manager: TeamManager, fields: Fields, now: number): void {
  const { id: resourceId } = manager.resource;
  requireEnabled(db, manager);
  const name = readName(fields, 'display_name', '请填写收银台名称');
  const device = findPerson(db, fields.text('device_id', { message: '请选择收银设备' }));
  // An unknown id, a person instead of a till and a till of another store all get the same
  // refusal.
  if (device?.object_type !== 'cashier_device' || device.resource_id !== resourceId)
    throw invalidInput('没有找到这台收银设备，请刷新后重新选择。', 'device_id');
  const known = registersOf(db, resourceId).find(({ device_id }) => device_id === device.id);
  // The repeat has to be recognised before the refusal below, which would otherwise turn down a
  // register that was in fact created.
  if (known?.display_name === name) return;
  if (known) throw invalidInput(`这台设备已对应“${known.display_name}”，请选择其他设备。`, 'device_id');
  addRegister(db, resourceId, name, device.id, now);
}

/** The first device that serves a register stands there from then on. */
export function standAtRegister(db: Database, deviceId: Id, registerIds: readonly Id[]): void {
  // The order of the ids decides: the first one without a device is taken and any others stay
  // free. If none is free, nothing changes.
  const free = registerIds.find((id) =>
    db.prepare('SELECT 1 FROM registers WHERE id = ? AND device_id IS NULL').get(id),
  );
  if (free) db.prepare('UPDATE registers SET device_id = ? WHERE id = ?').run(deviceId, free);
}
