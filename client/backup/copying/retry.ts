import { isAbortError } from '../../core/connection-errors';
import { isRecord } from '../../core/json-record';
import { errorStatus } from '../../core/requests/error';
import { transientGatewayStatuses } from '../../core/requests/transient-retry';
import type { RetryOptions } from './services';

const retries = 2;
const firstWaitMs = 800;
const networkFailure = /Failed to fetch|NetworkError|Load failed|连接请求失败|连接请求超时/;

const pause = (milliseconds: number): Promise<unknown> => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** The store's computer or the network was away for a moment. */
function isTransient(error: unknown): boolean {
  const status = errorStatus(error);
  if (isAbortError(error) || (status !== 0 && !transientGatewayStatuses.has(status))) return false;
  const { name, message }: Record<string, unknown> = isRecord(error) ? error : {};
  return status !== 0 || name === 'NetworkError' || networkFailure.test(String(message ?? ''));
}

/** Reads up to three times, each time after a longer wait. */
export async function readBackupWithRetry<T>(
  read: () => Promise<T>,
  { onRetry, wait = pause }: RetryOptions = {},
): Promise<T> {
  for (let retry = 1; ; retry += 1) {
    try {
      return await read();
    } catch (error) {
      if (retry > retries || !isTransient(error)) throw error;
      onRetry?.(retry);
      await wait(firstWaitMs * retry);
    }
  }
}
