import { csrfCookie, headers as headerNames } from '../../../contract/core';
import { type TeamRelayRequest, teamPaths } from '../../../contract/team';
import { localizeConnectionError } from '../../core/connection-errors';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { ApiError, readRefusal } from '../../core/requests/error';
import { withDoubt } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { cookieValue } from '../../core/sessions/cookie-value';
import { state } from '../../core/state';

/** A line that dies without a word must not hold the page. */
const limitMs = 20_000;

/**
 * Asks about the people of the chosen store: a read when there is no body. The phone has the server pass the question
 * on; elsewhere it goes out directly, and a refusal here says nothing about the page's connection to its database.
 */
export async function teamPeopleApi<Reply = unknown>(
  path: string,
  body?: unknown,
  signal?: AbortSignal,
): Promise<Reply> {
  const limit = AbortSignal.timeout(limitMs);
  const options = {
    cache: 'no-store',
    redirect: 'error',
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
  } as const;
  const explain = (error: unknown): never => {
    throw body === undefined ? localizeConnectionError(error) : withDoubt(error);
  };
  if (isAndroidFullCatalogMode()) return askThroughRelay<Reply>(path, body, options).catch(explain);
  const reply = await fetch(path, {
    ...options,
    method: body === undefined ? 'GET' : 'POST',
    headers: { 'Content-Type': 'application/json', [headerNames.csrf]: cookieValue(csrfCookie), ...sessionHeaders() },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  }).catch(explain);
  const answer: unknown = await reply.json().catch(() => null);
  if (!reply.ok) throw new ApiError(reply.status, readRefusal(answer, '门店没有接受这次请求，请稍后再试。'));
  if (answer === null && reply.status !== 204) throw noAnswer();
  // The contract says what each path answers.
  return answer as Reply;
}

const noAnswer = (): Error => new Error('没有收到完整的答复，请重试。');

async function askThroughRelay<Reply>(
  path: string,
  body: unknown,
  options: Parameters<typeof services.api>[1],
): Promise<Reply> {
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  if (!resource) throw new Error('请先选择已授权的门店。');
  const question = { resource_id: String(resource.id), path, data: body ?? null } as TeamRelayRequest;
  const answer = await services.api<Reply>(teamPaths.relay, {
    ...options,
    method: 'POST',
    json: question,
    connectionDetection: true,
    changesNothing: body === undefined,
  });
  // The team sends no files: this is the page of a network that wants a sign-in of its own.
  if (answer instanceof Response) throw noAnswer();
  return answer;
}

/** Whoever works in somebody else's database shows that its owner let him in. */
function sessionHeaders(): Record<string, string> {
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const session = state.databaseAccessSession;
  if (!resource || resource.is_owner || String(session?.resource_id ?? '') !== String(resource.id)) return {};
  return {
    [headerNames.databaseAccess]: session?.access_token ?? '',
    [headerNames.databaseResource]: String(resource.id),
  };
}
