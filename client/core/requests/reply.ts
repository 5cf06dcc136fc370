import type { User } from '../../../contract/core';
import { connectionErrorText, localizeConnectionError } from '../connection-errors';
import { isAndroidInquiryClient } from '../host/mode';
import { isRecord } from '../json-record';
import { capabilityPresentation } from '../rights/capabilities';
import { services } from '../services';
import { identityReply } from '../sessions/request-paths';
import { type AuthorizedCall, recordCatalogRead } from './call';
import { readList } from './long-list';
import { unreadableReply } from './refusals';
import { heardByPieces, isLargeReply, untilSilence } from './silence';

/** The reply's JSON; with a callback also its size in bytes. */
export async function readBackupJsonResponse(reply: Response, onBytes?: (bytes: number) => void): Promise<unknown> {
  if (!onBytes) return reply.json();
  const text = await reply.text();
  try {
    onBytes(new TextEncoder().encode(text).length);
  } catch {
    // counting must not cost the reply
  }
  return JSON.parse(text);
}

export function reportServerTiming({ trace }: AuthorizedCall, body: unknown): void {
  if (isRecord(body) && body.server_timing) trace?.server?.(body.server_timing);
}

/** The line broke under the reply. */
export class CutOffReply extends Error {
  override readonly name = 'NetworkError';
  constructor(cause: unknown) {
    // Each browser has its own words for it, which nobody else knows.
    super(connectionErrorText('Failed to fetch'), { cause });
  }
}

/** Why the body of a reply couldn't be read, in words for the user. */
export function unreadable(error: unknown): unknown {
  if (error instanceof SyntaxError) return unreadableReply(error);
  return error instanceof TypeError ? new CutOffReply(error) : localizeConnectionError(error);
}

function readBody({ kind, options }: AuthorizedCall, reply: Response): Promise<unknown> {
  if (kind.isLongRead) return readList(heardByPieces(reply));
  const read = (heard: Response) => readBackupJsonResponse(heard, options.onBackupResponseBytes);
  return isLargeReply(reply) ? read(heardByPieces(reply)) : untilSilence(read(reply));
}

async function readJson(call: AuthorizedCall, reply: Response): Promise<unknown> {
  try {
    const body = await readBody(call, reply);
    reportServerTiming(call, body);
    recordCatalogRead(call, null);
    return body;
  } catch (error) {
    const failure = unreadable(error);
    if (!(failure instanceof CutOffReply)) recordCatalogRead(call, failure);
    throw failure;
  }
}

function isUser(value: unknown): value is Partial<User> {
  return isRecord(value);
}

/** The signed-in user as the page shows it, wherever a reply names it. */
function presentIdentity(path: string, body: unknown): unknown {
  const place = identityReply(path);
  if (place === 'record' && isUser(body)) return capabilityPresentation(body);
  if (place !== 'field' || !isRecord(body)) return body;
  return { ...body, current_user: capabilityPresentation(isUser(body.current_user) ? body.current_user : null) };
}

/** Keeps what the reply says of the user for working offline. On the phone the user doesn't wait for that. */
async function rememberForOffline({ path, backupContext }: AuthorizedCall, body: unknown): Promise<void> {
  const isCurrent = () => services.databaseBackupApiContextCurrent(backupContext);
  const remembered = window.LumatraOffline?.rememberAuthenticatedData(path, body, { isCurrent }).catch(() => false);
  if (!isAndroidInquiryClient() || !navigator.onLine) await remembered;
}

/** The decoded reply; null without a body, and the reply itself when it is a file. */
export async function readReply(call: AuthorizedCall, reply: Response): Promise<unknown> {
  if (reply.status === 204) return null;
  if (!reply.headers.get('Content-Type')?.includes('json')) {
    // A café's network may answer with its own page. That names nobody, and must not sign the user out as another one.
    if (identityReply(call.path)) throw unreadableReply();
    return heardByPieces(reply);
  }
  if (call.options.connectionDetection && call.options.signal?.aborted) {
    throw new DOMException('连接检查已结束', 'AbortError');
  }
  const body = presentIdentity(call.path, await readJson(call, reply));
  // A report of another time than the one that was asked for must not be shown as it.
  window.VarnoSalesMinuteRange?.verify(call.path, body);
  call.trace?.phase('处理数据');
  await rememberForOffline(call, body);
  return body;
}
