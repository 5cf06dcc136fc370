import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { createProbe } from './probe';

export function startReleaseProbe(): void {
  window.VarnoAndroidReleaseProbe = createProbe();
  withMarkup('settings', keepCompletionsOut);
}

/** The phone app writes into the card's line that a check has ended: the card says already what it has found. */
export function keepCompletionsOut(): void {
  const line = $('#clientVersionCheckStatus');
  if (!line) return;
  const look = (): void => {
    if (line.textContent.includes('检测完成')) line.textContent = '';
  };
  look();
  new MutationObserver(look).observe(line, { childList: true, characterData: true, subtree: true });
}
