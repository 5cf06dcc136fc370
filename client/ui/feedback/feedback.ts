/*
 * Starts the feedback feature and answers real taps on usable controls with sound and vibration.
 * startInteractionFeedback reads the stored settings first, then publishes functions on window and
 * attaches a single click listener to the document. The settings card waits until the page is
 * parsed and its markup is there, while taps are answered before that.
 */
import { whenParsed } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { withMarkup } from '../../core/later-markup';
import { renderFeedbackCard, startFeedbackCard } from './card';
import { startPressMotion } from './press';
import { readSettings, settings, soundChoices } from './settings';
import { playTapSound, soundSupported } from './sound';
import { startSwitchMotion } from './switch';
import { startTextSelectionGuard } from './text-selection';
import { hapticSupported, vibrate } from './vibration';

const clickable =
  'button, summary, a[href], select, input:is([type="checkbox"], [type="radio"], [type="button"], [type="submit"]), ' +
  '.button, [role="button"], [role="switch"], [role="tab"], [role="option"], [role="menuitem"]';

/**
 * Passes the card's drawing function along, so that vibrate can have the card updated.
 */
const vibrateAsSet = (strength?: number): boolean => vibrate(strength, renderFeedbackCard);

function answerTap({ isTrusted, target }: MouseEvent): void {
  // Clicks that the program makes are no taps.
  if (!isTrusted || !(target instanceof Element)) return;
  const control = target.closest(clickable);
  if (!control || control.matches(':disabled, [aria-disabled="true"]')) return;
  // A control with its own sound skips only the tap sound; the vibration below still follows.
  if (settings.soundEnabled && !control.hasAttribute('data-dedicated-operation-sound')) playTapSound();
  if (settings.hapticEnabled && isAndroidApp()) vibrateAsSet();
}

/** A sound and a short vibration for every tap, as the user has set them. */
export function startInteractionFeedback(): void {
  readSettings();
  window.lumatraInteractionFeedback = {
    // Copies are handed out, so a caller can't change the settings or choices through them.
    getSettings: () => ({ ...settings }),
    getSoundChoices: () => soundChoices.map((choice) => ({ ...choice })),
    playTapSound,
    vibrate: vibrateAsSet,
    soundSupported,
    hapticSupported,
  };
  document.addEventListener('click', answerTap);
  startPressMotion();
  startSwitchMotion();
  startTextSelectionGuard();
  whenParsed(() => withMarkup('settings', startFeedbackCard));
}
