import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import { type FeaturePermission, featurePermissions, type ProfileField } from '../../contract/people';
import type { Id } from '../../contract/values';
import { callerOf } from '../core/sign-ins';
import { type Caller, findGrant, findStore, type Grant, type Resource, requireResource } from '../database/grants';
import { networkPermissions } from '../database/rights';
import { conflict, notAllowed, notFound } from '../requests/errors';
import { rightsOfRequest } from '../rights/store-access';
import { type CreatableJob, creatableJobs } from './jobs';
import { findPerson, isTeamEnabled, type Person } from './people';

/** Whoever looks after a store's people, and how far that goes. */
export interface TeamManager {
  readonly resource: Resource;
  /** A helper is one of the staff to whom the owner has opened the team. */
  readonly rank: 'owner' | 'manager' | 'helper';
  /** Of one of the staff. */
  readonly personId: Id | null;
  /** What she may do herself, and so open to others. */
  readonly permissions: readonly FeaturePermission[];
}

/** The one who asks, for the store that he names, or a refusal. */
export function managerOfStore(request: FastifyRequest, storeId: Id): TeamManager {
  const resource = findStore(request.server.shop.db, storeId);
  if (!resource) throw notFound('没有找到该商店。');
  return managerOf(request, resource);
}

export function managerOfResource(request: FastifyRequest, resourceId: Id): TeamManager {
  const resource = requireResource(request.server.shop.db, resourceId);
  return managerOf(request, resource);
}

export function managerOf(request: FastifyRequest, resource: Resource): TeamManager {
  const { db } = request.server.shop;
  if (request.staff) {
    const person = findPerson(db, request.staff.personId);
    if (person?.resource_id !== resource.id) throw noTeam();
    return managerAmongStaff(resource, person);
  }
  const caller = request.signIn ? callerOf(request) : callerOfSession(request, resource);
  if (resource.owner_id === caller.accountId)
    return { resource, rank: 'owner', personId: null, permissions: featurePermissions };
  const grant = findGrant(db, resource.id, caller);
  if (grant?.status !== 'active' || grant.staff_role !== 'manager') throw noTeam();
  return { resource, rank: 'manager', personId: null, permissions: permissionsOfGrant(grant) };
}

/** On the store's network a session speaks for its account in that one store, whatever else the account has. */
function callerOfSession(request: FastifyRequest, resource: Resource): Caller {
  const { rights, ...caller } = rightsOfRequest(request);
  if (rights.resource.id !== resource.id) throw noTeam();
  return caller;
}

/** The same on the staff's own page. */
function managerAmongStaff(resource: Resource, person: Person): TeamManager {
  if (person.status !== 'active' || !person.permissions.includes('team')) throw noTeam();
  const rank = person.job_key === 'manager' ? 'manager' : 'helper';
  return { resource, rank, personId: person.id, permissions: person.permissions };
}

const noTeam = () => notAllowed('当前账号没有管理店内人员的权限，请联系店主开通。');

export function requireOwner({ rank }: TeamManager): void {
  if (rank !== 'owner') throw notAllowed('只有店主可以启用人员管理。');
}

export function requireEnabled(db: Database, { resource }: TeamManager): void {
  if (!isTeamEnabled(db, resource.id)) throw conflict('人员管理还没有启用，请先由店主启用。', 'NOT_ENABLED');
}

/** Nobody changes himself, and who looks after the team is the owner's affair. */
export function mayChange(manager: TeamManager, person: Person): boolean {
  if (person.source_device_id !== null) return false;
  return manager.rank === 'owner' || (person.id !== manager.personId && !person.permissions.includes('team'));
}

export function requireChange(manager: TeamManager, person: Person): void {
  if (person.source_device_id !== null) throw conflict('原收银软件的设备只能查看，不能在这里修改。', 'READ_ONLY');
  if (mayChange(manager, person)) return;
  throw notAllowed(
    person.id === manager.personId ? '不能修改自己的账号，请联系店主。' : '管理团队的人员只能由店主修改。',
  );
}

/** With a code in his hands the manager could sign in as that person, so he must not gain a right by it. */
export const mayLetIn = (manager: TeamManager, person: Person): boolean =>
  mayChange(manager, person) && person.permissions.every((permission) => mayGive(manager, permission));

export const mayGive = (manager: TeamManager, permission: FeaturePermission): boolean =>
  manager.rank === 'owner' || (permission !== 'team' && manager.permissions.includes(permission));

/** The jobs of people whom he may add. A manager has every right, and so looks after the team too. */
export const jobsOf = ({ rank }: TeamManager): readonly CreatableJob[] =>
  rank === 'owner' ? creatableJobs : creatableJobs.filter((job) => job !== 'manager');

/** What people say of themselves is for the owner and the managers. */
export const mayReadFields = ({ rank }: TeamManager): boolean => rank !== 'helper';

export const mayExport = ({ rank }: TeamManager, field: ProfileField): boolean =>
  rank === 'owner' || (rank === 'manager' && field !== 'identity_document');

function permissionsOfGrant(grant: Grant): FeaturePermission[] {
  const { lan, remote } = networkPermissions(grant.rights, true);
  const anywhere = new Set([...lan, ...remote]);
  const held: Record<FeaturePermission, boolean> = {
    product_lan_view: lan.includes('view_products'),
    product_lan_modify: lan.includes('edit_product'),
    product_internet_view: remote.includes('view_products'),
    product_internet_modify: remote.includes('edit_product'),
    print_labels: anywhere.has('print_labels'),
    cashier: anywhere.has('checkout_sale'),
    cashier_discount: anywhere.has('checkout_sale'),
    cashier_delete: anywhere.has('checkout_sale'),
    purchase_analysis: anywhere.has('view_cost'),
    sales_management: anywhere.has('view_sales'),
    product_risk: true,
    exchange_rate: true,
    calendar: true,
    team: false,
  };
  return featurePermissions.filter((permission) => held[permission]);
}
