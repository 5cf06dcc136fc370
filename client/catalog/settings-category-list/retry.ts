import { services } from '../../core/services';

const waits = [3000, 7000, 12_000];
let scheduled: ReturnType<typeof setTimeout> | undefined;

export const cancelCatalogFoundationRetry = (): void => clearTimeout(scheduled);

/** After a broken connection the list is read again by itself, three times at most. Answers what to say about it. */
export function scheduleCatalogFoundationRetry(
  error: unknown,
  attempt: number,
  isWanted: () => boolean,
  retry: (attempt: number) => unknown,
): string {
  const wait = waits[attempt];
  if (wait === undefined || !services.androidCatalogConnectionFailure(error)) return '';
  cancelCatalogFoundationRetry();
  scheduled = setTimeout(() => isWanted() && retry(attempt + 1), wait);
  return `（${wait / 1000} 秒后自动重试，第 ${attempt + 1}/${waits.length} 次）`;
}
