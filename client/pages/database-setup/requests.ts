import { csrfCookie, headers } from '../../../contract/core';
import { type SetupStatus, setupTokenHeader, storeHostPaths } from '../../../contract/store-host';
import { isRecord } from '../../core/json-record';
import { fetchDespiteSilence, longestSilence } from '../../core/requests/silence';
import { cookieValue } from '../../core/sessions/cookie-value';
import { pageRequestFragment } from '../../core/sign-in/page-request';
import { departure, page } from './page';

const signInAddress = '/login?next=database-setup';
/** The computer's service was started anew and has made another token. */
const tokenRefused = 'SETUP_TOKEN_REQUIRED';

/** Its message is meant for the user. */
export class SetupError extends Error {
  readonly code: string;
  constructor(message: string, code = '') {
    super(message);
    this.code = code;
  }
}

export const unreachable = (): SetupError => new SetupError('正在连接柏砚，请稍后重试。');
export const setupAddress = (path: string): string => storeHostPaths.setup + path;

export function setupHeaders(): Record<string, string> {
  return { [setupTokenHeader]: page.status?.setup_token ?? '', [headers.csrf]: cookieValue(csrfCookie) };
}

export function leaveToSignIn(): SetupError {
  departure.replace(signInAddress + pageRequestFragment('choice'));
  return new SetupError('正在打开登录页面…');
}

/** What a refusal says: its words and, where there is one, the code that tells it from others. */
export function refusalOf(reply: unknown, fallback = '操作没有完成，请重试。'): SetupError {
  const { detail, code } = isRecord(reply) ? reply : {};
  const { message, code: ownCode } = isRecord(detail) ? detail : { message: detail };
  const text = typeof message === 'string' ? message : '';
  return new SetupError(text || fallback, String(ownCode ?? code ?? ''));
}

/** A look must have an end; work may take as long as it takes. */
function ask(path: string, body?: object): Promise<Response> {
  const [address, request] = [setupAddress(path), { cache: 'no-store' } as const];
  if (!body) return fetchDespiteSilence(address, request, longestSilence({}), true);
  const sent = { ...setupHeaders(), 'Content-Type': 'application/json' };
  return fetch(address, { ...request, method: 'POST', headers: sent, body: JSON.stringify(body) });
}

async function send<T>(path: string, body?: object): Promise<T> {
  let response: Response;
  try {
    response = await ask(path, body);
  } catch {
    throw unreachable();
  }
  if (response.status === 401) throw leaveToSignIn();
  let reply: T;
  try {
    reply = await response.json();
  } catch {
    throw new SetupError('柏砚的回复没有读取完整，请重试。');
  }
  if (!response.ok) throw refusalOf(reply);
  return reply;
}

/** Sends once more when the computer was started anew meanwhile; what was refused for its token has done nothing. */
export async function withFreshToken<T>(attempt: () => Promise<T>): Promise<T> {
  try {
    return await attempt();
  } catch (error) {
    if (!(error instanceof SetupError) || error.code !== tokenRefused) throw error;
    await readStatus();
    return attempt();
  }
}

/** A request with a body writes. */
export function setupRequest<T>(path: string, body?: object): Promise<T> {
  return withFreshToken(() => send<T>(path, body));
}

export async function readStatus(): Promise<SetupStatus> {
  const status = await send<SetupStatus>('status');
  page.status = status;
  return status;
}
