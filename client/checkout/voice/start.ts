import { $ } from '../../core/dom';
import { bindSpeechSettings } from './speech-settings';
import { prepareScanSuccessTone } from './tones';
import { bindVoicePack } from './voice-pack';

/** What the cashier and the customer hear. */
export function startVoice(): void {
  bindSpeechSettings();
  bindVoicePack();
  const till = $<HTMLDialogElement>('#outageCheckoutDialog');
  if (!till) return;
  // Whoever opened it has pressed something, and a terminal's own scanner presses nothing in the page.
  new MutationObserver(() => {
    if (till.open) prepareScanSuccessTone();
  }).observe(till, { attributeFilter: ['open'] });
  for (const press of ['click', 'keydown']) till.addEventListener(press, prepareScanSuccessTone, { capture: true });
}
