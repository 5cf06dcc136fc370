import { connectionErrorText } from '../connection-errors';
import { services } from '../services';

/** Tells the user why what he asked for didn't happen. */
export function showFailure(error: unknown): void {
  services.notice(connectionErrorText(error), true);
}
