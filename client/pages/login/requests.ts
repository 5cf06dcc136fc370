import { type AuthStatus, corePaths, csrfCookie, headers, type User } from '../../../contract/core';
import { isTimeOut } from '../../core/connection-errors';
import { ApiError } from '../../core/requests/error';
import { type ApiOptions, withJsonBody } from '../../core/requests/options';
import { fetchDespiteSilence, longestSilence, untilSilence } from '../../core/requests/silence';
import { cookieValue } from '../../core/sessions/cookie-value';
import { applyCaptchaSettings, captcha, loadTurnstile, resetTurnstile } from './captcha';
import { authFailureMessage } from './failure-text';
import { addressParameter, employeeIdentifier, page } from './page';

const networkFailure = 'NETWORK_FAILURE';
/** Submissions of credentials: the captcha guards them, and a wrong belief about their outcome does harm. */
const guardedPaths: ReadonlySet<string> = new Set([
  corePaths.login,
  corePaths.setup,
  corePaths.register,
  corePaths.recoverPassword,
]);
/** They concern the browser's session and the server, whatever form the user has turned to meanwhile. */
const pathsOfNoForm: ReadonlySet<string> = new Set([corePaths.authStatus, corePaths.logout]);

type RequestOptions = Pick<ApiOptions, 'method' | 'json' | 'cache'>;

/** Every request of the login page to the server. A failure's message is meant for the user. */
export async function request<T extends object>(path: string, options: RequestOptions = {}): Promise<Partial<T>> {
  const epoch = page.authEpoch;
  ownerRequestCurrent(epoch);
  if (employeeIdentifier()) throw new Error('店内人员账号不能在这里登录或注册，请用“店内人员激活”。');
  const isGuarded = options.method?.toUpperCase() === 'POST' && guardedPaths.has(path);
  const needsToken = isGuarded && captcha.turnstileRequired;
  const json = needsToken ? withCaptchaToken(options.json) : options.json;
  try {
    const response = await send(path, { ...options, json });
    const reply = await readReply<T & AuthStatus & { detail: unknown }>(response, isGuarded);
    if (!pathsOfNoForm.has(path)) ownerRequestCurrent(epoch);
    if (!response.ok)
      throw new ApiError(response.status, { message: authFailureMessage(reply.detail, response.status) });
    return reply;
  } finally {
    // Also after a failure on the way: the server may have seen the token.
    if (needsToken && epoch === page.authEpoch) resetTurnstile();
  }
}

/** Asked once, after what has to be done before. When that has failed, whoever needs the answer next asks again. */
export function readStatus(before = Promise.resolve()): Promise<Partial<AuthStatus>> {
  page.status ??= before.then(askForStatus).catch((error: unknown) => {
    page.status = null;
    throw error;
  });
  return page.status;
}

async function askForStatus(): Promise<Partial<AuthStatus>> {
  const status = await request<AuthStatus>(corePaths.authStatus);
  const cameFromSetup = status.official_account_required && addressParameter('next') === 'database-setup';
  page.nextAfterLogin = status.next === '/database-setup' || cameFromSetup ? '/database-setup' : '/app';
  page.localStoreMode = status.is_local_store === true;
  page.setupMode = status.has_accounts === false;
  page.georefUrl = status.georef_url || page.georefUrl;
  applyCaptchaSettings(status.turnstile);
  return status;
}

/** Fails silently once the page has moved on. */
function ownerRequestCurrent(epoch: number): void {
  if (epoch !== page.authEpoch || page.mode === 'personnel' || page.employeeHandoff) {
    throw new DOMException('页面已切换，原请求的结果不再使用', 'AbortError');
  }
}

function withCaptchaToken(submission: object | undefined): object {
  if (!captcha.turnstileToken) {
    captcha.ownerVerificationStarted = true;
    loadTurnstile(captcha.turnstileSiteKey);
    throw new Error('请先完成人机安全验证');
  }
  return { ...submission, turnstile_token: captcha.turnstileToken };
}

async function send(path: string, asked: RequestOptions): Promise<Response> {
  const options = withJsonBody(asked);
  const csrf = cookieValue(csrfCookie);
  const sent = { ...options.headers, ...clientHeaders(), ...(csrf ? { [headers.csrf]: csrf } : {}) };
  const isRead = (options.method ?? 'GET') === 'GET';
  try {
    return await fetchDespiteSilence(path, { ...options, headers: sent }, longestSilence(options), isRead);
  } catch (error) {
    throw isNetworkRequestError(error) ? authNetworkError() : error;
  }
}

function clientHeaders(): Record<string, string> {
  return (
    window.LumatraPlatform?.requestHeaders() ?? {
      [headers.apiVersion]: '1',
      [headers.clientPlatform]: 'WEB',
      [headers.clientVersion]: '5.14.6',
    }
  );
}

/** Nothing, or nothing readable, counts as an empty record; but a stranger's page is no success of a submission. */
async function readReply<T>(response: Response, isGuarded: boolean): Promise<Partial<T>> {
  let text: string;
  try {
    text = await untilSilence(response.text());
  } catch {
    // The connection broke half-way: whatever the status said, the answer has not arrived.
    throw authNetworkError();
  }
  try {
    return JSON.parse(text || '{}') ?? {};
  } catch {
    if (response.ok && isGuarded) throw new Error('服务器的回复无法识别，操作可能没有完成，请稍后重试');
    return {};
  }
}

function authNetworkError(): Error {
  return Object.assign(new Error('网络连接失败，请检查网络后重试'), { code: networkFailure });
}

/** The request could not be sent or answered, as told by the browser or by us. */
export function isNetworkRequestError(error: unknown): boolean {
  return (
    error instanceof TypeError ||
    isTimeOut(error) ||
    (error instanceof Error && Reflect.get(error, 'code') === networkFailure)
  );
}

function waitForLoginRetry(milliseconds: number): Promise<void> {
  return new Promise((resolve) => window.setTimeout(resolve, milliseconds));
}

const retryWaits = [300, 900];

/** The user whom the server now knows; a phone that has just changed networks gets three attempts. */
export async function currentUserAfterLogin(attempt = 0): Promise<Partial<User>> {
  try {
    return await request<User>(corePaths.me, { cache: 'no-store' });
  } catch (error) {
    const wait = retryWaits[attempt];
    if (wait === undefined || !isNetworkRequestError(error)) throw error;
    await waitForLoginRetry(wait);
    return currentUserAfterLogin(attempt + 1);
  }
}
