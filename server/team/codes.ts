import { createHmac } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { ActivationState, OneTimeCode } from '../../contract/people';
import type { Id } from '../../contract/values';
import { keptKey } from '../database/sealed-secret';
import { conflict, notAllowed } from '../requests/errors';
import type { Fields } from '../requests/input';
import { endSessionsOf } from '../staff/sessions';
import { mayLetIn, requireChange, type TeamManager } from './managers';
import { type Person, requirePerson } from './people';

/** The first opens a device to a new person, the other to one who has forgotten her password or lost her phone. */
export type CodePurpose = 'activation' | 'reset';

const validMs: Record<CodePurpose, number> = { activation: 24 * 3_600_000, reset: 3_600_000 };

interface CodeRow {
  state: OneTimeCode['state'];
  expires_at: number;
}

/** The same request gets the same code, as long as it is good; a new one ends the older. */
export function issueCode(
  db: Database,
  manager: TeamManager,
  id: Id,
  { purpose, fields }: { purpose: CodePurpose; fields: Fields },
  now: number,
): OneTimeCode {
  const person = requirePerson(db, id);
  requireChange(manager, person);
  if (!mayLetIn(manager, person)) throw notAllowed('此人员的权限比您多，请由店主生成。');
  const account = person.login_account;
  if (!account) throw conflict('此账号没有登录编码，不能生成授权码。', 'NO_ACCOUNT');
  const requestId = fields.text('request_id', { max: 100 });
  const code = codeOf(db, person.id, purpose, requestId);
  const issue = db.transaction((): CodeRow => {
    const known = db
      .prepare<[Id, CodePurpose, string], CodeRow>(
        'SELECT state, expires_at FROM staff_codes WHERE person_id = ? AND purpose = ? AND request_id = ?',
      )
      .get(person.id, purpose, requestId);
    if (known) return known;
    if (purpose === 'activation' && person.activated_at !== null)
      return { state: 'activated', expires_at: person.activated_at };
    refuseNow(person, purpose);
    revokeCodes(db, person.id);
    // Whoever has found the phone that she lost works with it no longer; she herself needs a new password anyway.
    endSessionsOf(db, person.id);
    const expires_at = now + validMs[purpose];
    db.prepare(
      'INSERT INTO staff_codes (person_id, purpose, request_id, code_hash, expires_at) VALUES (?, ?, ?, ?, ?)',
    ).run(person.id, purpose, requestId, hashOf(db, code), expires_at);
    return { state: 'issued', expires_at };
  });
  const { state, expires_at } = issue.immediate();
  const present = state === 'issued' && expires_at <= now ? 'expired' : state;
  return { account, state: present, code: present === 'issued' ? code : '', expires_at: Math.floor(expires_at / 1000) };
}

/** Whether somebody who hasn't begun yet has a code in her hands: the next one ends it. */
export function stateBeforeActivation(db: Database, personId: Id, now: number): ActivationState {
  const newest = db
    .prepare<[Id], CodeRow>(
      `SELECT state, expires_at FROM staff_codes WHERE person_id = ? AND purpose = 'activation'
       ORDER BY expires_at DESC, state = 'issued' DESC LIMIT 1`,
    )
    .get(personId);
  if (!newest) return 'not_activated';
  return newest.state === 'issued' && newest.expires_at <= now ? 'expired' : newest.state;
}

function refuseNow(person: Person, purpose: CodePurpose): void {
  if (person.status !== 'active') throw conflict('此账号已停用，请先重新启用。', 'DISABLED');
  if (purpose === 'reset' && person.activated_at === null)
    throw conflict('此账号还没有激活，请生成授权码。', 'NOT_ACTIVATED');
}

/** Uses the code up. False for one that is wrong, too old, replaced or used already. */
export function redeemCode(db: Database, personId: Id, purpose: CodePurpose, code: string, now: number): boolean {
  const { changes } = db
    .prepare(
      `UPDATE staff_codes SET state = 'activated'
       WHERE person_id = ? AND purpose = ? AND code_hash = ? AND state = 'issued' AND expires_at > ?`,
    )
    .run(personId, purpose, hashOf(db, code), now);
  return changes > 0;
}

export function revokeCodes(db: Database, personId: Id): void {
  db.prepare("UPDATE staff_codes SET state = 'revoked' WHERE person_id = ? AND state = 'issued'").run(personId);
}

/** Without those that are misread: 0 and O, 1 and I. */
const letters = 'ABCDEFGHJKLMNPQRSTUVWXYZ';

/** Reckoned anew each time, so that it is written down nowhere. */
function codeOf(db: Database, ...request: [Id, CodePurpose, string]): string {
  let rest = hmac(db, JSON.stringify(request)).readUIntBE(0, 6);
  const next = (choices: number): number => {
    const chosen = rest % choices;
    rest = Math.floor(rest / choices);
    return chosen;
  };
  const word = Array.from({ length: 4 }, () => letters.charAt(next(letters.length))).join('');
  return word + String(next(10_000)).padStart(4, '0');
}

/** There are too few codes for a plain digest to hide one. */
const hashOf = (db: Database, code: string): string => hmac(db, code.toUpperCase()).toString('hex');

const hmac = (db: Database, text: string): Buffer =>
  createHmac('sha256', keptKey(db, 'staff_code_key')).update(text).digest();
