import { isIPv6 } from 'node:net';
import type { Id } from '../../contract/values';
import { tooOften } from '../requests/errors';
import { Attempts } from './attempts';

const minute = 60_000;
const day = 24 * 60 * minute;

/** Who tries. */
interface Stranger {
  address: string;
  /** Its id, or what was typed where there is none: a person's name and number count together. */
  account: Id;
  /**
   * One at which he has signed in before. It has attempts of its own, or whoever sits in the shop's network could lock all its
   * tills out.
   */
  knownDevice?: string | undefined;
}

/** Fails unless what was typed is right. */
type Attempt<Result> = () => Promise<Result>;

const wrongPasswords = '密码错误次数过多，请十分钟后再试。';
/** Whoever reads this may never have mistyped. */
const wrongInNetwork = '从这个网络输错密码的次数太多了。请十分钟后再试，或换一个网络，例如用手机流量。';

const refuseWith = (message: string) => async (): Promise<never> => {
  throw tooOften(message);
};

/**
 * How often people who aren't signed in may try what costs a password's long computation. Both listeners share them, or
 * the second would give as many attempts again.
 */
export class StrangerLimits {
  /** Over all names: nobody tries one password with a thousand of them, or fills the queue that others wait in. */
  private readonly networks = new Attempts({ allowed: 40, withinMs: 10 * minute });
  /** Whoever needs more accounts than a shop has people wants what each account may do, many times over. */
  private readonly registrations = new Attempts({ allowed: 20, withinMs: day });
  private readonly passwords = new Attempts({ allowed: 12, withinMs: 10 * minute });
  private readonly recoveryCodes = new Attempts({ allowed: 8, withinMs: 60 * minute });
  private readonly staffCodes = new Attempts({ allowed: 8, withinMs: 60 * minute });

  constructor(private readonly now: () => number) {}

  async password<Result>(stranger: Stranger, attempt: Attempt<Result>): Promise<Result> {
    const { account, knownDevice } = stranger;
    const anywhere = () => this.follow(this.passwords, stranger, wrongPasswords, attempt);
    if (knownDevice === undefined) return anywhere();
    const own = `${account} ${knownDevice}`;
    const result = await this.passwords.follow(own, { now: this.now, attempt, refuse: anywhere });
    this.passwords.forget(own);
    return result;
  }

  recoveryCode<Result>(stranger: Stranger, attempt: Attempt<Result>): Promise<Result> {
    return this.follow(this.recoveryCodes, stranger, '恢复码错误次数过多，请一小时后再试。', attempt);
  }

  /** Of those that the owner gives to his staff. */
  staffCode<Result>(stranger: Stranger, attempt: Attempt<Result>): Promise<Result> {
    return this.follow(this.staffCodes, stranger, '授权码或重置码错误次数过多，请一小时后再试。', attempt);
  }

  registration<Result>(address: string, attempt: Attempt<Result>): Promise<Result> {
    const network = networkOf(address);
    const register = async () => {
      if (!this.registrations.begin(network, this.now()))
        throw tooOften('今天从这个网络注册的账号太多了。请明天再试，或换一个网络，例如用手机流量。');
      return attempt();
    };
    const refuse = refuseWith('操作过于频繁，请十分钟后再试。');
    return this.networks.follow(network, { now: this.now, attempt: register, refuse });
  }

  private async follow<Result>(
    attempts: Attempts,
    { address, account }: Stranger,
    refusal: string,
    attempt: Attempt<Result>,
  ): Promise<Result> {
    const { now } = this;
    const network = networkOf(address);
    const key = `${network} ${account.toLowerCase()}`;
    const inNetwork = () => this.networks.follow(network, { now, attempt, refuse: refuseWith(wrongInNetwork) });
    const result = await attempts.follow(key, { now, attempt: inNetwork, refuse: refuseWith(refusal) });
    // Also for whoever was locked out by wrong passwords and has set a new one.
    for (const known of [this.passwords, this.recoveryCodes, this.staffCodes]) known.forget(key);
    return result;
  }
}

/** With IPv6 each customer of a provider has more addresses than can be counted; their first half is his. */
export function networkOf(address: string): string {
  const plain = address.replace(/^::ffff:(?=\d+\.)/i, '');
  if (!isIPv6(plain)) return plain;
  const [head = '', tail] = plain.split('::');
  const groups = head.split(':');
  const last = tail?.split(':') ?? [];
  const zeros = Array.from({ length: Math.max(0, 8 - groups.length - last.length) }, () => '0');
  return [...groups, ...zeros, ...last].slice(0, 4).join(':');
}
