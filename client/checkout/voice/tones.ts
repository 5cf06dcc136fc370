/** Short tones, so that nobody need look up to know what the till has done. */

let audio: AudioContext | null = null;
/**
 * The newest attempt to resume the context, or null when none is under way. A tone asked for
 * meanwhile waits on it.
 */
let waking: Promise<unknown> | null = null;

type AudioWindow = Window & { AudioContext?: typeof AudioContext; webkitAudioContext?: typeof AudioContext };

/** Browsers allow sound from the first touch on: call it whenever something is pressed. */
export function prepareScanSuccessTone(): boolean {
  try {
    // A closed context cannot be resumed, so it is replaced; any other is kept and used for all
    // tones.
    if (!audio || audio.state === 'closed') {
      const { AudioContext: Context, webkitAudioContext: OlderContext }: AudioWindow = window;
      const Available = Context ?? OlderContext;
      if (!Available) return false;
      audio = new Available();
    }
    // Covers a new context that starts suspended as well as one that the browser has suspended
    // since.
    if (audio.state !== 'running') wake(audio);
    return true;
  } catch {
    return false;
  }
}

function wake(context: AudioContext): void {
  const attempt = context.resume();
  waking = attempt;
  const done = (): void => {
    // Several presses may each start an attempt. An older one that finishes late must not clear
    // the newer.
    if (waking === attempt) waking = null;
  };
  // Handles refusal as well as success, so a refused resume does not surface as an unhandled
  // rejection.
  attempt.then(done, done);
}

interface Note {
  /** In hertz; with a second one it glides there. */
  pitch: number;
  /**
   * Counted from the start of the note, not from the end of the rise.
   */
  glide?: { to: number; endsMs: number };
  wave: OscillatorType;
  peak: number;
  startMs?: number;
  riseMs: number;
  lengthMs: number;
}

/**
 * An exponential ramp cannot start from or reach zero, so this small value stands for silence.
 */
const silence = 0.0001;
/**
 * Lets the fade finish before the oscillator stops, since cutting a wave off while it is still
 * audible makes a click.
 */
const afterglowMs = 10;
/** A tone that comes later would be heard as one for something else. */
const latestMs = 300;

/** False when nothing can be heard. */
function play(notes: readonly Note[]): boolean {
  const context = audio;
  if (!context) return false;
  if (context.state === 'running') return schedule(context, notes);
  // Not running and not waking: a tone kept now would have no moment to be played at.
  if (!waking) return false;
  const asked = performance.now();
  waking.then(
    () => {
      // Resuming may take long, or succeed and be suspended again, so both the age of the request
      // and the state are checked once more.
      if (context.state === 'running' && performance.now() - asked < latestMs) schedule(context, notes);
    },
    () => {},
  );
  // Means that the tone is waiting, not that it has been heard; it may still be dropped as too
  // late.
  return true;
}

function schedule(context: AudioContext, notes: readonly Note[]): boolean {
  try {
    // Read once for all notes, so that the gaps between them stay exact while they are being set
    // up.
    const now = context.currentTime;
    for (const note of notes) sound(context, now + (note.startMs ?? 0) / 1000, note);
    return true;
  } catch {
    return false;
  }
}

/**
 * Builds one oscillator and one gain for a single note, as an oscillator can be started only once.
 * Pitch and loudness are both set on the context's clock before the start, so the timing does not
 * depend on the page being idle.
 */
function sound(context: AudioContext, start: number, { pitch, glide, wave, peak, riseMs, lengthMs }: Note): void {
  const oscillator = context.createOscillator();
  const loudness = context.createGain();
  const end = start + lengthMs / 1000;
  oscillator.type = wave;
  oscillator.frequency.setValueAtTime(pitch, start);
  if (glide) oscillator.frequency.exponentialRampToValueAtTime(glide.to, start + glide.endsMs / 1000);
  // A ramp begins at the previous set value, so the starting level has to be fixed here before the
  // rise.
  loudness.gain.setValueAtTime(silence, start);
  loudness.gain.exponentialRampToValueAtTime(peak, start + riseMs / 1000);
  loudness.gain.exponentialRampToValueAtTime(silence, end);
  oscillator.connect(loudness);
  loudness.connect(context.destination);
  oscillator.start(start);
  oscillator.stop(end + afterglowMs / 1000);
}

export const playScanSuccessTone = (): boolean =>
  play([{ pitch: 880, glide: { to: 1318.51, endsMs: 75 }, wave: 'sine', peak: 0.24, riseMs: 8, lengthMs: 145 }]);

export const playDecreaseItemTone = (): boolean =>
  play([{ pitch: 698.46, glide: { to: 466.16, endsMs: 105 }, wave: 'sine', peak: 0.21, riseMs: 10, lengthMs: 155 }]);

/**
 * The glide takes 72 percent of the length and the pitch then holds: for 150 ms it arrives after
 * 108.
 */
const fall = (startMs: number, pitch: number, to: number, peak: number, lengthMs: number): Note => {
  const glide = { to, endsMs: 0.72 * lengthMs };
  return { pitch, glide, wave: 'triangle', peak, startMs, riseMs: 12, lengthMs };
};

/**
 * The second note begins at the pitch where the first one landed, 5 ms before that ends, so the
 * two are heard as one fall.
 */
export const playDeleteItemTone = (): boolean =>
  play([fall(0, 392, 293.66, 0.24, 150), fall(145, 293.66, 196, 0.2, 200)]);

const chime = (startMs: number, pitch: number, peak: number, lengthMs: number): Note => ({
  pitch,
  wave: 'sine',
  peak,
  startMs,
  riseMs: 12,
  lengthMs,
});

/**
 * The three rising notes overlap: they last from 0 to 160 ms, from 75 to 255 and from 155 to 395.
 */
export const playPaymentSuccessTone = (): boolean =>
  play([chime(0, 659.25, 0.15, 160), chime(75, 987.77, 0.17, 180), chime(155, 1318.51, 0.2, 240)]);
