/*
 * Ties three checkboxes among the settings to the switches of the handheld and shows a line of
 * text while its scanner can't be used. After a change everything is drawn again from the switches
 * themselves, so a box shows what they say and not merely what was clicked.
 */
import { $ } from '../../core/dom';
import { type HandheldSwitch, isSwitchedOn, storeSunmiHandheldFlag } from '../handheld/switches';
import { applySunmiScanOptions, scannerIsReady, scannerStatus } from './scanner';

/** The terminal's switches among the settings of the app. */

const boxes: Readonly<Record<HandheldSwitch, string>> = {
  handheld: '#sunmiHandheldMode',
  globalScan: '#sunmiGlobalScan',
  querySales: '#productSalesQuery',
};

const switchNames = Object.keys(boxes) as HandheldSwitch[];

export function renderSunmiHandheldStatus(): void {
  for (const name of switchNames) {
    const box = $<HTMLInputElement>(boxes[name]);
    if (box) box.checked = isSwitchedOn(name);
  }
  const globalScan = $('#sunmiGlobalScanSetting');
  if (globalScan) globalScan.hidden = !isSwitchedOn('handheld');
  const line = $('#sunmiScanStatus');
  if (!line) return;
  // A scanner that works speaks for itself.
  const isMissed = window.VarnoSunmiHandheld?.globalEnabled() === true && !scannerIsReady();
  // With scanning switched off or the scanner ready the text is empty, and the next statement then
  // hides the line.
  line.textContent = isMissed ? scannerStatus() : '';
  line.hidden = !line.textContent;
}

export function installSunmiHandheldSettings(): void {
  for (const card of document.querySelectorAll('.sunmi-handheld-setting, #productSalesQuerySetting')) {
    card.classList.remove('hidden');
  }
  for (const name of switchNames) {
    const box = $<HTMLInputElement>(boxes[name]);
    box?.addEventListener('change', () => {
      // Only a falsy reply sends the options from here; after a truthy one this handler just
      // redraws.
      if (!storeSunmiHandheldFlag(name, box.checked)) applySunmiScanOptions();
      renderSunmiHandheldStatus();
    });
  }
  renderSunmiHandheldStatus();
}
