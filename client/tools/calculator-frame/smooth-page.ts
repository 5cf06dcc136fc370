/*
 * Moves the page to a height over many frames, with at most one run at a time. move starts a run
 * or leaves one with the same target alone, step draws a frame of it and asks for the next, and
 * stop drops it where it is. Each frame compares the page with the place it was put last, which
 * shows whether somebody else has scrolled.
 */
import { motionIsOff } from '../../ui/motion/preference';

interface SmoothPage {
  move(target: number): void;
  stop(): void;
}

interface Run {
  target: number;
  from: number;
  left: number;
  start: number;
  duration: number;
  /** Where the page was put last. */
  put: number;
}

const reachable = (top: number): number =>
  Math.min(Math.max(0, top), Math.max(0, document.documentElement.scrollHeight - innerHeight));

export const jumpTo = (top: number, left = scrollX): void => window.scrollTo({ top, left, behavior: 'instant' });

function begin(target: number): Run {
  const distance = Math.abs(target - scrollY);
  // A distance of 300 would give 420ms and is raised to 760, 600 takes 840, and 1000 is held at
  // 1000.
  const duration = Math.min(1000, Math.max(760, distance * 1.4));
  return { target, from: scrollY, left: scrollX, start: performance.now(), duration, put: Math.round(scrollY) };
}

/** Scrolls the page so gently that the eye keeps the field, and goes on from wherever somebody else puts the page. */
export function smoothPage(): SmoothPage {
  let run: Run | null = null;
  let frame = 0;

  function stop(): void {
    cancelAnimationFrame(frame);
    run = null;
  }

  function step(now: number): void {
    if (!run) return;
    // Somebody else moved the page, so the run starts over from there. The target is limited
    // again, as the document may have another height by now.
    if (Math.abs(scrollY - run.put) > 2) run = begin(reachable(run.target));
    const { target, from, left, start, duration } = run;
    // A run begun within this frame can have a start later than the frame's time, hence the lower
    // limit of 0.
    const progress = Math.min(1, Math.max(0, (now - start) / duration));
    const top = from + ((target - from) * (1 - Math.cos(Math.PI * progress))) / 2;
    jumpTo(top, left);
    run.put = Math.round(top);
    if (progress < 1) frame = requestAnimationFrame(step);
    else run = null;
  }

  function move(wanted: number): void {
    const target = reachable(wanted);
    if (run && Math.abs(run.target - target) <= 1 && Math.abs(scrollY - run.put) <= 2) return;
    stop();
    if (Math.abs(target - scrollY) < 1) return;
    if (motionIsOff()) {
      jumpTo(target);
      return;
    }
    run = begin(target);
    frame = requestAnimationFrame(step);
  }

  return { move, stop };
}
