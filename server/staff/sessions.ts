import type { Database } from 'better-sqlite3';
import type { FastifyRequest } from 'fastify';
import type { Id } from '../../contract/values';
import { fingerprint, newToken } from '../core/passwords';
import { notAllowed, notSignedIn, Refusal } from '../requests/errors';
import { dayMs } from '../store/store-time';
import { closedUntil } from '../team/hours';
import { findPerson, type Person } from '../team/people';
import { findDevice, type StaffDevice } from '../team/records';

/** One of the staff at the device where she works. */
export interface Worker {
  person: Person;
  device: StaffDevice;
}

/** Without use. */
const keptMs = 30 * dayMs;
/** The times of use are for people to read: once a minute is enough. */
const noteUseEveryMs = 60_000;

interface Session {
  person_id: Id;
  last_used_at: number;
  expires_at: number;
}

/** The earlier one ends: she works at one device, and its program keeps one session. */
export function beginSession(db: Database, personId: Id, now: number): string {
  const token = newToken();
  db.prepare('DELETE FROM staff_sessions WHERE person_id = ?').run(personId);
  db.prepare(
    'INSERT INTO staff_sessions (token_hash, person_id, created_at, last_used_at, expires_at) VALUES (?, ?, ?, ?, ?)',
  ).run(fingerprint(token), personId, now, now, now + keptMs);
  return token;
}

/** Whoever was working hears at her next press why she can't go on; so her session stays known. */
export function endSessionsOf(db: Database, personId: Id): void {
  db.prepare('UPDATE staff_sessions SET expires_at = 0 WHERE person_id = ?').run(personId);
}

/** Who asks, or why she may not any more. */
export function workerOf(request: FastifyRequest): Worker {
  const { db, now } = request.server.shop;
  const session = db
    .prepare<[string], Session>('SELECT person_id, last_used_at, expires_at FROM staff_sessions WHERE token_hash = ?')
    .get(fingerprint(tokenOf(request)));
  const person = session && findPerson(db, session.person_id);
  if (!session || !person) throw notSignedIn();
  requireWelcome(request, person);
  const device = findDevice(db, person.id);
  if (session.expires_at <= now() || !device) throw notSignedIn();
  if (now() - session.last_used_at > noteUseEveryMs) noteUse(request, person.id);
  return { person, device };
}

/** Whom the token of a session or a device stands for, whatever she may do now. */
export function personOfToken(request: FastifyRequest): Id | undefined {
  const token = sentToken(request);
  if (!token) return undefined;
  return request.server.shop.db
    .prepare<{ hash: string }, Id>(
      `SELECT person_id FROM staff_sessions WHERE token_hash = @hash
       UNION ALL SELECT person_id FROM staff_devices WHERE token_hash = @hash`,
    )
    .pluck()
    .get({ hash: fingerprint(token) });
}

export function tokenOf(request: FastifyRequest): string {
  const token = sentToken(request);
  if (!token) throw notSignedIn();
  return token;
}

const sentToken = ({ headers: { authorization = '' } }: FastifyRequest): string | undefined =>
  /^Bearer ([\w-]{20,100})$/.exec(authorization)?.[1];

/** People whom the owner has dismissed, and tills outside their hours, are told so. */
export function requireWelcome({ server: { servedBy, shop } }: FastifyRequest, person: Person): void {
  // Her phone asks the product's server then.
  if (servedBy === 'host' && shop.host.lanResourceId !== person.resource_id)
    throw new Refusal(421, { detail: '这台电脑属于另一家商店。', code: 'OTHER_STORE' });
  const { policy, status } = person;
  if (status === 'disabled' || status === 'suspended') throw notAllowed('您的账号已停用，请联系店主。', 'DISABLED');
  if (status !== 'active') throw notAllowed('您的账号已注销，请联系店主。', 'DISABLED');
  const closed = policy && closedUntil(policy, shop.now());
  if (closed) throw notAllowed(closed, 'OUTSIDE_HOURS');
}

function noteUse({ server: { servedBy, shop } }: FastifyRequest, personId: Id): void {
  const now = shop.now();
  try {
    shop.db
      .prepare('UPDATE staff_sessions SET last_used_at = ?, expires_at = ? WHERE person_id = ?')
      .run(now, now + keptMs, personId);
    if (servedBy === 'host') shop.db.prepare('UPDATE people SET last_lan_seen_at = ? WHERE id = ?').run(now, personId);
  } catch {
    // On a full disk people can still look up their prices.
  }
}
