import { ApiError, errorStatus } from '../../client/core/requests/error';
import { cookieValue } from '../../client/core/sessions/cookie-value';
import { type LabelOperation, labelRequest } from '../../client/label-print/workbench-state/routes';
import { csrfCookie, headers } from '../../contract/core';
import { staffPaths } from '../../contract/staff-page';
import type { Id } from '../../contract/values';
import { ask as askAsStaff, isStaffSignedIn } from '../identity/staff';
import { send } from '../send';
import { wait } from './waiting';

export interface Question {
  resource_id: Id;
  operation: LabelOperation;
  parameters: object;
  limitMs?: number;
}

const longestAnswerMs = 15_000;

/** There the staff's own session counts, whoever else has signed in at this phone. */
const isStaffPage = (): boolean => location.pathname === '/employee';

export const isSignedIn = (): boolean => (isStaffPage() ? isStaffSignedIn() : Boolean(cookieValue(csrfCookie)));

/** The app asks with the page's own sign-in, without the page. */
export async function askServer<Answer>({
  resource_id,
  operation,
  parameters,
  limitMs = longestAnswerMs,
}: Question): Promise<Answer> {
  if (isStaffPage()) return askAsStaff(staffPaths.labels, { operation, payload: parameters, resource_id }, limitMs);
  const { method, path, body } = labelRequest(operation, { ...parameters });
  return send(path, {
    method,
    headers: {
      ...window.LumatraPlatform?.requestHeaders(),
      [headers.csrf]: cookieValue(csrfCookie),
      [headers.databaseResource]: resource_id,
    },
    body,
    limitMs,
  });
}

/** Nobody is signed in, or somebody else: whose this is may be back tomorrow. */
export const isOtherPeople = (error: unknown): boolean => [401, 403, 404].includes(errorStatus(error));

export const isLineFailure = (error: unknown): boolean =>
  [0, 408, 425, 429].includes(errorStatus(error)) || errorStatus(error) >= 500;

const pausesMs: readonly number[] = [300, 1200];

/** For questions that may arrive twice. */
export async function askAgainIfLost<Answer>(question: Question): Promise<Answer> {
  for (const pause of pausesMs) {
    try {
      return await askServer<Answer>(question);
    } catch (error) {
      if (!isLineFailure(error)) throw error;
      await wait(pause);
    }
  }
  return askServer(question);
}

/** Fails when it is to be told later. A refusal for good is an answer, or it would wait for ever. */
export async function tellServer(question: Question): Promise<ApiError | null> {
  try {
    await askServer(question);
    return null;
  } catch (error) {
    if (error instanceof ApiError && !isLineFailure(error) && !isOtherPeople(error)) return error;
    throw error;
  }
}
