import type { OfflineAuthorizationLease } from '../../../contract/core';

/** Whose copy of the team's lists may be read on this device. */
export interface TeamBackupScope {
  /** Null when this device may read none. */
  scope: string | null;
  offline: boolean;
  /** The name that the copy had before the lease named it. */
  previousScope?: string | null;
}

type Lease = Pick<OfflineAuthorizationLease, 'database_fingerprint' | 'grant_version' | 'permission_version'>;

const resourceAt = 2;
const fingerprintAt = 3;
const grantVersionAt = 5;
const permissionVersionAt = 6;

export interface TeamScopeFacts {
  /** The team panel's scope, a JSON list. */
  panelScope: string;
  offline: boolean;
  /** The database of the present access session; empty without one. */
  sessionResourceId: string;
  /** The lease for the catalogue's database and the one for the chosen database. */
  catalogLease: Lease | null;
  chosenLease: Lease | null;
}

export function teamBackupScope(facts: TeamScopeFacts): TeamBackupScope {
  const previous = scopeWhileOffline(facts);
  const { chosenLease: lease } = facts;
  const named = lease && scopeUnderLease(facts.panelScope, lease);
  if (!named) return previous;
  named[permissionVersionAt] = String(lease.permission_version);
  return { scope: JSON.stringify(named), offline: previous.offline, previousScope: previous.scope };
}

/** Online, or with a session for the database, the panel's own scope holds; else the lease must agree with it. */
function scopeWhileOffline({ panelScope, offline, sessionResourceId, catalogLease }: TeamScopeFacts): TeamBackupScope {
  const resourceId = String(parts(panelScope)[resourceAt] ?? '');
  if (!offline || (sessionResourceId && sessionResourceId === resourceId)) return { scope: panelScope, offline };
  const named = catalogLease && scopeUnderLease(panelScope, catalogLease);
  return { scope: named ? JSON.stringify(named) : null, offline };
}

/** The scope with the lease's database and grant; null when it names others. */
function scopeUnderLease(panelScope: string, lease: Lease): unknown[] | null {
  if (!lease.database_fingerprint || !lease.grant_version) return null;
  const scope = parts(panelScope);
  const disagrees = (at: number, value: unknown): boolean => Boolean(scope[at]) && String(scope[at]) !== String(value);
  if (disagrees(fingerprintAt, lease.database_fingerprint) || disagrees(grantVersionAt, lease.grant_version))
    return null;
  scope[fingerprintAt] = String(lease.database_fingerprint);
  scope[grantVersionAt] = String(lease.grant_version);
  return scope;
}

function parts(panelScope: string): unknown[] {
  const scope: unknown = JSON.parse(panelScope);
  return Array.isArray(scope) ? scope : [];
}
