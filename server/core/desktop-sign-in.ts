import { createHash } from 'node:crypto';
import type { Id } from '../../contract/values';
import { newToken } from './passwords';

export type NextPage = '/app' | '/database-setup';

interface Attempt {
  verifier: string;
  next: NextPage;
  expiresAt: number;
}

interface Authorization {
  challenge: string;
  accountId: Id;
  expiresAt: number;
}

const lastsMs = 10 * 60_000;

/**
 * How the store's computer signs a person in: it sends him to the product's login page with a challenge, and gets back
 * a code that only the holder of the challenge's secret can use, once.
 */
export class DesktopSignIn {
  private readonly attempts = new Map<string, Attempt>();
  private readonly authorizations = new Map<string, Authorization>();

  constructor(private readonly now: () => number) {}

  begin(next: NextPage): { state: string; challenge: string } {
    this.dropExpired();
    const state = newToken();
    const verifier = newToken();
    this.attempts.set(state, { verifier, next, expiresAt: this.now() + lastsMs });
    return { state, challenge: digest(verifier) };
  }

  authorize(challenge: string, accountId: Id): string {
    this.dropExpired();
    const code = newToken();
    this.authorizations.set(code, { challenge, accountId, expiresAt: this.now() + lastsMs });
    return code;
  }

  /** Who was authorized and where he wanted to go, when the answer belongs to an attempt of this computer. */
  finish(state: string, code: string): { accountId: Id; next: NextPage } | undefined {
    this.dropExpired();
    const attempt = this.attempts.get(state);
    const authorization = this.authorizations.get(code);
    this.attempts.delete(state);
    this.authorizations.delete(code);
    if (!attempt || authorization?.challenge !== digest(attempt.verifier)) return undefined;
    return { accountId: authorization.accountId, next: attempt.next };
  }

  private dropExpired(): void {
    for (const known of [this.attempts, this.authorizations])
      for (const [key, { expiresAt }] of known) if (expiresAt <= this.now()) known.delete(key);
  }
}

const digest = (verifier: string): string => createHash('sha256').update(verifier).digest('base64url');
