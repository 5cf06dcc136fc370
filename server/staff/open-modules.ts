import type { PermissionCode } from '../../contract/database';
import {
  modulePaths,
  noModuleAccess,
  onlyInStore,
  onlyOutsideStore,
  type StaffModule,
  staffModules,
} from '../../contract/staff-page';
import { fingerprint } from '../core/passwords';
import { notAllowed } from '../requests/errors';
import type { StaffCaller } from '../requests/inner-request';
import type { ServedBy } from '../shop';
import type { Person } from '../team/people';
import type { Worker } from './sessions';

type Part = StaffCaller['module'];

/** What the routes behind a part ask for: never more than it shows, and never what the goods cost. */
const permissions: Readonly<Partial<Record<Part, readonly PermissionCode[]>>> = {
  products: ['view_products', 'view_stock'],
  print_labels: ['view_products', 'view_stock', 'print_labels'],
  sales_management: ['view_sales'],
};

/** The owner opens the products apart for the store's own network, where its computer answers, and for all others. */
const productRight = { host: 'product_lan_view', server: 'product_internet_view' } as const;

export function isOpen({ permissions: held }: Person, part: Part, servedBy: ServedBy): boolean {
  const hasProducts = held.includes(productRight[servedBy]);
  if (part === 'products') return hasProducts;
  if (part === 'print_labels') return hasProducts && held.includes(part);
  return held.includes(part) && (part === 'cashier' || part === 'team' || modulePaths[part] !== undefined);
}

export const openModules = (person: Person, servedBy: ServedBy): Partial<Record<StaffModule, boolean>> =>
  Object.fromEntries(staffModules.filter((module) => isOpen(person, module, servedBy)).map((module) => [module, true]));

/** The person as the product's other routes know her while she uses this part of her page. */
export function callerFor({ person, device }: Worker, module: Part, servedBy: ServedBy): StaffCaller {
  if (!isOpen(person, module, servedBy)) throw notAllowed(whyClosed(person, module));
  return {
    personId: person.id,
    resourceId: person.resource_id,
    deviceId: fingerprint(device.device_key),
    deviceName: device.device_name,
    permissions: permissions[module] ?? [],
    module,
  };
}

/** Where it is open, she isn't. */
function whyClosed(person: Person, part: Part): string {
  if (part !== 'products' && part !== 'print_labels') return noModuleAccess;
  if (isOpen(person, part, 'host')) return onlyInStore;
  return isOpen(person, part, 'server') ? onlyOutsideStore : noModuleAccess;
}
