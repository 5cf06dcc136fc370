/*
 * Checks how the functions of ./facts turn host, server and session records into a health answer,
 * two counts and an identity comparison. Three base situations share one fixed clock, and the rows
 * of the health table take such a base as it is or change some facts in it, so the expected value
 * shows what that change decides. The other tests feed in ids and counts in the mixed forms that
 * JSON can carry.
 */
import { describe, expect, test } from 'vitest';
import type { DatabaseHost, DatabaseResource, PosSyncStatus } from '../../../contract/database';
import { type DatabaseFacts, databaseHealth, opportunityCount, productCount, sameCurrentIdentity } from './facts';

/**
 * Almost 18 minutes before the sessions below end at 19:00, so they are valid unless a row moves
 * the clock.
 */
const now = Date.parse('2026-03-12T18:42:07Z');
/**
 * The round trip through JSON gives an untyped value, so a partial record passes as a whole one;
 * fields set to undefined get lost on the way.
 */
const record = <T>(fields: Partial<T>): T => JSON.parse(JSON.stringify(fields));
const database = (fields: Partial<DatabaseResource> = {}) =>
  record<DatabaseResource>({ id: '4', is_owner: true, online: true, connection_online: true, ...fields });
const host = (fields: Partial<DatabaseHost>) => record<DatabaseHost>({ registered: true, online: true, ...fields });

/**
 * The host's record says false while a valid session runs over the store network, so an answer of
 * true can only come from the way in use.
 */
const overLan: DatabaseFacts = {
  host: host({ connection_online: false }),
  posSync: null,
  database: database(),
  connection: { mode: 'lan', label: '', reason: '', resource_id: '4' },
  session: { resource_id: '4', remote: false, expires_at: '2026-03-12T19:00:00Z' },
  access: { is_store_computer: false, local_resource_id: null },
  now,
};
/**
 * Mode and session change together, because a session whose remote flag doesn't fit the mode makes
 * the health null.
 */
const overServer: DatabaseFacts = {
  ...overLan,
  connection: { mode: 'remote', label: '', reason: '', resource_id: '4' },
  session: { resource_id: '4', remote: true, expires_at: '2026-03-12T19:00:00Z' },
};
/**
 * Local id and owned database are both 4, so the host's record decides before the session is
 * looked at.
 */
const onTheHost: DatabaseFacts = { ...overLan, access: { is_store_computer: true, local_resource_id: '4' } };

describe('the database counts as', () => {
  // The row with the expired session adds an hour: 19:42:07 is past 19:00.
  test.each<[string, DatabaseFacts, boolean | null]>([
    ['online over the store network, whatever the server last heard', overLan, true],
    ['unknown without a session', { ...overLan, session: null }, null],
    ['unknown with an expired session', { ...overLan, now: now + 3_600_000 }, null],
    ['unknown with a session for the other way', { ...overLan, session: overServer.session }, null],
    ['what its own record says over the server', overServer, true],
    ['offline over the server when its host is', { ...overServer, database: database({ online: false }) }, false],
    [
      'offline when no way leads to it',
      { ...overLan, connection: { mode: 'unavailable', label: '', reason: '', resource_id: '4' } },
      false,
    ],
    ['what the host says of itself on the host', onTheHost, false],
    [
      'what the host says while nothing is connected',
      { ...overLan, connection: null, host: host({ connection_online: true }) },
      true,
    ],
    [
      'what the older software says without a host',
      { ...overLan, host: null, database: null, posSync: record<PosSyncStatus>({ connection_online: false }) },
      false,
    ],
    ['unknown when nobody says anything', { ...overLan, host: null, database: null }, null],
  ])('%s', (_, facts, health) => {
    // toBe keeps null and false apart, so unknown can't pass for offline.
    expect(databaseHealth(facts)).toBe(health);
  });
});

test('a database without products shows 0, not another count', () => {
  const summary = { product_count: 12, database: null, legacy_database: null };
  // The 0 survives because only null and undefined fall through to the summary's 12.
  expect(productCount(JSON.parse(JSON.stringify({ summary })), database({ product_count: 0 }))).toBe(0);
  expect(productCount(JSON.parse(JSON.stringify({ summary })), null)).toBe(12);
});

test('opportunities are the sum of what can be counted', () => {
  // 100 + 30: the text "30" is converted, while "?" (NaN) and null add 0.
  expect(opportunityCount({ counts: JSON.parse('{"cheaper":100,"same":"30","unknown":"?","new":null}') })).toBe(130);
});

test('a person with another role is another identity, with another username the same', () => {
  const one = { id: '7', user_number: '100268', username: 'mei', role: 'owner' } as const;
  // The server may send ids as numbers where the page holds text; both are compared as text.
  expect(sameCurrentIdentity(one, JSON.parse('{"id":7,"user_number":100268,"username":"mei","role":"owner"}'))).toBe(
    true,
  );
  expect(sameCurrentIdentity(one, { ...one, role: 'member' })).toBe(false);
  expect(
    sameCurrentIdentity(one, JSON.parse('{"id":"7","user_number":"100268","username":"meimei","role":"owner"}')),
  ).toBe(true);
  // Two absent records are no match, or nobody would count as the same person as nobody.
  expect(sameCurrentIdentity(null, null)).toBe(false);
});
