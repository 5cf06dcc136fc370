import { withMarkup } from '../core/later-markup';
import { startReleaseProbe } from './android-release/start';
import { startFeedback } from './feedback/start';
import { startUpdateCentre } from './update-centre/start';
import { startVersionCard } from './version-card/start';

/** Versions of the program: which one runs here, which one is newest, and the way from one to the other. */
export function start(): void {
  startReleaseProbe();
  startVersionCard();
  // Hears the phone app's reports after the card, whose keys it then sets right
  withMarkup('settings', startUpdateCentre);
  startFeedback();
}
