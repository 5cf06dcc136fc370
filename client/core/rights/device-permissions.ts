/*
 * Turns a stored grant into six yes-or-no rights, one for each pair of network and right, and
 * words them for display. `choices` reads the record, from its lists per network or else from the
 * older scopes and flat list, and hands a test to `grantFlags`, which puts it to each pair.
 * `project` works out what a database allows over the connection in use, and `requestPermission`
 * tells from a path which permission it needs. Nothing here keeps state or changes its arguments.
 */
import type {
  DatabaseAccessSession,
  DatabaseResource,
  DeviceGrantPermissions,
  PermissionCode,
} from '../../../contract/database';
import { editorPaths, productParts } from '../../../contract/editor';
import { inquiryPaths } from '../../../contract/inquiry';
import type { GrantedRecord, GrantRights } from '../../team/services';

/** What a device may do in a store's database: the same three rights in the shop and from outside. */

export const networks = [
  { key: 'lan', label: '局域网', description: '在店内连接门店网络时可用', icon: '店' },
  { key: 'remote', label: '外网远程', description: '离店后通过互联网访问', icon: '远' },
] as const;

/**
 * The order here is the order of the words in a summary, and each key is the second half of a flag
 * name.
 */
export const rights = [
  { key: 'read', label: '查看商品' },
  { key: 'write', label: '编辑商品' },
  { key: 'reports', label: '查看报表' },
] as const;

type Network = (typeof networks)[number]['key'];
type Right = (typeof rights)[number]['key'];

/**
 * A network or right added above stops compiling here until `GrantRights` has the matching flags.
 */
export const flagName = (network: Network, right: Right): keyof GrantRights => `${network}_${right}`;

/** Older lists say "read" and "write" for whole groups of rights. */
const namesOf: Record<Right, readonly string[]> = {
  read: ['view_products'],
  write: ['create_product', 'edit_product', 'batch_price', 'edit_stock', 'delete_product', 'write', 'full_access'],
  reports: ['view_sales', 'view_reports', 'read', 'write', 'full_access'],
};

export function grantFlags(choice: (network: Network, right: Right) => boolean): GrantRights {
  return {
    lan_read: choice('lan', 'read'),
    lan_write: choice('lan', 'write'),
    lan_reports: choice('lan', 'reports'),
    remote_read: choice('remote', 'read'),
    remote_write: choice('remote', 'write'),
    remote_reports: choice('remote', 'reports'),
  };
}

export function choices({
  network_permissions: lists,
  permissions,
  granted_access_scopes: scopes,
}: GrantedRecord): GrantRights {
  // One matching name is enough, and a missing list gives nothing. A name can count twice: `write`
  // gives both editing and reports, but not reading.
  const names = (list: readonly string[] | undefined, right: Right) =>
    (list ?? []).some((name) => namesOf[right].includes(name));
  // Once a record has lists per network, even empty ones, its scopes and flat list are no longer
  // looked at.
  if (lists) return grantFlags((network, right) => names(lists[network], right));
  const legacy: Partial<GrantRights> = scopes ?? {};
  // The flag must be exactly true. Reading needs no more than that; the other rights also need a
  // name in the flat list, which is shared by both networks.
  return grantFlags(
    (network, right) => legacy[flagName(network, right)] === true && (right === 'read' || names(permissions, right)),
  );
}

/** What is sent: who may change products may also see them. */
export function withImpliedRights(flags: GrantRights): DeviceGrantPermissions {
  // The spread has to come before the two read flags, or it would put their raw values back.
  return {
    permission_policy: 'product_reports_v1',
    ...flags,
    lan_read: flags.lan_read || flags.lan_write,
    remote_read: flags.remote_read || flags.remote_write,
  };
}

/** What a grant gives on one network, in words. */
export function grantedRightsText(grant: GrantedRecord, network: Network, none: string, remoteOff: string): string {
  // Just an explicit false switches the remote side off; a missing value goes on to the grant's
  // own rights.
  if (network === 'remote' && grant.developer_remote_allowed === false) return remoteOff;
  const flags = choices(grant);
  const given = rights.filter(({ key }) => flags[flagName(network, key)]);
  return given.map(({ label }) => label).join('、') || none;
}

export function summary(grant: GrantedRecord): string {
  return networks
    .map(({ key, label }) => `${label}：${grantedRightsText(grant, key, '未开放', '远程服务未开通')}`)
    .join('；');
}

export function project(
  resource: DatabaseResource,
  mode: string,
  session: DatabaseAccessSession | null,
): DatabaseResource & { effective_permissions?: PermissionCode[] } {
  // Without lists per network, or for the owner, the same object goes back with no
  // `effective_permissions`. That differs from an empty list, which allows nothing.
  if (!resource?.network_permissions || resource.is_owner) return resource;
  // A mode other than these two, such as "unavailable", ends in an empty list.
  const listed = mode === 'lan' || mode === 'remote' ? (resource.network_permissions[mode] ?? []) : [];
  // A session narrows the list only if it is for this database and this way in. Ids are compared
  // as text, so 7 equals "7"; a null session never matches, as its `remote` is undefined.
  const isOfSession =
    String(session?.resource_id ?? '') === String(resource.id) && session?.remote === (mode === 'remote');
  // A missing `permissions` on the resource, or on a matching session, lets no name through.
  const effective_permissions = listed.filter(
    (name) => resource.permissions?.includes(name) && (!isOfSession || session?.permissions?.includes(name)),
  );
  return { ...resource, effective_permissions };
}

/**
 * `[^/]+` takes a single stretch without a slash as the product's code, and the anchors keep
 * longer paths out.
 */
const productSales = new RegExp(`^${editorPaths.product}[^/]+(${productParts.sales}|${productParts.recentSales})$`);
const productReads = [
  editorPaths.products,
  '/api/pos-editor',
  '/api/pos-suppliers',
  '/api/catalog/products',
  '/api/local-product-backup',
];

/** The permission that a request needs on this device. */
export function requestPermission(path: string): PermissionCode | null {
  // The host only makes a relative path parse. The query falls away here, so
  // /api/pos-products?limit=5 is compared as /api/pos-products.
  const { pathname } = new URL(path, 'http://page');
  const readsSales =
    pathname.startsWith('/api/pos-sales/') ||
    pathname === inquiryPaths.salesSummaryBatch ||
    productSales.test(pathname);
  // Sales are settled first: /api/pos-products/123/recent-sales would otherwise pass with
  // view_products.
  if (readsSales) return 'view_sales';
  // A start counts only when the path ends there or goes on with a slash, so
  // /api/pos-products-of-others gives null.
  const readsProducts =
    pathname === inquiryPaths.product ||
    productReads.some((start) => pathname === start || pathname.startsWith(`${start}/`));
  return readsProducts ? 'view_products' : null;
}
