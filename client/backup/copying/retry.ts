import { isAbortError, isConnectionFailure } from '../../core/connection-errors';
import { errorStatus } from '../../core/requests/error';
import { transientGatewayStatuses } from '../../core/requests/transient-retry';
import type { RetryOptions } from './services';

const retries = 2;
const firstWaitMs = 800;

const pause = (milliseconds: number): Promise<unknown> => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** The store's computer or the network was away for a moment. */
function isTransient(error: unknown): boolean {
  const status = errorStatus(error);
  return status === 0 ? isConnectionFailure(error) : transientGatewayStatuses.has(status) && !isAbortError(error);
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
