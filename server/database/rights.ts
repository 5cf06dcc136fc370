import {
  type AccessScopes,
  type DeviceGrantPermissions,
  type NetworkPermissions,
  type PermissionCode,
  permissionCodes,
} from '../../contract/database';

export type GrantRights = Omit<DeviceGrantPermissions, 'permission_policy'>;
type Network = keyof NetworkPermissions;

const reading: PermissionCode[] = ['view_products', 'view_stock', 'print_labels', 'backup_products'];
const writing: PermissionCode[] = [
  'create_product',
  'edit_product',
  'batch_price',
  'edit_stock',
  'delete_product',
  'manage_suppliers',
  'view_cost',
];
const reports: PermissionCode[] = ['view_sales', 'view_reports'];

export const allPermissions: readonly PermissionCode[] = permissionCodes;

/** Writing implies reading, whatever was sent. */
export function grantRights(choice: (name: keyof GrantRights) => boolean): GrantRights {
  const lan_write = choice('lan_write');
  const remote_write = choice('remote_write');
  return {
    lan_read: choice('lan_read') || lan_write,
    lan_write,
    lan_reports: choice('lan_reports'),
    remote_read: choice('remote_read') || remote_write,
    remote_write,
    remote_reports: choice('remote_reports'),
  };
}

/** Who works in the shop sees its products there: nobody sells blindfold. */
export const heldRights = (rights: GrantRights, worksInShop: boolean): GrantRights =>
  worksInShop ? { ...rights, lan_read: true } : rights;

/** Who works in the shop sells in it, whatever else he may do: a till sends its sales through the server, even from the shop. */
export function networkPermissions(rights: GrantRights, worksInShop: boolean): NetworkPermissions {
  const on = (network: Network): PermissionCode[] => [
    ...(rights[`${network}_read`] ? reading : []),
    ...(rights[`${network}_write`] ? writing : []),
    ...(rights[`${network}_reports`] ? reports : []),
    ...(worksInShop ? (['checkout_sale'] as const) : []),
  ];
  return { lan: on('lan'), remote: on('remote') };
}

export function accessScopes(rights: GrantRights): AccessScopes {
  const { lan_read, lan_write, remote_read, remote_write } = rights;
  return { lan_read, lan_write, remote_read, remote_write, lan_access: lan_read || rights.lan_reports };
}

export const ownerScopes: AccessScopes = {
  lan_read: true,
  lan_write: true,
  remote_read: true,
  remote_write: true,
  lan_access: true,
  owner_remote: true,
};
