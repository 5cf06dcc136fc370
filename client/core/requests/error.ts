import { savingCodes } from '../../../contract/saving';
import type { KnownRefusal } from '../../../contract/values';
import { connectionErrorText } from '../connection-errors';
import { isRecord } from '../json-record';

function text(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

/** What a refused reply says. */
export interface Refusal {
  message: string;
  code: string;
  /** The refused input. */
  field?: string;
  conflict?: unknown;
  /** The refusal's own record, such as the unfinished task it names. */
  detail?: Record<string, unknown>;
}

/** Reads the body of a refused reply; a text that is missing leaves the given one. */
export function readRefusal(body: unknown, message: string): Refusal {
  const reply = isRecord(body) ? body : {};
  const detail = isRecord(reply.detail) ? reply.detail : null;
  return {
    message: text(detail?.message) || text(reply.detail) || message,
    code: text(detail?.code) || text(reply.code),
    ...(reply.field === undefined ? {} : { field: text(reply.field) }),
    ...(reply.conflict === undefined ? {} : { conflict: reply.conflict }),
    ...(detail ? { detail } : {}),
  };
}

/** A request that was refused, by the server or before it was sent. The message is fit to be shown. */
export class ApiError extends Error {
  override readonly name = 'ApiError';
  readonly status: number;
  readonly code?: string;
  readonly field?: string;
  readonly conflict?: unknown;
  readonly detail?: Record<string, unknown>;

  constructor(status: number, refusal: Partial<Refusal> & { message: string }) {
    super(connectionErrorText(refusal.message));
    this.status = status;
    if (refusal.code) this.code = refusal.code;
    if (refusal.field !== undefined) this.field = refusal.field;
    if (refusal.conflict !== undefined) this.conflict = refusal.conflict;
    if (refusal.detail !== undefined) this.detail = refusal.detail;
  }
}

/** The HTTP status of any failure; 0 when there was no reply at all. */
export function errorStatus(error: unknown): number {
  return isRecord(error) && typeof error.status === 'number' ? error.status : 0;
}

/** What the server calls its refusal; empty for all other failures. */
export const errorCode = (error: unknown): string => (isRecord(error) ? text(error.code) : '');

/** Somebody else has changed it since it was read. */
export const isOutdated = (error: unknown): boolean => errorCode(error) === savingCodes.versionConflict;

export const isRefusedAs = (error: unknown, { code, texts }: KnownRefusal): boolean =>
  errorCode(error) === code || texts.some((text) => errorMessage(error).includes(text));

/** Nothing came back, or only word from somewhere on the way: what was to be changed may be changed all the same. */
export const isUnanswered = (error: unknown): boolean => errorStatus(error) === 0 || errorStatus(error) >= 500;

/** What any failure says. */
export const errorMessage = (error: unknown): string =>
  isRecord(error) && typeof error.message === 'string' ? error.message : String(error ?? '');
