import { showSetupFeedback } from './actions';
import { openScreen, page } from './page';

export function returnToSetupChoices(): void {
  if (page.busy || page.activeJob) return;
  openScreen('home');
  showSetupFeedback();
  history.replaceState(history.state, '', '/database-setup');
}
