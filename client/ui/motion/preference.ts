/**
 * May this move? The system's wish counts everywhere. The phone app has a motion mode besides (`VarnoMotion` and the
 * marks it writes on the root element); elsewhere it is absent and forbids nothing.
 */

const reducedMotion = '(prefers-reduced-motion: reduce)';

export function prefersReducedMotion(): boolean {
  return window.matchMedia(reducedMotion).matches;
}

/** Small answers to a touch, and notices: allowed in every mode but "off". */
export function motionAllowed(): boolean {
  const { varnoMotion, varnoMotionPaused } = document.documentElement.dataset;
  return !document.hidden && !prefersReducedMotion() && varnoMotion !== 'off' && varnoMotionPaused !== 'true';
}

/** As `motionAllowed`, for what a finger is just doing: a pause doesn't stop it. */
export function motionIsOff(): boolean {
  return prefersReducedMotion() || window.VarnoMotion?.getState().mode === 'off';
}

/** Motion that is only there to please: not in the reduced mode, nor while it is paused. */
export function fullMotionAllowed(): boolean {
  if (prefersReducedMotion()) return false;
  const motion = window.VarnoMotion?.getState();
  return !motion || (motion.mode === 'standard' && !motion.paused);
}

export function followReducedMotion(changed: () => void): void {
  window.matchMedia(reducedMotion).addEventListener('change', changed);
}

/** Calls when any of these answers may have changed. */
export function followMotion(changed: () => void): void {
  window.addEventListener('varnomotionchange', changed);
  followReducedMotion(changed);
}
