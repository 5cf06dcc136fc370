/*
 * Leads back to the home screen, unless an action is running or a job is still followed.
 */
import { showSetupFeedback } from './actions';
import { openScreen, page, part } from './page';

export function returnToSetupChoices(): void {
  if (page.busy || page.activeJob) return;
  openScreen('home');
  part('home').querySelector('button')?.focus();
  showSetupFeedback();
  history.replaceState(history.state, '', '/database-setup');
}
