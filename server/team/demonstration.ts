/*
 * Fills a store with a sample team: people of several jobs and states, three tills, one device
 * from the older program and two entries waiting to be taken over. The team is enabled first,
 * because the tills look for the register which that makes. Rows go in through addPerson with
 * fixed accounts, and a second statement then sets what it leaves out, such as activation.
 * Passwords are set separately, by account, for those who are activated.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import {
  type CashierPolicy,
  cashierPermissions,
  type FeaturePermission,
  type PersonStatus,
} from '../../contract/people';
import type { Id } from '../../contract/values';
import { fingerprint, newToken } from '../core/passwords';
import { dayMs } from '../store/store-time';
import { addPerson, enableTeam, type NewPerson } from './creation';
import { addRegister, registersOf } from './registers';

const products: FeaturePermission[] = ['product_lan_view', 'product_internet_view', 'print_labels'];

/**
 * The account, the activation and the status are no part of a NewPerson, so the loop in
 * addDemoTeam takes them off before the rest is passed on.
 */
interface DemoPerson extends Pick<NewPerson, 'job_key' | 'display_name' | 'device_name' | 'permissions' | 'fields'> {
  account: string;
  /**
   * When false, activated_at stays null and setDemoPasswords passes this person over.
   */
  isActivated: boolean;
  status?: PersonStatus;
}

/** Their accounts are the same in every demonstration; server/README.md names them. */
const people: DemoPerson[] = [
  {
    account: '9001000001',
    job_key: 'manager',
    display_name: '吴建华',
    device_name: '店长办公室手机',
    permissions: [],
    fields: { identity_document: '95482017', start_date: '2021-03-01', gender: '男', contact: '+54 11 5555-0101' },
    isActivated: true,
  },
  {
    account: '2001000001',
    job_key: 'stocker',
    display_name: 'Lucía Fernández',
    device_name: '理货手持机 1',
    permissions: [...products, 'product_lan_modify'],
    fields: { identity_document: '38204915', start_date: '2023-08-14', gender: '女', contact: '+54 11 5555-0102' },
    isActivated: true,
  },
  {
    account: '3001000001',
    job_key: 'fiambrera',
    display_name: 'Marta Giménez',
    device_name: '冷切柜手机',
    permissions: products,
    fields: { start_date: '2022-05-09', gender: '女' },
    isActivated: true,
  },
  {
    account: '5001000001',
    job_key: 'verdulero',
    display_name: '陈小军',
    device_name: '蔬果区手机',
    permissions: products,
    fields: { start_date: '2024-11-04', gender: '男' },
    isActivated: false,
  },
  {
    account: '6001000001',
    job_key: 'carnicero',
    display_name: 'Raúl Medina',
    device_name: '肉柜手机',
    permissions: ['product_lan_view', 'product_internet_view', 'print_labels', 'exchange_rate'],
    fields: { identity_document: '29611408', start_date: '2019-02-18', gender: '男', contact: '+54 11 5555-0105' },
    isActivated: true,
  },
  {
    account: '7001000001',
    job_key: 'camionero',
    display_name: 'Jorge Villalba',
    device_name: '送货手机',
    permissions: ['product_internet_view'],
    fields: { start_date: '2020-07-01' },
    isActivated: true,
    status: 'disabled',
  },
  {
    account: '8001000001',
    job_key: 'custom',
    display_name: '林雅婷',
    device_name: '采购平板',
    permissions: [...products, 'purchase_analysis', 'sales_management', 'exchange_rate'],
    fields: { start_date: '2025-01-13', gender: '女' },
    isActivated: true,
  },
  {
    account: '2001000002',
    job_key: 'stocker',
    display_name: 'Diego Sosa',
    device_name: '理货手持机 2',
    permissions: products,
    fields: { start_date: '2018-09-03' },
    isActivated: true,
    status: 'deleted',
  },
];

/**
 * The policies lack register_ids, since ids exist only once the registers are made; addTills finds
 * them by name. Weekdays count from Monday as 0, so [5, 6] is the weekend. From 00:00 to 00:00 is
 * a whole day, and the first and third till share 'Caja 1'.
 */
const tills: { account: string; name: string; policy: Omit<CashierPolicy, 'register_ids'>; register: string }[] = [
  {
    account: '1001000001',
    name: '1号收银机',
    policy: { weekdays: [0, 1, 2, 3, 4, 5, 6], starts_at: '00:00', ends_at: '00:00' },
    register: 'Caja 1',
  },
  {
    account: '1001000002',
    name: '2号收银机',
    policy: { weekdays: [0, 1, 2, 3, 4, 5], starts_at: '08:00', ends_at: '21:30' },
    register: 'Caja 2',
  },
  {
    account: '1001000003',
    name: '周末收银平板',
    policy: { weekdays: [5, 6], starts_at: '09:00', ends_at: '14:00' },
    register: 'Caja 1',
  },
];

/** A team as a shop of this size has it; those who are activated know the demonstration's password. */
export function addDemoTeam(db: Database, resourceId: Id, now: number): void {
  // Must come first: it makes 'Caja 1', without which two of the tills would get an empty list of
  // registers.
  enableTeam(db, resourceId, now);
  for (const { account, isActivated, status = 'active', ...person } of people) {
    const content = { ...person, object_type: 'person', policy: null } as const;
    // The account given here takes the place of the one that addPerson draws.
    const { id } = addPerson(db, resourceId, content, now, { login_account: account });
    const activatedAt = isActivated ? now - 60 * dayMs : null;
    // A deleted person is inserted like the others and only then marked, so his staff number
    // counts as taken.
    db.prepare('UPDATE people SET status = ?, activated_at = ? WHERE id = ?').run(status, activatedAt, id);
  }
  // One of them works at her phone already, so another needs a code.
  db.prepare(
    `INSERT INTO staff_devices (person_id, device_key, device_name, device_info, token_hash, bound_at)
     SELECT id, 'demo-sunmi-l2s', 'SUNMI L2s', '设备型号：SUNMI L2s · Android 11 · Sunmi 手持终端', ?, ? FROM people
     WHERE login_account = '3001000001'`,
  ).run(fingerprint(newToken()), now);
  addTills(db, resourceId, now);
  addOriginalTill(db, resourceId, now);
  // These are not rows of people: they have no account or permissions, and the list shows them
  // apart, as legacy_pending.
  const addLegacy = db.prepare(
    'INSERT INTO legacy_people (id, resource_id, display_name, legacy_name, number, job_key) VALUES (?, ?, ?, ?, ?, ?)',
  );
  addLegacy.run(randomUUID(), resourceId, '王秀英', 'WANG', '12', 'cashier');
  // An entry without a display name, which leaves only the legacy name to know it by.
  addLegacy.run(randomUUID(), resourceId, '', 'REPOSITOR 2', '15', 'stocker');
}

function addTills(db: Database, resourceId: Id, now: number): void {
  for (const { account, name, register, policy } of tills) {
    // 'Caja 1' is there from enableTeam, so only the second register is added, just before the
    // till that needs it. The third till uses 'Caja 1' again and adds nothing.
    if (register === 'Caja 2') addRegister(db, resourceId, register, null, now);
    const register_ids = registersOf(db, resourceId).flatMap(({ id, display_name }) =>
      display_name === register ? [id] : [],
    );
    // The policy has to come after the spread, because tillNamed sets it to null.
    const till = { ...tillNamed(name), policy: { ...policy, register_ids } };
    const { id } = addPerson(db, resourceId, till, now, { login_account: account });
    // Without this the till would count as not activated and setDemoPasswords would give it no
    // password.
    db.prepare('UPDATE people SET activated_at = ? WHERE id = ?').run(now, id);
  }
}

/** Taken over from the shop's older program, with the card reader that stands beside it. */
function addOriginalTill(db: Database, resourceId: Id, now: number): void {
  // The explicit null keeps addPerson from giving this device an account. A source_device_id that
  // is not null makes it read-only: mayChange then refuses even the owner.
  const known = { login_account: null, source_device_id: '3' };
  // With no policy, addPerson doesn't place this device at a register.
  const { id } = addPerson(db, resourceId, tillNamed('CAJA-VIEJA'), now, known);
  db.prepare('INSERT INTO payment_terminals (person_id, serial, model) VALUES (?, ?, ?)').run(
    id,
    'N950NCB801293324',
    'Point Smart',
  );
}

/**
 * The permissions are copied, so each till has a list of its own and not the shared constant.
 */
const tillNamed = (name: string): NewPerson => ({
  object_type: 'cashier_device',
  job_key: 'cashier',
  display_name: name,
  device_name: name,
  permissions: [...cashierPermissions],
  fields: {},
  policy: null,
});

/** At each start, as for the accounts. Whom the owner has added since keeps her own. */
export function setDemoPasswords(db: Database, password_hash: string): void {
  // The password is set whatever the status, so disabled and deleted people get it too; only
  // activation counts. The account 5001000001 is not activated in the sample and stays without
  // one. The older till has no account and isn't in either list.
  const set = db.prepare('UPDATE people SET password_hash = ? WHERE login_account = ? AND activated_at IS NOT NULL');
  for (const { account } of [...people, ...tills]) set.run(password_hash, account);
}
