/*
 * Gathers the devices and cashiers behind the sales and turns them into the choices of a filter.
 * Devices come from two databases: shifts tell which ones have sold and at which register, grants
 * tell which may sell now. That list is then joined with the registers found in the sales, so a
 * register stays on offer even when no device belongs to it any more.
 */
import type { Database } from 'better-sqlite3';
import type { RegisterOption, SalesDocuments } from '../../contract/sales';
import type { Id } from '../../contract/values';
import { type Caller, type GrantRow, grantOf, hasPermission } from '../database/grants';
import { networkPermissions } from '../database/rights';

/** A device at which somebody sold, or may sell. */
export interface CheckoutDevice {
  name: string;
  /** Null as long as it never had a shift. */
  register: string | null;
  /** Whether it may still take cash. */
  isPermitted: boolean;
}

interface TillDevice {
  account_id: Id;
  device_id: Id;
  device_name: string;
  register_code: string;
}

/** The rights are kept with the accounts, what was sold where in the store's own database. */
export function checkoutDevices(accounts: Database, store: Database, resourceId: Id): CheckoutDevice[] {
  // With max() in a grouped query, SQLite takes the other columns from the row that holds the
  // maximum. So each device appears once, with the register of its latest shift: one that moved
  // from 2 to 3 is listed at 3.
  const tills = store
    .prepare<[], TillDevice>(
      `SELECT account_id, device_id, device_name, register_code, max(opened_at) FROM till_shifts GROUP BY device_id`,
    )
    .all();
  // Asked anew for each till, because a device with past shifts may since have lost the right.
  const maySell = (caller: Caller): boolean => hasPermission(accounts, resourceId, caller, 'checkout_sale');
  // Grants whose account already has a till are dropped, or that account would be listed a second
  // time as unused.
  const unused = accounts
    .prepare<[Id], GrantRow>(`SELECT * FROM grants WHERE resource_id = ? AND status = 'active' ORDER BY created_at`)
    .all(resourceId)
    .map(grantOf)
    .filter((grant) => !tills.some((till) => till.account_id === grant.account_id))
    .filter(({ rights, staff_role }) => {
      // The right counts if it holds on either kind of network.
      const { lan, remote } = networkPermissions(rights, staff_role !== null);
      return [...lan, ...remote].includes('checkout_sale');
    });
  // Unused devices need no second check: the filter above kept only those with the right.
  return [
    ...tills.map(({ account_id, device_id, device_name, register_code }) => ({
      name: device_name,
      register: register_code,
      isPermitted: maySell({ accountId: account_id, deviceId: device_id }),
    })),
    ...unused.map(({ device_name }) => ({ name: device_name, register: null, isPermitted: true })),
  ];
}

type People = Pick<
  SalesDocuments,
  | 'operators'
  | 'operator_labels'
  | 'operator_filter_enabled'
  | 'operator_roster_available'
  | 'register_roster_verified'
  | 'registers'
  | 'register_options'
>;

/** Whom and which registers the lists can be narrowed to. */
export function salesPeople(db: Database, devices: readonly CheckoutDevice[]): People {
  const cashiers = db
    .prepare<[], { number: string; name: string }>('SELECT number, name FROM cashiers ORDER BY id')
    .all();
  const sold = db.prepare<[], string>('SELECT DISTINCT register FROM sales_by_day').pluck().all();
  // Devices without a register add nothing here; they come back at the end of the options.
  const known = devices.flatMap(({ register }) => register ?? []);
  // The set removes registers known from both sources, and numeric comparison puts "2" before
  // "10".
  const registers = [...new Set([...sold, ...known])].sort((a, b) => a.localeCompare(b, 'es', { numeric: true }));
  return {
    operators: cashiers.map(({ number }) => number),
    operator_labels: Object.fromEntries(cashiers.map(({ number, name }) => [number, name])),
    operator_filter_enabled: true,
    operator_roster_available: true,
    register_roster_verified: true,
    registers,
    register_options: [
      ...registers.map((code) => registerOption(code, devices)),
      ...devices.filter(({ register }) => register === null).map(unusedDevice),
    ],
  };
}

/** Of registers without a device the tills of an older program are left, and those took cash. */
function registerOption(code: string, devices: readonly CheckoutDevice[]): RegisterOption {
  // Empty for a register known only from sales, which then counts as permitted. With devices, one
  // permitted among them is enough; with none permitted the register stays selectable, so its
  // receipts can still be found.
  const own = devices.filter(({ register }) => register === code);
  const permitted = own.filter(({ isPermitted }) => isPermitted);
  // Only permitted devices lend their names, each name once.
  const names = [...new Set(permitted.map(({ name }) => name))].join('、');
  return {
    code,
    name: names ? `收银台 ${code} · ${names}` : `收银台 ${code}`,
    note: '',
    selectable: true,
    checkout_permitted: own.length === 0 || permitted.length > 0,
  };
}

/**
 * Without a register code there is nothing to filter by, so it is shown but cannot be selected.
 */
const unusedDevice = ({ name }: CheckoutDevice): RegisterOption => ({
  code: null,
  name,
  note: '这台设备还没有收过银',
  selectable: false,
  checkout_permitted: true,
});
