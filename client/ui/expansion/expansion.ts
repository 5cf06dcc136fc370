/*
 * Animates the height of sections that a control opens or closes, without that control's code
 * taking part. A trusted click or key is caught on its way down and the targets are measured
 * before they change; in the next frame, when the change is done, startExpansion gets those
 * snapshots. finishAll drops waiting snapshots and ends running movements, and it is used when the
 * window resizes, the page is hidden or full motion is no longer allowed.
 */
import { isAndroidApp } from '../../core/host/mode';
import { followMotion, fullMotionAllowed } from '../motion/preference';
import { followPage } from '../page-observer';
import { type ExpansionSnapshot, heightOf, takeExpansionSnapshot } from './measures';
import { endExpansion, expandingElements, followGrowth, isExpanding, startExpansion } from './run';
import { expansionControl, expansionTargets } from './targets';

/** Taken before the control's own code acts, used in the next frame, when it has. */
const snapshots = new Map<HTMLElement, ExpansionSnapshot>();
let duration = 0;
let frame = 0;

function beforeActivation(event: Event): void {
  if (!event.isTrusted || !fullMotionAllowed()) return;
  if (event instanceof KeyboardEvent && event.key !== 'Enter' && event.key !== ' ') return;
  const control = expansionControl(event.target);
  if (!control) return;
  for (const element of expansionTargets(control)) {
    // Enter on a button also fires a click. The first snapshot stays, since a later one in the
    // same frame could already show the changed state.
    if (snapshots.has(element)) continue;
    // Turned round half way, it goes on from where it is.
    const height = heightOf(element);
    if (isExpanding(element)) endExpansion(element);
    snapshots.set(element, takeExpansionSnapshot(element, control, height));
  }
  // One frame serves all snapshots taken before it runs.
  if (snapshots.size) frame ||= requestAnimationFrame(start);
}

function start(): void {
  frame = 0;
  // Copied and cleared first, so that a new press can take its own snapshots for the next frame.
  const taken = [...snapshots.values()];
  snapshots.clear();
  for (const snapshot of taken) startExpansion(snapshot, duration);
}

function finishAll(): void {
  cancelAnimationFrame(frame);
  frame = 0;
  snapshots.clear();
  for (const element of expandingElements()) endExpansion(element);
}

/**
 * The close event of a dialog doesn't bubble, so it is caught in the capture phase, and only
 * movements inside that dialog end.
 */
function endInside({ target }: Event): void {
  if (!(target instanceof HTMLDialogElement)) return;
  for (const element of expandingElements()) if (target.contains(element)) endExpansion(element);
}

/** In the phone app sections open and close with a movement of their height. Start it after the motion mode. */
export function startContentExpansion(): void {
  if (!isAndroidApp() || window.VarnoContentExpansion) return;
  // Read once, here: 180 ms with the motion mode present, 240 without. Starting the motion mode
  // later doesn't change it.
  duration = window.VarnoMotion ? 180 : 240;
  window.VarnoContentExpansion = Object.freeze({
    finishAll,
    // Snapshots that wait for their frame count too, so a movement is reported from the press on.
    activeCount: () => expandingElements().length + snapshots.size,
  });
  document.documentElement.classList.add('varno-android-content-motion');
  document.addEventListener('click', beforeActivation, true);
  document.addEventListener('keydown', beforeActivation, true);
  document.addEventListener('close', endInside, true);
  window.addEventListener('resize', finishAll);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) finishAll();
  });
  followMotion(() => {
    if (!fullMotionAllowed()) finishAll();
  });
  followPage(({ records }) => {
    // Changes in the page matter only while something is moving; otherwise the records are passed
    // over.
    if (expandingElements().length) followGrowth(records);
  });
}
