import type { ErrorReply } from '../../contract/values';

/** A request that the server declines; the error handler sends it as it stands. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly reply: ErrorReply,
  ) {
    super(typeof reply.detail === 'string' ? reply.detail : reply.detail.message);
  }
}

type Extra = Omit<ErrorReply, 'detail' | 'code'>;

/** Refused for its content; `field` names the input that the page should mark. */
export const invalidInput = (message: string, field?: string): Refusal =>
  new Refusal(400, { detail: message, code: 'INVALID_INPUT', ...(field ? { field } : {}) });

const sessionExpired = 'LUMATRA_SESSION_EXPIRED';

export const notSignedIn = (): Refusal =>
  new Refusal(401, { detail: { message: '登录已过期，请重新登录。', code: sessionExpired }, code: sessionExpired });

/** Never for something that doesn't exist: devices wipe their copies on a 403. */
export const notAllowed = (message = '您没有进行此操作的权限。', code = 'PERMISSION_REQUIRED'): Refusal =>
  new Refusal(403, { detail: message, code });

export const notFound = (message: string): Refusal => new Refusal(404, { detail: message });

/** The text must not speak of the connection, else devices take the conflict for a network failure. */
export const conflict = (message: string, code = 'VERSION_CONFLICT', extra: Extra = {}): Refusal =>
  new Refusal(409, { detail: message, code, ...extra });

export const tooOften = (message: string): Refusal => new Refusal(429, { detail: message, code: 'TOO_MANY_REQUESTS' });

export const notReady = (message: string, status: 502 | 503 | 504 = 503): Refusal =>
  new Refusal(status, { detail: message });
