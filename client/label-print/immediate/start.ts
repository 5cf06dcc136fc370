/*
 * Hangs the functions of immediate printing on `window`, has old records forgotten, and sends
 * marks that are still pending again every 15 seconds.
 */
import { forgetOldPrints } from '../workbench-state/stored';
import { invalidate, isAvailable, mode, preparationError, prepare, warmFonts } from './prepared';
import { failed, has, saved, start, status } from './print';
import { recordPrefix } from './records';
import { retryPending } from './save-marks';

const betweenRetriesMs = 15_000;

export function startImmediatePrint(): void {
  window.VarnoImmediateProductPrint = {
    ...{ available: isAvailable, warmFonts, prepare, mode, invalidate, error: preparationError },
    ...{ start, saved, failed, retryPending, has, status },
  };
  forgetOldPrints(
    recordPrefix,
    ({ state, saveState, markPending }) => state === 'accepted' && saveState !== 'saving' && !markPending,
  );
  // A round that overlaps a slow call sends nothing twice, as `tell` hands back the promise
  // already running for that key.
  setInterval(() => void retryPending(), betweenRetriesMs);
}
