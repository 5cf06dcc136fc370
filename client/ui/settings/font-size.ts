/*
 * Wires the text size dialog to the phone app's host object. Opening it loads the app's setting
 * into the checkbox and the range; moving either only updates the label and the preview, and the
 * app is told nothing until the apply button is clicked. Without the host methods or one of the
 * controls nothing is wired, and the settings entry isn't revealed.
 */
import { $, whenParsed } from '../../core/dom';
import { showRangeProgress } from './range-progress';
import { nearestZoomStep, zoomSteps } from './text-zoom';

/** The phone app's text size. The app keeps it and draws the page with it; here it is only chosen. */

interface TextZoom {
  /** 0 while the app follows the system. */
  getApp(): number;
  getSystem(): number;
  set(percent: number): void;
}

/**
 * Both app methods must exist, or there is no text zoom at all. The system getter is optional:
 * without a usable number from it 100 is taken, just as an unusable app value counts as 0.
 */
function textZoom(): TextZoom | null {
  const host = window.VarnoAndroid;
  if (typeof host?.getAppTextZoom !== 'function' || typeof host.setAppTextZoom !== 'function') return null;
  return {
    getApp: () => Number(host.getAppTextZoom?.()) || 0,
    getSystem: () => Number(host.getSystemTextZoom?.()) || 100,
    set: (percent) => host.setAppTextZoom?.(percent),
  };
}

export function startFontSize(): void {
  whenParsed(() => {
    const zoom = textZoom();
    const dialog = $<HTMLDialogElement>('#appFontSizeDialog');
    const followsSystem = $<HTMLInputElement>('#appFontFollowSystem');
    const range = $<HTMLInputElement>('#appFontSizeRange');
    if (!zoom || !dialog || !followsSystem || !range) return;

    // The range holds a position in zoomSteps, not a percentage: 4 means 115%.
    const chosen = (): number => zoomSteps[Number(range.value)] ?? 100;
    const show = (): void => {
      const shown = followsSystem.checked ? zoom.getSystem() : chosen();
      $('#appFontSizeValue')?.replaceChildren(`${shown}%`);
      range.setAttribute('aria-valuetext', `${shown}%`);
      showRangeProgress(range);
      // The page is drawn at the present size already.
      const present = zoom.getApp() || zoom.getSystem();
      // With 110% present and 130% chosen the ratio is about 1.18, so the sample grows by only the
      // difference.
      dialog.style.setProperty('--font-preview-ratio', String(shown / present));
    };
    const standOn = (percent: number): void => {
      range.value = String(nearestZoomStep(percent));
    };

    $('#openAppFontSize')?.addEventListener('click', () => {
      followsSystem.checked = zoom.getApp() === 0;
      standOn(zoom.getApp() || zoom.getSystem());
      show();
      dialog.showModal();
    });
    followsSystem.addEventListener('change', () => {
      // The thumb goes to the nearest step while the label keeps the system's exact size. Setting
      // the value from code fires no input event, so the box isn't unticked again by the handler
      // below.
      if (followsSystem.checked) standOn(zoom.getSystem());
      show();
    });
    range.addEventListener('input', () => {
      followsSystem.checked = false;
      show();
    });
    $('#applyAppFontSize')?.addEventListener('click', () => {
      // 0 hands the size back to the system.
      zoom.set(followsSystem.checked ? 0 : chosen());
      dialog.close();
    });
    $('#appDisplaySettings')?.classList.remove('hidden');
  });
}
