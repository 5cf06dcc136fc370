/*
 * Connects the buttons of the update centre: refresh and repair for pages in a browser, install
 * and download for the phone app. The page part handles the plain buttons, and the Android part
 * then refines what the app's reports show.
 */
import { $ } from '../../core/dom';
import { showStatus } from '../version-card/card';
import { startAndroidUpdate } from './android-update';
import { updatePage } from './page-update';

export function startUpdateCentre(signal?: AbortSignal): void {
  // Has to come first, as listeners on `window` run in the order they were added. For `permission`
  // the listener below hides the install button and the Android one shows it again; the other way
  // round it would stay hidden.
  startPageUpdate(signal);
  startAndroidUpdate(signal);
}

function startPageUpdate(signal: AbortSignal | undefined): void {
  for (const [selector, repair] of [
    ['#refreshWebVersion', false],
    ['#repairWebCache', true],
  ] as const) {
    const button = $<HTMLButtonElement>(selector);
    // The app brings its pages with it.
    if (button) button.hidden = window.VarnoAndroid !== undefined;
    button?.addEventListener('click', () => void updatePage(button, repair), { signal });
  }
  const install = $('#installReadyAndroidUpdate');
  install?.addEventListener('click', installPackage, { signal });
  window.addEventListener(
    'varno-update-state',
    ({ detail }) => {
      if (install) install.hidden = detail?.state !== 'ready';
    },
    { signal },
  );
}

/**
 * Outside the app the optional calls do nothing; an error thrown by the app ends in the status
 * line.
 */
function installPackage(): void {
  try {
    window.VarnoAndroid?.installReadyUpdate?.();
  } catch (error) {
    showStatus((error instanceof Error && error.message) || '安装没有开始，请重试。', true);
  }
}
