/*
 * Finds the device and the card reader stored for a person and combines them with the person into
 * the record that the team's lists show. A missing row is no error: it becomes undefined for a
 * device and an unbound reader for a terminal. The manager is passed along because can_edit
 * depends on who asks.
 */
import type { Database } from 'better-sqlite3';
import type { DeviceMetadata, PaymentTerminal, TeamPersonRecord } from '../../contract/people';
import type { Id } from '../../contract/values';
import { fingerprint } from '../core/passwords';
import { instant } from '../database/resources';
import { mayChange, type TeamManager } from './managers';
import type { Person } from './people';

export interface StaffDevice {
  person_id: Id;
  /**
   * The answers carry the short deviceNumber made from this key, not the key itself.
   */
  device_key: string;
  device_name: string;
  device_info: string;
  bound_at: number;
}

export const findDevice = (db: Database, personId: Id): StaffDevice | undefined =>
  db.prepare<[Id], StaffDevice>('SELECT * FROM staff_devices WHERE person_id = ?').get(personId);

/** A short name of a device, to tell two of them apart. */
export const deviceNumber = (deviceKey: string): string => fingerprint(deviceKey).slice(0, 8).toUpperCase();

/**
 * Without a row the revision is 0. The first binding therefore has to expect 0, and it stores 1.
 */
export function findTerminal(db: Database, personId: Id): PaymentTerminal {
  const row = db
    .prepare<[Id], Omit<PaymentTerminal, 'bound'>>(
      'SELECT serial, model, revision FROM payment_terminals WHERE person_id = ?',
    )
    .get(personId);
  return {
    bound: Boolean(row?.serial),
    model: row?.model ?? '',
    serial: row?.serial ?? '',
    revision: row?.revision ?? 0,
  };
}

/**
 * payment_terminal is null for anyone who can't have a reader, while an original till without one
 * gets a record with bound false.
 */
export function personRecord(db: Database, person: Person, manager: TeamManager): TeamPersonRecord {
  const isOriginal = person.source_device_id !== null;
  return {
    id: person.id,
    publicid: person.id,
    object_type: person.object_type,
    kind: person.object_type,
    role: person.job_key,
    device_name: person.device_name,
    display_name: person.display_name,
    job_key: person.job_key,
    status: person.status,
    staff_number: person.staff_number,
    username: '',
    user_number: '',
    login_account: person.login_account ?? '',
    avatar_url: null,
    feature_permissions: person.permissions,
    can_edit: mayChange(manager, person),
    read_only_device: isOriginal,
    source_device_id: person.source_device_id,
    device_metadata: deviceMetadata(person, findDevice(db, person.id)),
    payment_terminal: isOriginal ? findTerminal(db, person.id) : null,
  };
}

/**
 * The device row decides first: a disabled person without a device is not_bound, not disabled.
 * Type and model are picked out of the free text in device_info. From "手机 · 设备型号：X 1 · Y" come the
 * type 手机 and the model "X 1", as the model ends at the next "·".
 */
function deviceMetadata(person: Person, device: StaffDevice | undefined): DeviceMetadata {
  const { last_lan_seen_at: seen } = person;
  return {
    binding_state: device ? (person.status === 'active' ? 'bound' : 'disabled') : 'not_bound',
    device_label: device?.device_name ?? '',
    device_type: /手机|平板|电脑|手持终端/.exec(device?.device_info ?? '')?.[0] ?? '',
    device_model: /设备型号：([^·]+)/.exec(device?.device_info ?? '')?.[1]?.trim() ?? '',
    client_name: '柏砚',
    device_id: device ? deviceNumber(device.device_key) : '',
    last_lan_seen_at: seen === null ? null : instant(seen),
  };
}
