import type {
  CatalogChoice,
  SupplierChanges,
  SupplierLink,
  SupplierRecord,
  SupplierRemoval,
  SupplierUpsert,
} from '../../../contract/suppliers';
import type { Id } from '../../../contract/values';

/** The suppliers of a product while the user arranges them: a group for each, and what a save says of the changes. */

export interface LinkGroup extends SupplierRecord {
  item_code: string;
  item_name: string;
  unresolved?: boolean;
  /** As long as code and name are those that the user picked from the supplier's own table. */
  catalog_choice_expected?: CatalogChoice;
}

/** No supplier has been chosen for it yet. */
interface BlankGroup {
  /** Its own number, as long as the page lives. */
  readonly blank: number;
  item_code: string;
  item_name: string;
}

export type SupplierGroup = LinkGroup | BlankGroup;

export interface ProductSuppliers {
  /** The database that the suppliers belong to; empty until they have been read. */
  resource: Id;
  /** As the database has them. */
  assigned: readonly SupplierLink[];
  /** Those that can be chosen. */
  choices: SupplierRecord[];
  /** Never empty. */
  groups: SupplierGroup[];
  /** What the database has and the user doesn't want any more, by its key. */
  removed: Map<string, SupplierLink>;
}

export const mostGroups = 100;

type Identity = Pick<SupplierRecord, 'source' | 'id' | 'code'>;

/** Some lists know their suppliers only by the code. */
export const supplierKey = ({ source, id, code }: Identity): string => `${source}:${id || `code:${code}`}`;

export const isLinkGroup = (group: SupplierGroup): group is LinkGroup => !('blank' in group);

export const keyOfGroup = (group: SupplierGroup): string =>
  isLinkGroup(group) ? supplierKey(group) : `blank:${group.blank}`;

/** The database only tells of it, and lets nobody change it. */
export const isLocked = ({ source, unresolved }: Pick<LinkGroup, 'source' | 'unresolved'>): boolean =>
  source === 'LOCKED' || unresolved === true;

export const isUnavailable = (supplier: Pick<LinkGroup, 'source' | 'unresolved' | 'stopped'>): boolean =>
  isLocked(supplier) || supplier.stopped;

export function hasDistinctKeys(suppliers: readonly Identity[]): boolean {
  return new Set(suppliers.map(supplierKey)).size === suppliers.length;
}

let blanks = 0;

export function blankGroup(): BlankGroup {
  blanks += 1;
  return { blank: blanks, item_code: '', item_name: '' };
}

export const groupsOf = (assigned: readonly SupplierLink[]): SupplierGroup[] =>
  assigned.length > 0 ? structuredClone([...assigned]) : [blankGroup()];

export const linkGroupOf = ({ groups }: ProductSuppliers, key: string): LinkGroup | undefined =>
  groups.filter(isLinkGroup).find((group) => supplierKey(group) === key);

const assignedLink = ({ assigned }: ProductSuppliers, key: string): SupplierLink | undefined =>
  assigned.find((link) => supplierKey(link) === key);

/** What can be chosen, then what the product has besides. */
export function knownSuppliers({ choices, assigned }: ProductSuppliers): LinkGroup[] {
  const known = new Map<string, LinkGroup>();
  for (const choice of choices) known.set(supplierKey(choice), { ...choice, item_code: '', item_name: '' });
  for (const link of assigned) known.set(supplierKey(link), link);
  return [...known.values()];
}

export function isHeldByOther(suppliers: ProductSuppliers, group: SupplierGroup, key: string): boolean {
  const holder = linkGroupOf(suppliers, key);
  return holder !== undefined && holder !== group;
}

/** False when another group has the supplier already. */
export function chooseSupplier(suppliers: ProductSuppliers, group: SupplierGroup, key: string): boolean {
  const chosen = knownSuppliers(suppliers).find((supplier) => supplierKey(supplier) === key);
  const index = suppliers.groups.indexOf(group);
  if (!chosen || isUnavailable(chosen) || index < 0 || keyOfGroup(group) === key) return true;
  if (isHeldByOther(suppliers, group, key)) return false;
  const loaded = assignedLink(suppliers, key);
  rememberRemoval(suppliers, group);
  // What was typed belongs to the supplier that it was typed for.
  const typed = isLinkGroup(group) ? undefined : group;
  suppliers.groups[index] = {
    ...chosen,
    resource: suppliers.resource,
    item_code: loaded?.item_code || typed?.item_code || '',
    item_name: loaded?.item_name || typed?.item_name || '',
  };
  suppliers.removed.delete(key);
  return true;
}

function rememberRemoval(suppliers: ProductSuppliers, group: SupplierGroup): void {
  const key = keyOfGroup(group);
  const loaded = assignedLink(suppliers, key);
  if (loaded) suppliers.removed.set(key, loaded);
}

export function removeGroup(suppliers: ProductSuppliers, group: SupplierGroup): void {
  const index = suppliers.groups.indexOf(group);
  if (index < 0 || (isLinkGroup(group) && isLocked(group))) return;
  rememberRemoval(suppliers, group);
  suppliers.groups.splice(index, 1);
  if (suppliers.groups.length === 0) suppliers.groups.push(blankGroup());
}

export function addGroup({ groups }: ProductSuppliers): void {
  if (groups.length < mostGroups) groups.push(blankGroup());
}

export function typeIntoGroup(group: SupplierGroup, field: 'item_code' | 'item_name', text: string): void {
  group[field] = text;
  if (isLinkGroup(group)) delete group.catalog_choice_expected;
}

const isUnbegun = (group: SupplierGroup): boolean => !isLinkGroup(group) && !group.item_code && !group.item_name;

/** Puts a supplier into the first group that nobody has begun to fill in, or into a new one. */
export function placeLink({ groups }: ProductSuppliers, link: LinkGroup): void {
  const index = groups.findIndex(isUnbegun);
  if (index < 0) groups.push(link);
  else groups[index] = link;
}

/** Same text, same groups: tells whether the user has changed something. A group that nobody has begun is nothing yet. */
export const editsOf = ({ groups, removed }: ProductSuppliers): string =>
  JSON.stringify([groups.filter((group) => !isUnbegun(group)), [...removed.keys()]]);

/** Each change with what the user saw, so that the database refuses it where somebody else was faster. */
export function changesOf(suppliers: ProductSuppliers): SupplierChanges {
  return {
    upsert: suppliers.groups.filter(isLinkGroup).flatMap((group) => upsertOf(suppliers, group) ?? []),
    remove: [...suppliers.removed.values()].map(removalOf),
  };
}

function upsertOf(suppliers: ProductSuppliers, group: LinkGroup): SupplierUpsert | null {
  const loaded = assignedLink(suppliers, supplierKey(group));
  const [item_code, item_name] = [group.item_code.trim(), group.item_name.trim()];
  const isSame = loaded?.item_code === item_code && loaded.item_name === item_name;
  if (isSame || isLocked(group)) return null;
  const { resource, source, id, code, catalog_choice_expected: choice } = group;
  return {
    ...{ resource, source, id, code, item_code, item_name },
    item_code_expected: loaded?.item_code ?? '',
    item_name_expected: loaded?.item_name ?? '',
    linked_expected: loaded !== undefined,
    ...(choice ? { catalog_choice_expected: { ...choice } } : {}),
  };
}

function removalOf({ resource, source, id, code, item_code, item_name }: SupplierLink): SupplierRemoval {
  return { resource, source, id, code, item_code_expected: item_code, item_name_expected: item_name };
}
