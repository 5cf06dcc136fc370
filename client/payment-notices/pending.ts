import { areaReady } from '../core/later-areas';
import { holdOpenTargets } from '../core/navigation/area-openers';
import {
  markAccountButton,
  markSubTab,
  markTab,
  setSubpageDetailShell,
  showBars,
  showPanel,
} from '../core/navigation/shown-area';
import { showFailure } from '../core/requests/show-failure';
import { provide, services } from '../core/services';

/** The panel is shown at once; what fills it may still have to load. */
async function openPaymentNotices(): Promise<void> {
  holdOpenTargets();
  markTab('sales');
  showBars('sales');
  markSubTab('sales', 'mp-broadcast');
  showPanel('mpBroadcast');
  markAccountButton(false);
  setSubpageDetailShell(true);
  await areaReady('payment-notices');
  await window.VarnoMPBroadcast?.load();
}

/** Before the page's own navigation, which would look for a sales report of this name. */
function openFromSubTab(event: MouseEvent): void {
  if (!(event.target instanceof Element) || !event.target.closest('[data-mp-open]')) return;
  event.preventDefault();
  event.stopPropagation();
  services.openPaymentNotices().catch(showFailure);
}

export function providePaymentNoticesPending(): void {
  provide({ openPaymentNotices });
  document.addEventListener('click', openFromSubTab, true);
}
