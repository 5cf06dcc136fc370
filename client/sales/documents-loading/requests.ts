import type { ApiOptions } from '../../core/requests/options';

const patienceMs = 20_000;

/** A report is asked for once, and given up when it takes too long. */
export const reportOptions = (signal: AbortSignal): ApiOptions => ({
  preserveDatabaseSessionOnForbidden: true,
  transientRetry: false,
  signal: AbortSignal.any([signal, AbortSignal.timeout(patienceMs)]),
});
