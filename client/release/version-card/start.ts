/*
 * Offers the card's functions to the rest of the client and connects its buttons once the settings
 * markup is there. Progress reports arrive as window events, whoever started the download.
 */
import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { provide } from '../../core/services';
import { renderClientVersionInfo } from './card';
import { checkIfAwaited, loadClientVersionInfo } from './check';
import { renderClientUpdateProgress } from './progress';

export function startVersionCard(): void {
  provide({ loadClientVersionInfo, renderClientVersionInfo, renderClientUpdateProgress });
  withMarkup('settings', bindCard);
}

export function bindCard(): void {
  window.addEventListener('varno-update-state', ({ detail }) => renderClientUpdateProgress(detail));
  $('#checkClientVersion')?.addEventListener('click', () => {
    const app = window.VarnoAndroid;
    // An app that can check for updates does so itself; otherwise the page runs the check, marked
    // as manual.
    if (app?.checkForUpdates) app.checkForUpdates();
    else void loadClientVersionInfo({ manual: true });
  });
  $('#downloadLatestClient')?.addEventListener('click', beginDownload);
  // Makes good a check that was asked for while the button was missing.
  void checkIfAwaited();
}

function beginDownload(event: Event): void {
  if (window.LumatraPlatform?.clientIdentity().platform !== 'ANDROID') return;
  renderClientUpdateProgress({ state: 'preparing', percent: 0 });
  const { platform, available } = $('#downloadLatestClient')?.dataset ?? {};
  const app = window.VarnoAndroid;
  // Leaving here keeps the link's normal behaviour, so the package is still fetched through its
  // address. The default is prevented only when the app takes over.
  if (platform !== 'ANDROID' || available !== 'true' || !app?.downloadLatestUpdate) return;
  event.preventDefault();
  app.downloadLatestUpdate();
}
