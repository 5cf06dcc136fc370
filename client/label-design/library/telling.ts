/*
 * Runs some work and shows its error as a notice.
 */
import { errorMessage } from '../../core/requests/error';

/** Tells what went wrong. */
export function attempt(work: () => void): void {
  try {
    work();
  } catch (error) {
    window.LumatraAppBridge?.notice(errorMessage(error), true);
  }
}
