/*
 * Leaves it to `withMarkup` to call `startTutorial`, for the `settings` markup.
 */
import { withMarkup } from '../../core/later-markup';
import { startTutorial } from './tutorial';

export function start(): void {
  withMarkup('settings', startTutorial);
}
