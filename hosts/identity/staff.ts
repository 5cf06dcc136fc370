import { randomHex } from '../../client/core/bytes';
import { errorStatus } from '../../client/core/requests/error';
import { loginDeviceIdentity } from '../../client/core/sign-in/login-device-sign-in';
import {
  type StaffDeviceReply,
  type StaffLogin,
  type StaffLoginContext,
  type StaffSession,
  staffPaths,
} from '../../contract/staff-page';
import { readRecord, removeRecord, writeRecord } from '../records';
import { askForStaff } from './server';

/** Who of the store's staff works at this device. Only the app itself knows the tokens. */
interface StaffIdentity {
  /** Ten digits; empty while nobody has named one. */
  account: string;
  mode: 'activate' | 'restore' | 'reset';
  device: Pick<StaffDeviceReply, 'device_id' | 'store_id'>;
  /** Opens the device to the person. */
  deviceToken: string;
  /** Of the live session; empty while the device is locked. */
  token: string;
}

const recordName = 'staff';
const nobody: StaffIdentity = {
  ...{ account: '', mode: 'activate', deviceToken: '', token: '' },
  device: { device_id: '', store_id: '' },
};

const known = (): StaffIdentity | null => readRecord<StaffIdentity | null>(recordName, null);
const keep = (change: Partial<StaffIdentity>): void => writeRecord(recordName, { ...(known() ?? nobody), ...change });

export const isStaffSignedIn = (): boolean => Boolean(known()?.token);

export function restore(): object {
  const { account, mode, token } = known() ?? nobody;
  return { can_restore: known() !== null, account, mode, can_resume: token !== '' };
}

export function selectAccount(account: string): void {
  keep({ account });
}

/** The login page sends someone who has no password yet, or none any more. */
export function expectPerson(account: string, isForgotten: boolean): void {
  const isKnown = known()?.deviceToken && (!account || account === known()?.account);
  if (isKnown) keep({ mode: isForgotten ? 'reset' : 'restore' });
  else writeRecord(recordName, { ...nobody, account, mode: isForgotten ? 'reset' : 'activate' });
}

/** By a code or by the person's own password; from then on the device asks for nothing but the password. */
export async function openDevice(path: string, { account, password, code }: Record<string, unknown>): Promise<object> {
  const { device_key, device_name, device_info } = await loginDeviceIdentity();
  const person = { account, password, ...(code !== undefined && { code }) };
  const { device_token, ...device } = await askForStaff<StaffDeviceReply>(path, {
    ...person,
    ...{ device_key, device_name, device_info },
  });
  keep({ account: String(account), mode: 'restore', device, deviceToken: device_token, token: '' });
  return device;
}

/** The whole way at once, for somebody who has typed her password on the login page. */
export async function signIn(typed: Record<string, unknown>): Promise<void> {
  await openDevice(staffPaths.signIn, typed);
  const { login_revision } = await ask<StaffLoginContext>(staffPaths.loginContext, {});
  const login: StaffLogin = {
    login_account: String(typed.account),
    credential: String(typed.password),
    login_revision,
  };
  await ask(staffPaths.login, login);
}

export async function resume(): Promise<object> {
  const session = await ask<StaffSession>(staffPaths.resume, {});
  return { ...known()?.device, login_context: await ask(staffPaths.loginContext, {}), session };
}

const ofDevice: readonly string[] = [staffPaths.loginContext, staffPaths.login];
const ofSession: readonly string[] = [staffPaths.login, staffPaths.resume];
/** Answered before anybody is known; the page has operations of their own for them. */
const entrances: readonly string[] = [staffPaths.activate, staffPaths.reset, staffPaths.signIn];

/** What the page asks, with the token that belongs to the question. */
export async function ask<Answer>(path: string, body: object, limitMs?: number): Promise<Answer> {
  if (!/^\/api\/employee\/[\w/-]+$/.test(path) || entrances.includes(path)) throw new Error('不能从这里发送此请求');
  const { deviceToken, token } = known() ?? nobody;
  if (path.startsWith(staffPaths.session) && path !== staffPaths.resume) leave(path.endsWith('/lock'));
  try {
    const reply = await askForStaff<Answer>(path, body, ofDevice.includes(path) ? deviceToken : token, limitMs);
    if (!ofSession.includes(path)) return reply;
    const session = reply as Answer & StaffSession;
    // A live session keeps its token; who has left meanwhile doesn't come back by it.
    if (path === staffPaths.login) keep({ token: session.token });
    // The page only asks whether there is one: what it gets opens nothing.
    return { ...session, token: randomHex() };
  } catch (error) {
    // Over, or another device's: the password is asked for again.
    if (errorStatus(error) === 401 && known()?.token === token) keep({ token: '' });
    throw error;
  }
}

/** Whatever becomes of the request: without a line the server learns nothing of it, and nobody has the token any more. */
function leave(isLocked: boolean): void {
  if (isLocked) keep({ token: '' });
  else removeRecord(recordName);
}
