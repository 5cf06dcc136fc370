import { isIPv6 } from 'node:net';
import type { Id } from '../../contract/values';
import { tooOften } from '../requests/errors';
import { Attempts } from './attempts';

const minute = 60_000;
const day = 24 * 60 * minute;

/** Called when the attempt turns out right. */
type Right = () => void;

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

  /**
   * `account` is its id, or what was typed where there is none: a person's name and number count together. A device where
   * he has signed in before has attempts of its own, or whoever sits in the shop's network could lock all its tills out.
   */
  password(address: string, account: Id, knownDevice?: string): Right {
    const own = `${account} ${knownDevice}`;
    if (knownDevice !== undefined && this.passwords.begin(own, this.now())) return () => this.passwords.forget(own);
    return this.begin(this.passwords, address, account, '密码错误次数过多，请十分钟后再试。');
  }

  recoveryCode(address: string, account: Id): Right {
    return this.begin(this.recoveryCodes, address, account, '恢复码错误次数过多，请一小时后再试。');
  }

  /** Of those that the owner gives to his staff. */
  staffCode(address: string, person: Id): Right {
    return this.begin(this.staffCodes, address, person, '授权码或重置码错误次数过多，请一小时后再试。');
  }

  registration(address: string): Right {
    const network = networkOf(address);
    if (!this.networks.begin(network, this.now())) throw tooOften('操作过于频繁，请十分钟后再试。');
    if (!this.registrations.begin(network, this.now()))
      throw tooOften('今天从这个网络注册的账号太多了。请明天再试，或换一个网络，例如用手机流量。');
    return () => this.networks.takeBackOne(network);
  }

  private begin(attempts: Attempts, address: string, account: Id, refusal: string): Right {
    const network = networkOf(address);
    const key = `${network} ${account.toLowerCase()}`;
    if (!attempts.begin(key, this.now()) || !this.networks.begin(network, this.now())) throw tooOften(refusal);
    return () => {
      // Also for whoever was locked out by wrong passwords and has set a new one.
      for (const known of [this.passwords, this.recoveryCodes, this.staffCodes]) known.forget(key);
      this.networks.takeBackOne(network);
    };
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
