/*
 * Reduces the lists of people, cashiers, shortcuts and payment methods to what the device keeps.
 * Each kind is first checked as a whole and refused with an error if something is missing, so that
 * half a list doesn't pass for a full one. Then a new object is built in which records are copied
 * by named fields, so that an unexpected field of a record stays out. Shortcuts and payment
 * methods must also belong to the same database as the cashiers kept already.
 */
import { type RegisterPlatform, registerPlatforms } from '../../../contract/checkout';
import type { DeviceMetadata, TeamPeopleList } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import type { RosterCopies, SavedPerson, SettingReplies } from '../services';

/** What the device keeps of each list: enough to find somebody and to see how the tills are set up, never a right. */

/** A list that is longer isn't one of a shop. */
const mostEntries = 20_000;

/**
 * Longer texts are cut to this length, not refused.
 */
const longestText = 2048;

/** The named fields of a record, as far as they are texts, numbers or truth values; null counts as missing. */
function scalars<Entry extends object, Name extends keyof Entry>(
  entry: Entry,
  names: readonly Name[],
): Pick<Entry, Name> {
  // Typed as unknown because the declared type doesn't guarantee what a reply really holds.
  const fields = names.map((name): [Name, unknown] => [name, entry[name]]);
  // The type of null is 'object', so null goes out together with lists and nested records, while
  // 0, false and '' stay.
  const kept = fields.filter(([, value]) => ['string', 'number', 'boolean'].includes(typeof value));
  const cut = kept.map(([name, value]) => [name, typeof value === 'string' ? value.slice(0, longestText) : value]);
  return Object.fromEntries(cut);
}

type PeopleSource = Omit<RosterCopies['people'], 'store_id'> & Partial<Pick<TeamPeopleList, 'original_devices_sync'>>;

const unverified = '设备名单未核对完整，保留上次备份';
const incompletePeople = '人员名单不完整，保留上次备份';

const bindingStates: readonly unknown[] = [
  'not_bound',
  'bound',
  'disabled',
] satisfies DeviceMetadata['binding_state'][];
/**
 * A letter, then at most 127 letters, digits or underscores: `team` passes, `2team` and an empty
 * text don't.
 */
const codeForm = /^[A-Za-z]\w{0,127}$/;
/**
 * The cut comes before the check of the labels, so an entry without a label uses up one of the
 * places.
 */
const mostJobDetails = 32;
/**
 * A longer catalog is cut to this number, but a person's own list that is longer is left out
 * altogether.
 */
const mostPermissions = 256;

export function peopleCopy(list: PeopleSource, storeId: Id): RosterCopies['people'] {
  // Comes before all other checks: a list whose devices couldn't be verified is refused even if it
  // looks whole.
  if (list.original_devices_sync === 'unavailable') throw new Error(unverified);
  const { enabled, items, legacy_pending } = list;
  const isWhole =
    Boolean(storeId) && typeof enabled === 'boolean' && Array.isArray(items) && Array.isArray(legacy_pending);
  // Both lists share one limit: 15,000 people and 5,000 pending entries just pass, and one more
  // refuses everything. The lengths are read only once both are known to be arrays.
  if (!isWhole || items.length + legacy_pending.length > mostEntries) throw new Error(incompletePeople);
  return {
    store_id: String(storeId),
    enabled,
    items: items.map(personCopy),
    legacy_pending: legacy_pending.map((entry) =>
      scalars(entry, ['id', 'operator_id', 'display_name', 'legacy_name', 'job_key', 'status', 'number']),
    ),
    job_options: Object.fromEntries(
      Object.entries(list.job_options ?? {}).filter(([, label]) => typeof label === 'string'),
    ),
    job_details: Object.fromEntries(
      Object.entries(list.job_details ?? {})
        .slice(0, mostJobDetails)
        .filter(([, detail]) => typeof detail?.label === 'string')
        .map(([job, detail]) => [job, scalars(detail, ['label', 'spanish', 'start'])]),
    ),
    feature_permission_catalog: entriesOf(list.feature_permission_catalog)
      .slice(0, mostPermissions)
      .filter(({ permission_code, label }) => codeForm.test(permission_code) && typeof label === 'string')
      .map((entry) => scalars(entry, ['permission_code', 'label'])),
    cashier_registers: entriesOf(list.cashier_registers).map((entry) =>
      scalars(entry, ['id', 'display_name', 'number']),
    ),
    cashier_devices: entriesOf(list.cashier_devices).map((entry) =>
      scalars(entry, ['id', 'display_name', 'register_id']),
    ),
  };
}

/**
 * These lists may be missing without harm to the rest; anything that isn't an array counts as
 * empty.
 */
const entriesOf = <Entry>(list: readonly Entry[] | undefined): readonly Entry[] => (Array.isArray(list) ? list : []);

function personCopy(person: SavedPerson): SavedPerson {
  const copy = scalars(person, [
    'id',
    'publicid',
    'display_name',
    'device_name',
    'job_key',
    'status',
    'login_account',
    'read_only_device',
    'username',
    'staff_number',
    'user_number',
  ]);
  // Both are nested values, which scalars() would drop, so each is checked and copied on its own.
  // A device whose binding state isn't a known one loses its whole metadata, while the person
  // stays.
  const { feature_permissions: permissions, device_metadata: device } = person;
  return {
    ...copy,
    ...(person.object_type === 'cashier_device' && registerOf(person)),
    ...(isPermissionList(permissions) && { feature_permissions: [...new Set(permissions)] }),
    ...(device &&
      bindingStates.includes(device.binding_state) && {
        device_metadata: scalars(device, [
          'binding_state',
          'device_label',
          'device_type',
          'device_model',
          'client_name',
        ]),
      }),
  };
}

/**
 * Keeps a source number of 1 to 20 digits that doesn't begin with zero: '42' stays, '042' and '0'
 * are left out. The object type is kept either way.
 */
const registerOf = ({ object_type, source_device_id }: SavedPerson) => ({
  object_type,
  ...(/^[1-9]\d{0,19}$/.test(source_device_id ?? '') && { source_device_id }),
});

/**
 * One bad code rejects the list, so that a shortened set isn't taken for the full one. An empty
 * list passes and stays distinct from a missing one.
 */
const isPermissionList = (permissions: unknown): boolean =>
  Array.isArray(permissions) &&
  permissions.length <= mostPermissions &&
  permissions.every((code) => typeof code === 'string' && codeForm.test(code));

const incompleteCashiers = '收银员名单不完整，保留上次备份';
const incompleteShortcuts = '快捷键资料不完整';
const incompletePayment = '付款方式资料不完整';
const otherDatabase = '设置资料与当前数据库不一致';

type CashierSource = Omit<RosterCopies['cashiers'], 'capabilities'>;

export function cashiersCopy(list: CashierSource): RosterCopies['cashiers'] {
  const { supported, resource_id, version, items, total } = list;
  // Only a shop that supports cashiers must name its database. A whole number as total has to
  // match: 12 with 10 items means that some are missing. Without such a total the items are taken
  // as they come, and the copy's total is counted from them.
  const isWhole =
    typeof supported === 'boolean' &&
    Array.isArray(items) &&
    items.length <= mostEntries &&
    (!supported || Boolean(resource_id)) &&
    (!Number.isInteger(total) || total === items.length);
  if (!isWhole) throw new Error(incompleteCashiers);
  return {
    supported,
    resource_id: String(resource_id ?? ''),
    version: String(version ?? ''),
    total: items.length,
    items: items.map((cashier) => scalars(cashier, ['id', 'number', 'name', 'note', 'disabled'])),
    capabilities: {},
  };
}

/** `resource` is the database of the cashiers that are kept already; empty when there are none. */
function requireSameDatabase({ resource_id }: { resource_id: Id }, resource: Id): void {
  // The reply must name its database even when no cashiers are kept. Its id is compared as text,
  // so 7 matches a kept '7'.
  if (!resource_id || (resource && String(resource_id) !== resource)) throw new Error(otherDatabase);
}

export function shortcutsCopy(reply: SettingReplies['shortcuts'], resource: Id): RosterCopies['shortcuts'] {
  requireSameDatabase(reply, resource);
  const { supported, version, items, categories } = reply;
  // Unlike the cashiers, shortcuts without support give no copy at all. The version must be
  // exactly 64 hexadecimal digits in lower case.
  const isWhole =
    supported === true && Array.isArray(items) && Array.isArray(categories) && /^[\da-f]{64}$/.test(version);
  if (!isWhole) throw new Error(incompleteShortcuts);
  return {
    ...scalars(reply, ['resource_id', 'supported', 'version']),
    can_edit: false,
    items: items.map((entry) => scalars(entry, ['key', 'category_id', 'name'])),
    categories: categories.map((category) => scalars(category, ['id', 'name'])),
  };
}

type PaymentSource = RosterCopies['payment'];

export function paymentCopy(reply: PaymentSource, resource: Id): RosterCopies['payment'] {
  requireSameDatabase(reply, resource);
  const { methods, version, platform_orders, platform_versions, platform_enabled } = reply;
  // The order of the checks matters, since later ones walk through lists that earlier ones have
  // confirmed. Codes must be unique: cash, card, cash makes a set of 2 against 3 methods and is
  // refused. Each platform needs a version, but its lists may be empty.
  const isWhole =
    Array.isArray(methods) &&
    methods.every(({ code, enabled }) => typeof code === 'string' && typeof enabled === 'boolean') &&
    new Set(methods.map(({ code }) => code)).size === methods.length &&
    registerPlatforms.every((platform) => platform_versions?.[platform]) &&
    registerPlatforms.every(
      (platform) => isList(platform_orders?.[platform]) && isList(platform_enabled?.[platform]),
    ) &&
    // The shop's release may have other ways to pay than this page; whatever it puts in order it also names.
    registerPlatforms.every((platform) =>
      platform_orders[platform].every((code) => methods.some((method) => method.code === code)),
    );
  if (!isWhole) throw new Error(incompletePayment);
  return {
    ...scalars(reply, ['resource_id', 'platform_ordering_supported', 'platform_enabled_supported']),
    version: version ?? null,
    can_edit: false,
    methods: methods.map((method) => scalars(method, ['code', 'enabled'])),
    platform_orders: ofPlatforms(platform_orders),
    platform_versions: ofPlatforms(platform_versions),
    platform_enabled: ofPlatforms(platform_enabled),
  };
}

const isList = (texts: unknown): boolean => Array.isArray(texts) && texts.every((text) => typeof text === 'string');

/**
 * Picks the two platforms by name, so other keys of the reply stay out. The values themselves are
 * handed on, not cloned.
 */
const ofPlatforms = <Value>({ android, windows }: Record<RegisterPlatform, Value>) => ({ android, windows });
