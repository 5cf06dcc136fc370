import { withMarkup } from '../core/later-markup';
import { startReleaseProbe } from './android-release/start';
import { startFeedback } from './feedback/start';
import { startUpdateCentre } from './update-centre/start';
import { startVersionCard } from './version-card/start';

/**
 * Versions of the program: which one runs here, which one is newest, and the way from one to the other.
 *
 * - `version-card/` Which version runs here, and is there a newer one?
 * - `update-centre/` Getting the newest one, or mending this one
 * - `android-release/` What the phone app knows of its own newest version
 * - `worker/` Keeps the program's files on the device, so that it starts without a network
 * - `feedback/` Telling us what is wrong, with photos and a video
 */
export function start(): void {
  startReleaseProbe();
  startVersionCard();
  // Hears the phone app's reports after the card, whose keys it then sets right
  withMarkup('settings', startUpdateCentre);
  startFeedback();
}
