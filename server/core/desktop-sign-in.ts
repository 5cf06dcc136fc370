import { createHmac, randomBytes } from 'node:crypto';
import type { Id } from '../../contract/values';
import { newToken } from './passwords';

export const nextPages = ['/app', '/database-setup'] as const;
export type NextPage = (typeof nextPages)[number];

interface Authorization {
  challenge: string;
  accountId: Id;
  expiresAt: number;
}

export const lastsMs = 10 * 60_000;

/**
 * How the store's computer signs a person in: it sends him to the product's login page with a challenge, and gets back
 * a code that can be used once, together with the state that the challenge was made for. Only the browser that began can end it:
 * nobody has another one sign in as himself.
 */
export class DesktopSignIn {
  /** Ties a challenge to its state, so that nothing need be kept of the strangers who begin and never come back. */
  private readonly key = randomBytes(32);
  /** Oldest first. */
  private readonly authorizations = new Map<string, Authorization>();

  constructor(private readonly now: () => number) {}

  /** `browser` is a secret that this browser alone has. */
  begin(next: NextPage, browser: string): { state: string; challenge: string } {
    const state = [newToken(), this.now() + lastsMs, nextPages.indexOf(next)].join('.');
    return { state, challenge: this.challengeOf(state, browser) };
  }

  authorize(challenge: string, accountId: Id): string {
    this.dropExpired();
    const code = newToken();
    this.authorizations.set(code, { challenge, accountId, expiresAt: this.now() + lastsMs });
    return code;
  }

  /** Who was authorized and where he wanted to go, when the answer belongs to an attempt of this computer. */
  finish(state: string, code: string, browser: string): { accountId: Id; next: NextPage } | undefined {
    this.dropExpired();
    const authorization = this.authorizations.get(code);
    this.authorizations.delete(code);
    const [, expiresAt, page] = state.split('.').map(Number);
    const next = nextPages[page ?? -1];
    if (!next || !expiresAt || expiresAt <= this.now()) return undefined;
    if (authorization?.challenge !== this.challengeOf(state, browser)) return undefined;
    return { accountId: authorization.accountId, next };
  }

  private challengeOf(state: string, browser: string): string {
    return createHmac('sha256', this.key)
      .update(JSON.stringify([state, browser]))
      .digest('base64url');
  }

  private dropExpired(): void {
    for (const [code, { expiresAt }] of this.authorizations) {
      if (expiresAt > this.now()) return;
      this.authorizations.delete(code);
    }
  }
}
