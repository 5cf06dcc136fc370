/*
 * Lets paper fly from a button that has just been marked as done, with three soft pops. burst
 * checks the conditions, lays a canvas over the page and hands it to begin, which starts the
 * sound, a safety timer and the chain of frames. One flight at most is running, and frames and
 * timers compare themselves with it before they act, so late ones do nothing. Whatever ends a
 * flight goes through stop, which releases the frame, timers, sound and canvas together.
 */
import { followReducedMotion, motionAllowed, prefersReducedMotion } from '../../ui/motion/preference';
import { drawParticle, makeParticles, moveParticle, opacityAt, type Particle, spreadDegrees } from './pieces';
import { playPops, silencePops } from './pops';
import { makeSurface, originOf, type Surface, showSurface } from './surface';

/**
 * The last pieces leave by 0.36 s and live 2.6 s at most, so all are gone by 2.96 s.
 */
const longestSeconds = 3;
/**
 * Frames may stop coming, and with them the check for the end; this timer then clears up.
 */
const safetyMilliseconds = 3400;
/**
 * The last pop starts at 0.29 s and its noise lasts 0.17 s, so all is quiet by 0.46 s.
 */
const soundMilliseconds = 650;
/** A page that hung for a moment doesn't fling the paper away. */
const longestStep = 0.032;

interface Burst extends Surface {
  host: HTMLDialogElement | null;
  button: Element;
  particles: Particle[];
  started: number;
  last: number;
  raf: number;
  timer: number;
  soundNodes: AudioNode[];
  soundTimer: number;
}

let running: Burst | null = null;

/** Handheld scanners need their strength for scanning. */
const confettiAllowed = (): boolean =>
  motionAllowed() && document.documentElement.dataset.varnoPerformance !== 'handheld';

function burst(button: Element | null | undefined): boolean {
  // The button must already show its pressed state when this is called. A refusal here leaves a
  // burst that is running alone.
  if (!confettiAllowed() || !button?.isConnected || button.getAttribute('aria-pressed') !== 'true') return false;
  const host = button.closest('dialog');
  const box = button.getBoundingClientRect();
  if ((host && !host.open) || box.width === 0 || box.height === 0) return false;
  stop();
  const surface = makeSurface();
  if (!surface) return false;
  try {
    showSurface(surface.canvas, host);
    begin(surface, button, host, box);
    return true;
  } catch {
    // If begin failed before it set `running`, stop finds nothing, so the canvas is removed
    // separately.
    stop();
    surface.canvas.remove();
    return false;
  }
}

function begin(surface: Surface, button: Element, host: HTMLDialogElement | null, box: DOMRect): void {
  const { x, y } = originOf(box, surface);
  const marks = { originX: x, originY: y, style: 'paper', spreadDegrees, launched: 0 };
  for (const [name, value] of Object.entries(marks)) surface.canvas.dataset[name] = String(value);
  const now = performance.now();
  const flight: Burst = {
    ...surface,
    button,
    host,
    particles: makeParticles(x, y, surface.width),
    started: now,
    last: now,
    raf: 0,
    timer: 0,
    soundNodes: [],
    soundTimer: 0,
  };
  // Set before sound and timers start, so that stop can clear them up if a later step throws.
  running = flight;
  startSound(flight);
  flight.timer = window.setTimeout(() => {
    if (running === flight) stop();
  }, safetyMilliseconds);
  flight.raf = requestAnimationFrame((time) => drawFrame(flight, time));
}

function startSound(flight: Burst): void {
  try {
    // Sound is an extra: a failure here must not reach the catch in burst, which would take the
    // paper away too.
    flight.soundNodes = playPops();
  } catch {
    // the paper flies without it
  }
  flight.soundTimer = window.setTimeout(() => {
    // Emptying the list means that a later stop has no nodes to hand over and doesn't suspend the
    // audio again.
    if (running === flight) silencePops(flight.soundNodes.splice(0));
  }, soundMilliseconds);
}

function drawFrame(flight: Burst, frameTime: number): void {
  if (running !== flight) return;
  const { canvas, button, host } = flight;
  // Asked anew in each frame, since the button, the dialog or the settings may change during the
  // flight.
  if (!confettiAllowed() || !canvas.isConnected || !button.isConnected || (host && !host.open)) {
    stop();
    return;
  }
  try {
    const goesOn = moveAndDraw(flight, frameTime);
    if (goesOn) flight.raf = requestAnimationFrame((time) => drawFrame(flight, time));
    else stop();
  } catch {
    stop();
  }
}

/** Answers whether anything is left to fly. */
function moveAndDraw(flight: Burst, frameTime: number): boolean {
  const { canvas, context, particles, width, height } = flight;
  const time = (frameTime - flight.started) / 1000;
  // After a hang of 200 ms the pieces move by 32 ms only, while their age counts the whole time. A
  // frame stamped before the start gives 0, not a step backwards.
  const step = Math.min(longestStep, Math.max(0, (frameTime - flight.last) / 1000));
  flight.last = frameTime;
  context.clearRect(0, 0, width + 1, height + 1);
  let launched = 0;
  let alive = 0;
  for (const particle of particles) {
    const age = time - particle.delay;
    if (age < 0) continue;
    // Counts pieces that are already gone too, so the number doesn't fall as the paper fades.
    launched++;
    if (age >= particle.life) continue;
    alive++;
    moveParticle(particle, time, step);
    drawParticle(context, particle, opacityAt(age, particle.life));
  }
  canvas.dataset.launched = String(launched);
  // Pieces still waiting keep the flight going even when none is visible, as in a first frame that
  // comes too early.
  return time < longestSeconds && (alive > 0 || launched < particles.length);
}

function stop(): void {
  const flight = running;
  if (!flight) return;
  // Cleared first, so that a second call returns at once and late callbacks see that their flight
  // is over.
  running = null;
  cancelAnimationFrame(flight.raf);
  clearTimeout(flight.timer);
  clearTimeout(flight.soundTimer);
  silencePops(flight.soundNodes);
  flight.canvas.remove();
  // Gives its memory back at once.
  flight.canvas.width = 1;
  flight.canvas.height = 1;
  flight.particles = [];
}

export function publishConfetti(): void {
  // A second call would add all the listeners again.
  if (window.VarnoCalendarConfetti) return;
  window.VarnoCalendarConfetti = Object.freeze({ burst, stop });
  window.addEventListener('resize', stop);
  window.addEventListener('pagehide', stop);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) stop();
  });
  // `close` doesn't bubble, so the document can hear it only in the capture phase.
  document.addEventListener(
    'close',
    ({ target }) => {
      if (running?.host && target === running.host) stop();
    },
    true,
  );
  followReducedMotion(() => {
    if (prefersReducedMotion()) stop();
  });
}
