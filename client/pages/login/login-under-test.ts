import { vi } from 'vitest';
import { type AuthStatus, corePaths, type User } from '../../../contract/core';
import markup from './index.html?raw';
import { startLoginPage } from './login-page';

/** For page tests: what the server answers to a path, as a record, a status with a body, or a function that decides. */
export type Answer = object | Response | (() => Response | Promise<Response>);

export const user: Partial<User> = { id: '7', username: 'ANA', user_number: '100268', role: 'owner' };

const usualStatus: Partial<AuthStatus> = { authenticated: false, has_accounts: true, setup_allowed: false };

export interface LoginUnderTest {
  /** "POST /api/auth/login" and so on, in the order they were sent. */
  sent: string[];
  /** The JSON body of the newest request to a path. */
  bodyOf(path: string): Record<string, unknown>;
  headersOf(path: string): Headers;
  answer(path: string, answer: Answer): void;
  left: string[];
}

let listeners = new AbortController();

/** Puts the page up with its markup and a server that answers as scripted; waits for the first answer. */
export async function openLoginPage(
  answers: Record<string, Answer> = {},
  { address = '/login', status = {} }: { address?: string; status?: Partial<AuthStatus> } = {},
): Promise<LoginUnderTest> {
  listeners.abort();
  listeners = new AbortController();
  history.replaceState(null, '', address);
  document.body.innerHTML = markup.slice(markup.indexOf('<main'), markup.indexOf('</body>'));
  delete document.body.dataset.mode;

  const script: Record<string, Answer> = {
    [corePaths.authStatus]: { ...usualStatus, ...status },
    [corePaths.login]: { user },
    [corePaths.me]: user,
    [corePaths.logout]: { status: 'logged_out' },
    ...answers,
  };
  const requests: { path: string; options: RequestInit }[] = [];
  const sent: string[] = [];
  vi.stubGlobal('fetch', async (path: string, options: RequestInit = {}) => {
    requests.push({ path, options });
    sent.push(`${options.method ?? 'GET'} ${path}`);
    const answer = script[path.split('?')[0] ?? path];
    if (typeof answer === 'function') return answer();
    if (answer instanceof Response) return answer.clone();
    return answer ? Response.json(answer) : new Response('not found', { status: 404 });
  });
  const newest = (path: string): RequestInit => requests.findLast((request) => request.path === path)?.options ?? {};
  const left: string[] = [];
  const leave = (to: string): void => {
    left.push(to);
  };
  await startLoginPage({ departure: { open: leave, replace: leave }, signal: listeners.signal });
  return {
    sent,
    left,
    bodyOf: (path) => JSON.parse(String(newest(path).body ?? '{}')),
    headersOf: (path) => new Headers(newest(path).headers),
    answer: (path, answer) => {
      script[path] = answer;
    },
  };
}

/** What the page says to the user, wherever it stands. */
export function message(): string {
  const places = document.querySelectorAll('.entry .line.error, #authDescription:is(.done, .attention), #authNotice');
  return [...places].find((place) => place.textContent && !place.closest('.hidden'))?.textContent ?? '';
}

export const refused = (status: number, detail: unknown): Response => Response.json({ detail }, { status });

/** The connection ends after the first bytes of the answer. */
export const brokenHalfWay = (): Response =>
  new Response(
    new ReadableStream({
      start(stream) {
        stream.enqueue(new TextEncoder().encode('{"user":'));
        stream.error(new TypeError('network error'));
      },
    }),
  );

export const unreachable = (): never => {
  throw new TypeError('Failed to fetch');
};
