/*
 * Bursts a disappearing toast into small squares drawn on a canvas above the page. Page changes
 * that concern toasts lead to a scan, which compares each tracked toast with what was last
 * recorded of it. While a toast shows, its snapshot and box are kept ready, because neither can be
 * taken once it is hidden. When it stops showing, the snapshot is handed to an animation that
 * removes its own canvas at the end.
 */
import { whenParsed } from '../../core/dom';
import { motionAllowed } from '../motion/preference';
import { followPage, type PageChanges } from '../page-observer';
import { notify, stopNativeNotification } from './native-notification';
import { flightTime, particleAt } from './particles-flight';
import { type Snapshot, takeSnapshot } from './particles-snapshot';

const toasts = '#notice, .ui-toast, #posEditorStatus, #authNotice, [data-toast], [data-notice-particles]';
const marks = ['class', 'style', 'hidden', 'data-notice-motion'];
const mostDissolves = 2;

interface Tracked {
  shown: boolean;
  text: string;
  snapshot: Snapshot | null;
}

interface Dissolve {
  toast: Element;
  stop(): void;
}

/**
 * Holds its elements strongly, so scan drops those that have left the page; one that is found
 * again starts as not shown.
 */
const tracked = new Map<HTMLElement, Tracked>();
const running = new Set<Dissolve>();

function isVisible(toast: HTMLElement): boolean {
  if (!toast.isConnected || toast.hasAttribute('hidden') || toast.classList.contains('hidden')) return false;
  const { width, height } = toast.getBoundingClientRect();
  return width > 0 && height > 0 && getComputedStyle(toast).visibility === 'visible';
}

function track(found: Iterable<HTMLElement>): void {
  for (const toast of found) if (!tracked.has(toast)) tracked.set(toast, { shown: false, text: '', snapshot: null });
}

function scan(): void {
  for (const [toast, record] of tracked) {
    follow(toast, record);
    if (!toast.isConnected) tracked.delete(toast);
  }
}

function follow(toast: HTMLElement, record: Tracked): void {
  const text = toast.textContent.trim();
  // A toast marked for exit counts as gone already, so the burst starts while it is still fading
  // and not after the hidden class arrives.
  const stays = text !== '' && toast.dataset.noticeMotion !== 'exit' && isVisible(toast);
  if (!stays) {
    const { snapshot } = record;
    // Handed over once: later scans of the same hidden toast find nothing left to burst.
    record.snapshot = null;
    if (record.shown && snapshot && toast.isConnected && !toast.closest('dialog:not([open])')) {
      dissolve(toast, snapshot);
    }
    record.shown = false;
    return;
  }
  if (!record.shown || record.text !== text) {
    // A toast that is back, or says something new, must not have its old squares flying over it.
    for (const effect of running) if (effect.toast === toast) effect.stop();
    record.snapshot = motionAllowed() ? takeSnapshot(toast) : null;
  }
  // The toast may have moved since the snapshot, so the box is renewed on each scan while the
  // particles stay.
  if (record.snapshot) record.snapshot.box = toast.getBoundingClientRect();
  record.shown = true;
  record.text = text;
}

function dissolve(toast: Element, { box, particles }: Snapshot): void {
  if (!particles.length || !motionAllowed()) return;
  // An open modal dialog lies in the top layer, where a canvas in the body would be covered by it.
  const host = toast.closest('dialog[open]') ?? document.body;
  const layer = document.createElement('canvas');
  layer.dataset.particleLayer = '';
  layer.ariaHidden = 'true';
  layer.width = innerWidth;
  layer.height = innerHeight;
  const picture = layer.getContext('2d');
  if (!picture) return;
  host.append(layer);

  let frame = 0;
  let start: number | null = null;
  const effect: Dissolve = {
    toast,
    stop() {
      cancelAnimationFrame(frame);
      layer.remove();
      running.delete(effect);
    },
  };
  const draw = (now: number): void => {
    // The clock starts with the first drawn frame, so a late frame does not cut off the beginning.
    start ??= now;
    const time = (now - start) / 1000;
    if (time >= flightTime || !motionAllowed() || !host.isConnected) {
      effect.stop();
      return;
    }
    picture.clearRect(0, 0, layer.width, layer.height);
    for (const particle of particles) {
      const { x, y, edge, opacity } = particleAt(particle, time, box);
      picture.globalAlpha = opacity;
      picture.fillStyle = particle.colour;
      picture.fillRect(x - edge / 2, y - edge / 2, edge, edge);
    }
    frame = requestAnimationFrame(draw);
  };
  running.add(effect);
  // A Set keeps insertion order, so the first entry is the oldest: a third burst ends the first
  // and two remain.
  const [oldest] = running;
  if (running.size > mostDissolves) oldest?.stop();
  frame = requestAnimationFrame(draw);
}

/** A toast that is shown may go away with whatever it stands in, so then every change counts. */
function concernToasts(changes: PageChanges): boolean {
  const found = changes.added(toasts);
  track(found);
  if (found.size || [...tracked.values()].some(({ shown }) => shown)) return true;
  return changes.around(toasts).size > 0 || [...changes.withAttribute(marks)].some((element) => tracked.has(element));
}

/** Toasts that go away burst into small squares of their own colours. Start it after what hides or moves toasts. */
export function startNoticeParticles(): void {
  window.VarnoNoticeParticles = { notify };
  whenParsed(() => {
    followPage((changes) => {
      if (concernToasts(changes)) scan();
    }, marks);
    window.addEventListener('resize', scan, { passive: true, capture: true });
    window.addEventListener('pagehide', () => {
      stopNativeNotification();
      for (const effect of running) effect.stop();
    });
    // Toasts already on the page need a snapshot before they go, hence the scan right after.
    track(document.querySelectorAll<HTMLElement>(toasts));
    scan();
  });
}
