/*
 * Publishes the scheduler of the change feed, then starts listening for other windows' claims and
 * the phone's summary mode.
 */
import { provide } from '../../core/services';
import { scheduleChangeFeed } from './change-feed';
import { listenForClaims } from './one-speaker';
import { startSummaryMode } from './summary-mode';

/** Hears of new payments. */
export function startFeed(): void {
  provide({ scheduleChangeFeed });
  listenForClaims();
  startSummaryMode();
}
