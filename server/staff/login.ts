/*
 * Signs a staff member in at a device that is already open to her, and ends her sessions. The
 * request's token means two things here: before the login it is the device's, which
 * `ownerOfDevice` looks up by fingerprint; afterwards it is the session's, which `resume` reads
 * through `workerOf`. `loginContext` hands out a revision of the staff list that `logIn` expects
 * back, so nobody signs in from an outdated page. Login and resumption both describe the session
 * through `sessionFor`.
 */
import type { FastifyRequest } from 'fastify';
import { type StaffLoginContext, type StaffSession, staffPaths } from '../../contract/staff-page';
import type { Id } from '../../contract/values';
import { fingerprint } from '../core/passwords';
import { findResource } from '../database/grants';
import { conflict, notSignedIn } from '../requests/errors';
import type { ServedBy } from '../shop';
import { creatableJobs, jobLabels } from '../team/jobs';
import { findPerson, type Person, peopleOf } from '../team/people';
import { recognise } from './entry';
import { isOpen, openModules } from './open-modules';
import { openedFields } from './sealed-requests';
import { beginSession, endSessionsOf, requireWelcome, tokenOf, type Worker, workerOf } from './sessions';

/** What a device that is open to one of the staff learns before she signs in. */
export function loginContext(request: FastifyRequest): StaffLoginContext {
  const { db } = request.server.shop;
  const { person } = ownerOfDevice(request);
  // The revision below is taken from this filtered list, so it also changes when somebody stops
  // being active.
  const people = peopleOf(db, person.resource_id).filter(({ status }) => status === 'active');
  return {
    role_labels: { ...jobLabels(creatableJobs), owner: '店主' },
    people: people.map(({ id, display_name, job_key }) => ({ id, display_name, role: job_key })),
    login_revision: revisionOf(people),
    store_name: findResource(db, person.resource_id)?.shop_name ?? '',
  };
}

export async function logIn(request: FastifyRequest): Promise<StaffSession> {
  const { db, now } = request.server.shop;
  const { person, device_key } = ownerOfDevice(request);
  const fields = await openedFields(request);
  const account = fields.text('login_account', { pattern: /^\d{10}$/, message: '请输入完整的十位账号。' });
  const isOwn = account === person.login_account;
  // Another account is passed on without a person, even if it exists. `recognise` then refuses it
  // like a wrong password, so a colleague's correct password doesn't work at this device.
  const claim = { account, person: isOwn ? person : undefined, ownDevice: isOwn ? device_key : undefined };
  // The result isn't needed: it throws unless the password is right, and then the person is the
  // device's owner.
  await recognise(request, claim, fields.secret('credential'));
  // Computed afresh from the database. If the owner changed a permission after the page was
  // loaded, the two differ and the page has to load the list again.
  if (fields.text('login_revision') !== loginContext(request).login_revision)
    throw conflict('本店人员的资料刚刚有变化，请再登录一次。', 'PEOPLE_CHANGED');
  return sessionFor(person, beginSession(db, person.id, now()), request.server.servedBy);
}

/** What a live session has now: the owner may have opened or closed something since. */
export const resume = (request: FastifyRequest): StaffSession =>
  sessionFor(workerOf(request).person, tokenOf(request), request.server.servedBy);

/** Locked, the device still knows her and asks for the password; otherwise it forgets her. */
export function endSession(request: FastifyRequest, { person }: Worker, isLocked: boolean): void {
  const { db } = request.server.shop;
  endSessionsOf(db, person.id);
  // The person's id is not the fingerprint of a token, so the device's old token no longer finds
  // this row. The row and its `device_key` stay, so `enterByPassword` still takes the device for
  // hers and issues a new token.
  if (!isLocked) db.prepare('UPDATE staff_devices SET token_hash = person_id WHERE person_id = ?').run(person.id);
}

function sessionFor(person: Person, token: string, servedBy: ServedBy): StaffSession {
  // What is open also depends on where the request came in, so the same person may get different
  // permissions from the server and from the store's computer. `view_products` is added for an
  // open products module, while a stored `print_labels` is left out when its module is closed.
  const hasProducts = isOpen(person, 'products', servedBy);
  const canPrint = isOpen(person, 'print_labels', servedBy);
  return {
    token,
    operator_id: person.id,
    permissions: [
      ...(hasProducts ? ['view_products'] : []),
      ...person.permissions.filter((permission) => permission !== 'print_labels' || canPrint),
    ],
    module_visibility: openModules(person, servedBy),
    workbench_enabled: hasProducts,
    supported_paths: Object.values(staffPaths),
  };
}

/** The one to whom this device is open. */
function ownerOfDevice(request: FastifyRequest): { person: Person; device_key: string } {
  const { db } = request.server.shop;
  const device = db
    .prepare<[string], { person_id: Id; device_key: string }>(
      'SELECT person_id, device_key FROM staff_devices WHERE token_hash = ?',
    )
    .get(fingerprint(tokenOf(request)));
  const person = device && findPerson(db, device.person_id);
  // An unknown token and a device whose person is gone get the same answer.
  if (!person) throw notSignedIn();
  requireWelcome(request, person);
  return { person, device_key: device.device_key };
}

/**
 * Covers names, jobs, permissions and the order of the list, but not passwords: a new password
 * leaves the revision as it was. Sixteen characters are enough, as it is merely compared for
 * equality.
 */
const revisionOf = (people: readonly Person[]): string =>
  fingerprint(
    JSON.stringify(
      people.map(({ id, display_name, job_key, permissions }) => [id, display_name, job_key, permissions]),
    ),
  ).slice(0, 16);
