import { type ScaleTrackingSummary, scaleLabelPaths } from '../../../contract/scale-labels';
import { readFor } from '../../core/current';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { scaleApiRequest } from '../scale-labels-page/request';
import { isScaleScan, scaleScope } from '../scale-labels-page/state';
import { filterBy } from './filters';

/** How many trays lie too long, in the navigation and beside it, for everybody who may see labels. */

const everyMs = 60_000;
const dayMs = 86_400_000;

/** A label lies too long after a week at the earliest: a shop without any is asked again a day later. */
let withoutLabels = { scope: '', until: 0 };

export function showOverdue({ overdue, total }: ScaleTrackingSummary): void {
  for (const badge of document.querySelectorAll('#scaleNavBadge, #toolsNavBadge')) {
    badge.textContent = count(overdue);
    badge.classList.toggle('hidden', overdue === 0);
  }
  const alert = homeAlert();
  alert.hidden = overdue === 0;
  alert.textContent = `有 ${count(overdue)} 张标签超期未销售`;
  withoutLabels = total === 0 ? { scope: scaleScope(), until: Date.now() + dayMs } : { scope: '', until: 0 };
}

async function pollOverdueBadge(): Promise<void> {
  const isQuiet = withoutLabels.scope === scaleScope() && Date.now() < withoutLabels.until;
  if (isQuiet || document.hidden || isScaleScan() || !services.currentScopedIdentity().resource_id) return;
  const read = () => scaleApiRequest<ScaleTrackingSummary>(scaleLabelPaths.summary);
  try {
    const summary = await readFor(scaleScope, read, () => services.currentScopedIdentity().resource_id !== '');
    if (summary) showOverdue(summary);
  } catch {
    // The number in the navigation is still the last one known; what urges must be true now
    homeAlert().hidden = true;
  }
}

function homeAlert(): HTMLElement {
  const present = $('#scaleHomeAlert');
  if (present) return present;
  const alert = document.createElement('button');
  alert.id = 'scaleHomeAlert';
  alert.type = 'button';
  alert.hidden = true;
  alert.addEventListener('click', () => {
    filterBy('overdue');
    services.openTools('scaleTracking').catch(showFailure);
  });
  $('nav[aria-label="页面区域"]')?.after(alert);
  return alert;
}

export function startBadge(): void {
  homeAlert();
  setInterval(pollOverdueBadge, everyMs);
  // A page that starts slowly doesn't know its shop yet.
  window.addEventListener('varno:catalog-connected', pollOverdueBadge);
  void pollOverdueBadge();
}
