/*
 * Carries out what the page asks of the app about staff sessions and sales, looking up each
 * request by its name in one table. Account, mode and token stand in a single record: `keep`
 * changes it, and `askServer` takes the token from it for each request. Signing in and activating
 * both end on the staff page, once the server is known to have it.
 */
import type { HostPort } from '../client/core/host/bridges';
import { openPort } from './port';
import { readRecord, writeRecord } from './records';
import { listSales, releaseSale, saveSale, takeOverSales } from './sale-ledger';

/** Who of the store's staff works at this device; the app keeps the session, the page never sees it. */
interface StaffIdentity {
  account: string;
  mode: 'activate' | 'restore' | 'reset';
  token: string;
}

/**
 * Serves until something is kept. Its empty token makes `askServer` leave out the `Authorization`
 * header.
 */
const nobody: StaffIdentity = { account: '', mode: 'activate', token: '' };
const identityName = 'staff';

type Operation = (payload: Record<string, unknown>) => unknown;

/**
 * Payloads come from the page unchecked, so each handler turns what it uses into text itself.
 */
const operations: Record<string, Operation> = {
  'identity.staff.sign_in': signIn,
  'identity.staff.activate': activate,
  'identity.restore': restore,
  'identity.account.select': ({ account }) => keep({ account: String(account) }),
  'identity.return': () => location.assign('/login'),
  'identity.request': ({ path, body }) => askServer(String(path), body),
  'camera.authorize': () => ({}),
  'ledger.save': ({ raw }) => saveSale(String(raw)),
  'ledger.migrate': ({ raw }) => takeOverSales(String(raw)),
  'ledger.acknowledge': ({ transaction_id }) => releaseSale(String(transaction_id)),
  'ledger.list': listSales,
};

const handshakes: readonly unknown[] = ['hello', 'invalidate'];

export function openIdentityPort(): HostPort {
  // Counts the handshakes of this port: 0 at first, 1 after the first "hello". Other requests
  // leave it as it is.
  let epoch = 0;
  return openPort(
    (request) => {
      // Must come before the lookup: the table has no entry for handshakes, and they would be
      // refused as unknown.
      if (handshakes.includes(request.operation)) {
        epoch += 1;
        return undefined;
      }
      const operation = operations[String(request.operation)];
      if (!operation) throw new Error('这个操作在演示环境里不能使用');
      // `Object` turns a missing payload into an empty object, which the handlers can take apart
      // without failing.
      return operation(Object(request.payload));
    },
    'result',
    () => ({ epoch }),
  );
}

/**
 * Fields that the change doesn't name keep their values.
 */
function keep(change: Partial<StaffIdentity>): void {
  writeRecord(identityName, { ...readRecord(identityName, nobody), ...change });
}

/**
 * Hands over account and mode but not the token.
 */
function restore(): object {
  const { account, mode } = readRecord(identityName, nobody);
  return { can_restore: true, account, mode, can_resume: false };
}

/**
 * The login has to send back the revision that the context names, so the two requests can't be
 * swapped. A refusal throws before `keep`, and the earlier identity stays.
 */
async function signIn({ account, password }: Record<string, unknown>): Promise<void> {
  const context = await askServer('/api/employee/login-context', {});
  const session = await askServer('/api/employee/login', {
    login_account: account,
    credential: password,
    login_revision: context.login_revision,
  });
  keep({ account: String(account), mode: 'restore', token: String(session.token) });
  await openStaffPage();
}

async function activate({ account, mode }: Record<string, unknown>): Promise<void> {
  // "restore" becomes "reset" and any other mode "activate"; a token from before is dropped.
  keep({ account: String(account), mode: mode === 'restore' ? 'reset' : 'activate', token: '' });
  await openStaffPage();
}

async function openStaffPage(): Promise<void> {
  // Asks for the headers alone before leaving, so a server without this page gives a message here
  // instead of an error page.
  const page = await fetch('/employee', { method: 'HEAD' });
  if (!page.ok) throw new Error('这台服务器还没有开通店内人员功能');
  location.assign('/employee');
}

async function askServer(path: string, body: unknown): Promise<Record<string, unknown>> {
  const { token } = readRecord(identityName, nobody);
  const response = await fetch(path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(token ? { Authorization: `Bearer ${token}` } : {}) },
    body: JSON.stringify(body ?? {}),
  });
  // Checked before the body is read, since a 404 need not carry JSON.
  if (response.status === 404) throw new Error('这台服务器还没有开通店内人员功能');
  const reply = await response.json();
  // `detail` may be a text or an object: a text has no `message`, so it is used itself.
  if (!response.ok) throw new Error(reply.detail?.message ?? reply.detail);
  return reply;
}
