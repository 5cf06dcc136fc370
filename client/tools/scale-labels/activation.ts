import { type ScaleTrackingSettings, scaleLabelPaths } from '../../../contract/scale-labels';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { untilShopFound } from '../../core/sessions/finding-shop';
import { scanEntry } from '../scale-labels-page/entry';
import { showScaleMessage } from '../scale-labels-page/message';
import { scaleApiRequest } from '../scale-labels-page/request';
import { mayScale, scalePage, scaleScope } from '../scale-labels-page/state';
import { tellKeptLabels } from '../scale-labels-scan/scanning';
import { closeDetail } from './detail';
import { clearExceptions, showExceptions } from './exceptions';
import { loadScaleRecords, showListFailure, showListReading, toFirstPage } from './records';
import { drawStatistics } from './statistics';

let activations = 0;

const startKey = () => $<HTMLButtonElement>('#scaleStart');

/** Everything that is shown belongs to whoever had the page before. */
function forgetShown(): void {
  scalePage.scope = scaleScope();
  scalePage.config = null;
  toFirstPage();
  closeDetail();
  drawStatistics();
  showListReading();
  clearExceptions();
  const start = startKey();
  if (start) start.disabled = true;
  for (const part of ['#scaleOpenSettings', '#scaleSettings']) $(part)?.setAttribute('hidden', '');
  showScaleMessage('正在读取标签…');
}

/** Without any there is nothing to count or to look for. */
function showWithLabels(hasLabels: boolean): void {
  $('.scale-page')?.classList.toggle('without-labels', !hasLabels);
}

function showSettings(settings: ScaleTrackingSettings): void {
  scalePage.config = settings;
  const manages = mayScale('manage');
  for (const part of ['#scaleOpenSettings', '#scaleSettings']) $(part)?.toggleAttribute('hidden', !manages);
  if (manages) services.fillScaleSettings(settings);
  showWithLabels(settings.configured && mayScale('read'));
  const { mode, message } = scanEntry(settings);
  showScaleMessage(message);
  if (mode === 'scan') tellKeptLabels(settings.store_id);
}

function showFailedActivation(reason: string): void {
  scalePage.config = null;
  showScaleMessage(reason, true);
  showWithLabels(false);
  showListFailure();
}

export async function activateScalePage(): Promise<void> {
  activations += 1;
  const isNewest = holdCurrent(() => activations);
  const isSameScope = holdCurrent(scaleScope);
  const isCurrent = () => isNewest() && isSameScope();
  forgetShown();
  try {
    // Else what is opened here by then would be closed as soon as it is known.
    await untilShopFound();
    const settings = isCurrent() && (await scaleApiRequest<ScaleTrackingSettings>(scaleLabelPaths.settings));
    if (settings && isCurrent()) {
      showSettings(settings);
      await loadScaleRecords();
      // Without labels there are none, and the list already offers the setup: its key is pressed at once.
      if (settings.configured) await showExceptions();
    }
  } catch (error) {
    if (isCurrent()) showFailedActivation(errorMessage(error));
  }
  // Another shop was chosen meanwhile, or the account's own has only just become known
  if (isNewest() && !isSameScope()) return activateScalePage();
  const start = startKey();
  if (!isNewest() || !start) return;
  start.disabled = false;
  start.textContent = scanEntry(scalePage.config).label;
}
