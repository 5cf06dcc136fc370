/*
 * Plays a staff member's phone against a test shop. Signing in takes two steps: entering with an
 * account and a secret gives a device token, and logging in with that token gives the session
 * token that later requests carry by default. Both tokens live on the object, so entering has to
 * succeed before logging in, and a refused step leaves the token from before as it was.
 */
import {
  type StaffDeviceReply,
  type StaffLoginContext,
  type StaffPasswordKey,
  type StaffSession,
  staffPaths,
} from '../../contract/staff-page';
import { sealed } from '../checkout/till-under-test';
import { canonicalJson } from '../requests/idempotency';
import { type Answer, demoPassword, type TestShop, Visitor } from '../shop-under-test';

/** A phone of the shop as its program asks: without cookies, with the token of whoever works there. */
export class StaffPhone {
  deviceToken = '';
  token = '';

  constructor(
    readonly url: string,
    readonly account: string,
    readonly key = `phone-${account}`,
  ) {}

  ask<Body = Record<string, unknown>>(path: string, body: object = {}, token = this.token): Promise<Answer<Body>> {
    // An empty token sends no authorization header at all, which is how the steps before login
    // ask.
    return new Visitor(this.url).post<Body>(path, body, token ? { authorization: `Bearer ${token}` } : {});
  }

  /** The first half: the device opens to the person. */
  async enter(path: string, fields: object): Promise<Answer<StaffDeviceReply>> {
    const answer = await this.ask<StaffDeviceReply>(path, { ...this.itself, ...fields }, '');
    if (answer.status === 200) this.deviceToken = answer.body.device_token;
    return answer;
  }

  /** Of the first half, as it crosses the shop's network. */
  async sealed(path: string, secrets: object): Promise<{ account: string; envelope: object }> {
    const { body: key } = await this.ask<StaffPasswordKey>(staffPaths.passwordKey, {}, '');
    const open = { ...this.itself, ticket: key.ticket };
    // The path and the open fields are bound into the seal in the same canonical form that
    // openedFields rebuilds from the request. Changing either of them afterwards keeps the
    // envelope shut.
    return { ...open, envelope: sealed(secrets, key, [path, canonicalJson(open)]) };
  }

  private get itself() {
    const device = { device_key: this.key, device_name: 'Moto G54', device_info: '设备型号：Moto G54 · 手机' };
    return { account: this.account, ...device };
  }

  async logIn(credential = demoPassword): Promise<Answer<StaffSession>> {
    const { body: context } = await this.ask<StaffLoginContext>(staffPaths.loginContext, {}, this.deviceToken);
    // The revision has to come from the context just asked for with the device token.
    const login = { login_account: this.account, credential, login_revision: context.login_revision };
    const answer = await this.ask<StaffSession>(staffPaths.login, login, this.deviceToken);
    if (answer.status === 200) this.token = answer.body.token;
    return answer;
  }
}

/** At the store's computer, unless `url` names another place. */
export async function signedInPhone(shop: TestShop, account: string, url = shop.hostUrl): Promise<StaffPhone> {
  const phone = new StaffPhone(url, account);
  await phone.enter(staffPaths.signIn, { password: demoPassword });
  const { status } = await phone.logIn();
  if (status !== 200) throw new Error(`${account} could not sign in.`);
  return phone;
}
