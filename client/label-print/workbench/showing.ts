import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { page } from '../workbench-state/page';
import { isLabelPageShown } from '../workbench-state/sub-pages';
import { syncLabelPageContext } from './context-watch';
import { leaveLabelPage } from './leaving';
import { readScope } from './loading';

/** Whoever opens the page, or comes back to it, finds what waits for a label. */
function enter(): void {
  void syncLabelPageContext({ force: true });
  // What isn't loaded yet ends its loading with the same.
  if (!page.initialised) return;
  readScope().catch(() => {});
  services.resumeLabelJob();
  services.showWaitingLabels();
}

export function followShowing(): void {
  let wasShown = false;
  const look = () => {
    const shown = isLabelPageShown();
    if (shown === wasShown) return;
    wasShown = shown;
    if (shown) enter();
    else leaveLabelPage();
  };
  const observed = $('#labels');
  if (observed) new MutationObserver(look).observe(observed, { attributeFilter: ['class', 'hidden'] });
  document.addEventListener('visibilitychange', () => {
    // The editor prints too, while this page isn't shown.
    if (document.visibilityState === 'hidden' && !wasShown) leaveLabelPage();
    look();
  });
  window.addEventListener('pagehide', leaveLabelPage);
  look();
}
