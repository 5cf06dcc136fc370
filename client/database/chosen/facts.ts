/*
 * Judges from records that may be missing, stale or contradictory whether the shop's database can
 * be reached, and picks the counts to show. databaseHealth first settles whose word counts: the
 * host's or older software's own report, or else the connection in use, which must be backed by a
 * session that sessionServes accepts. The functions are pure: the clock comes in as a fact, and
 * ids are compared as text because they may be numbers or strings.
 */
import type { User } from '../../../contract/core';
import type {
  Dashboard,
  DatabaseAccessData,
  DatabaseAccessSession,
  DatabaseHost,
  DatabaseResource,
  PosSyncStatus,
} from '../../../contract/database';
import type { DatabaseConnectionState } from '../services';

/** What the overview says of the shop's database, from the records at hand. */

/** Null while it isn't known. */
export type Health = boolean | null;

export type OverviewData = Partial<Omit<Dashboard, 'current_user'>> & { current_user?: Partial<User> | null };

type Identity = Partial<Pick<User, 'id' | 'user_number' | 'role'>> | null | undefined;

/** Two records name the same person with the same role. A new username makes nobody another person. */
export function sameCurrentIdentity(one: Identity, other: Identity): boolean {
  if (!one || !other) return false;
  const fields = ['id', 'user_number', 'role'] as const;
  // A field missing on both sides counts as equal, so two empty records match; only a null or
  // undefined record is refused outright.
  return fields.every((field) => String(one[field] ?? '') === String(other[field] ?? ''));
}

/**
 * One false flag is enough for false, but true needs connection_online: a record with just online
 * set to true stays null.
 */
function healthOf(record: { online?: boolean; connection_online?: boolean } | null | undefined): Health {
  if (record?.online === false || record?.connection_online === false) return false;
  return record?.connection_online === true ? true : null;
}

export interface DatabaseFacts {
  host: DatabaseHost | null | undefined;
  posSync: PosSyncStatus | null | undefined;
  /** The database that this device works with, as the server describes it. */
  database: DatabaseResource | null;
  connection: DatabaseConnectionState | null;
  session: Pick<DatabaseAccessSession, 'resource_id' | 'remote' | 'expires_at'> | null;
  access: Pick<DatabaseAccessData, 'is_store_computer' | 'local_resource_id'> | null;
  now: number;
}

export function databaseHealth(facts: DatabaseFacts): Health {
  const { host, posSync, database, connection, access } = facts;
  // Without a connection the left side is '', which matches no database with a real id.
  const isConnected = database !== null && String(connection?.resource_id ?? '') === String(database.id);
  const isOwnLocal =
    isConnected &&
    database.is_owner &&
    access?.is_store_computer === true &&
    String(access.local_resource_id ?? '') === String(database.id);
  // The host's report is used when nothing is connected or this device is the host itself; from
  // elsewhere the way in use tells more.
  if (host?.registered && (!isConnected || isOwnLocal)) return healthOf(host);
  // Any host record, even an unregistered one, goes before posSync.
  if (!isConnected) return healthOf(host ?? posSync);
  if (connection?.mode === 'unavailable') return false;
  if (isOwnLocal && posSync?.configured) return healthOf(posSync);
  // Comes after the checks that need no session; without a valid one neither way proves anything.
  if (!sessionServes(facts, database)) return null;
  if (connection?.mode === 'lan') return true;
  // Over the server this device has no direct contact, so the database's record answers.
  return connection?.mode === 'remote' ? healthOf(database) : null;
}

/**
 * The end must lie strictly after now; an unreadable date parses to NaN and fails the comparison.
 */
function sessionServes({ session, connection, now }: DatabaseFacts, database: DatabaseResource): boolean {
  return (
    session !== null &&
    String(session.resource_id) === String(database.id) &&
    session.remote === (connection?.mode === 'remote') &&
    Date.parse(session.expires_at) > now
  );
}

/** The first count that is there: a present 0 is a count too. */
export function productCount({ summary }: OverviewData, database: DatabaseResource | null): number {
  return (
    database?.product_count ??
    summary?.product_count ??
    summary?.legacy_database?.product_count ??
    summary?.database?.product_count ??
    0
  );
}

export function opportunityCount({ counts }: OverviewData): number {
  // Text such as "30" is converted first, as adding it directly would join strings; what isn't a
  // number counts as 0.
  return Object.values(counts ?? {}).reduce((sum, count) => sum + (Number(count) || 0), 0);
}
