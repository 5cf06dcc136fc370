/*
 * Tests how one-time codes are issued, redeemed, expire and are revoked, against a real schema in
 * memory. Each test gets a new database with one shop, its owner as manager and one stocker who
 * hasn't activated her account. The time is handed to the functions as a number, so a day passes
 * without waiting, and the same `request_id` stands for the same question asked again.
 */
import { beforeEach, expect, test } from 'vitest';
import { featurePermissions, type OneTimeCode } from '../../contract/people';
import { openAccountDatabase } from '../database/files/schema';
import { findResource } from '../database/grants';
import { Fields } from '../requests/input';
import { saveStatus } from './changes';
import { type CodePurpose, issueCode, redeemCode, stateBeforeActivation } from './codes';
import { addPerson } from './creation';
import type { TeamManager } from './managers';

const hour = 3_600_000;
const start = Date.parse('2026-09-07T12:00:00Z');

let db: ReturnType<typeof openAccountDatabase>;
let owner: TeamManager;
let id: string;
beforeEach(() => {
  db = openAccountDatabase(':memory:');
  db.exec(
    `INSERT INTO resources (id, store_id, name, shop_name, database_name, database_fingerprint, computer_name,
       created_at, updated_at) VALUES ('shop', 'store', '', '', '', '', '', 0, 0)`,
  );
  const resource = findResource(db, 'shop');
  if (!resource) throw new Error('There is no shop.');
  owner = { resource, rank: 'owner', personId: null, permissions: featurePermissions };
  const person = { display_name: 'Ana', device_name: 'A', fields: {}, permissions: [], policy: null };
  id = addPerson(db, 'shop', { ...person, object_type: 'person', job_key: 'stocker' }, start).id;
});

const activate = () => db.prepare('UPDATE people SET activated_at = ?').run(start);

function issue(request_id: string, purpose: CodePurpose = 'activation', now = start): OneTimeCode {
  return issueCode(db, owner, id, { purpose, fields: new Fields({ request_id }) }, now);
}

test('the same question gets the same code, which is written down nowhere', () => {
  const first = issue('a');
  expect(first).toMatchObject({ state: 'issued', code: expect.stringMatching(/^[A-Z]{4}\d{4}$/) });
  // An hour later the answer is equal in full, `expires_at` included: asking again doesn't prolong
  // the code, which still ends 24 hours after `start`.
  expect(issue('a', 'activation', start + hour)).toEqual(first);
  expect(JSON.stringify(db.prepare('SELECT * FROM staff_codes').all())).not.toContain(first.code);
});

test.each<[string, CodePurpose, number, boolean]>([
  ['a new code', 'activation', 23 * hour, true],
  ['a day-old code', 'activation', 24 * hour, false],
  ['a new reset code', 'reset', hour - 1, true],
  ['an hour-old reset code', 'reset', hour, false],
])('%s lets in once at most', (_title, purpose, age, expected) => {
  // A reset code is refused for somebody who has never been activated.
  if (purpose === 'reset') activate();
  const { code } = issue('a', purpose);
  const other = purpose === 'reset' ? 'activation' : 'reset';
  // The right code for the wrong purpose fails and must not use the code up, or the next line
  // would fail too.
  expect(redeemCode(db, id, other, code, start + age)).toBe(false);
  // A code is good only while its end lies after now: a reset code works one millisecond before
  // the hour is over and not at the full hour.
  expect(redeemCode(db, id, purpose, code, start + age)).toBe(expected);
  expect(redeemCode(db, id, purpose, code, start + age)).toBe(false);
  // The row of an expired code still says `issued`; `expired` is worked out from the time when it
  // is read. In neither case is the code itself given out again.
  expect(issue('a', purpose, start + age)).toMatchObject({ state: expected ? 'activated' : 'expired', code: '' });
});

test.each<[string, () => void]>([
  ['a newer code', () => issue('b')],
  ['her dismissal', () => saveStatus(db, owner, id, new Fields({ status: 'disabled' }))],
])('%s ends the older one', (_title, happens) => {
  const { code } = issue('a');
  happens();
  expect(redeemCode(db, id, 'activation', code, start)).toBe(false);
  // The known request is answered before the person's status is looked at, so this gives `revoked`
  // even for a disabled person instead of throwing.
  expect(issue('a').state).toBe('revoked');
});

test('whoever looks at the person again learns that a code is on its way', () => {
  const stateAfter = (age: number) => stateBeforeActivation(db, id, start + age);
  expect(stateAfter(0)).toBe('not_activated');
  issue('a');
  // Revokes the first code but ends at the same moment, since both were issued at `start`. The
  // newest is then found by preferring the row that is still `issued`.
  issue('b');
  expect([stateAfter(23 * hour), stateAfter(24 * hour)]).toEqual(['issued', 'expired']);
  saveStatus(db, owner, id, new Fields({ status: 'disabled' }));
  // Dismissal has revoked the last code as well, so no issued row is left to be preferred, though
  // by time alone the code would still be good.
  expect(stateAfter(0)).toBe('revoked');
});
