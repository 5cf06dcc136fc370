import type { Id } from '../../contract/values';
import { digits } from '../core/passwords';

interface OpenCode {
  code: string;
  expiresAt: number;
  claimedBy?: Id;
}

const lastsMs = 5 * 60_000;

/** The code that the store's computer shows to whoever stands before it; claiming it proves just that. */
export class HostPairing {
  private open: OpenCode | undefined;

  begin(now: number): OpenCode {
    this.open = { code: digits(8), expiresAt: now + lastsMs };
    return this.open;
  }

  isPending(now: number): boolean {
    return this.open !== undefined && this.open.expiresAt > now && this.open.claimedBy === undefined;
  }

  /** True for the right code and the first account that enters it: it may not have heard the answer. */
  claim(code: string, accountId: Id, now: number): boolean {
    if (!this.open || this.open.code !== code || this.open.expiresAt <= now) return false;
    this.open.claimedBy ??= accountId;
    return this.open.claimedBy === accountId;
  }
}
