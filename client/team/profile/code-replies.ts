import type { OneTimeCode } from '../../../contract/people';

export type EndedState = Exclude<OneTimeCode['state'], 'issued'>;

export interface ActiveCode {
  readonly code: string;
  /** Milliseconds. */
  readonly expiresAt: number;
}

export type CodeOutcome = ActiveCode | { readonly ended: EndedState };

const endedStates: ReadonlySet<string> = new Set<EndedState>(['expired', 'revoked', 'claiming', 'activated']);
export const isEnded = (state: string | undefined): state is EndedState => endedStates.has(state ?? '');

/** The page where codes are typed in takes no others. */
const codeForm = /^[A-Z]{4}\d{4}$/i;

/** What became of a request for a code; null when the reply doesn't tell, or tells of another account. */
export function readCode(reply: Partial<OneTimeCode> | null, account: string, now: number): CodeOutcome | null {
  const { state, code = '', expires_at = 0 } = reply ?? {};
  if (!account || reply?.account !== account) return null;
  if (isEnded(state)) return { ended: state };
  const expiresAt = expires_at * 1000;
  const isValid = Number.isInteger(expires_at) && !Number.isNaN(new Date(expiresAt).getTime()) && expiresAt > now;
  return state === 'issued' && codeForm.test(code) && isValid ? { code, expiresAt } : null;
}

/**
 * Asks for codes. As long as the outcome of a request is unknown, the next press repeats it, so that the server can answer
 * with the same code in place of one that ends the first.
 */
export function createCodeRequest(
  ask: (requestId: string) => Promise<Partial<OneTimeCode> | null>,
  newRequestId: () => string,
  unconfirmed: string,
): (account: string) => Promise<CodeOutcome> {
  let requestId = '';
  return async (account) => {
    requestId ||= newRequestId();
    const outcome = readCode(await ask(requestId), account, Date.now());
    if (!outcome) throw new Error(unconfirmed);
    requestId = '';
    return outcome;
  };
}
