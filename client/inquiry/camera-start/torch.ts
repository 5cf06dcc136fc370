/*
 * Puts a key for the camera's light beside the scanner's title and offers attaching and releasing
 * on the window, where the camera's start finds them. The attached torch is the shared state: the
 * key is drawn from it, and a switch under way compares itself with it after each wait. Results
 * for a camera that has been let go therefore touch neither the key nor the status line.
 */
import { $, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';

/** The phone's light, for codes in dark corners. Its key is there only while the camera in use really has a light. */

interface AttachedTorch {
  readonly track: MediaStreamTrack;
  /** As the camera last confirmed it. */
  on: boolean;
  /**
   * Set while a switch is under way: it holds off further presses, and a release waits for it.
   */
  pending: Promise<void> | null;
}

const failures = { on: '灯没有打开，请再按一次。', off: '灯没有关掉，请再按一次。' };

let key: HTMLButtonElement | null = null;
/**
 * Null without a usable light. Each attachment makes a new object, so even the same track attached
 * again counts as another one.
 */
let torch: AttachedTorch | null = null;
/** What the status line said before a failure took its place. */
let note: { readonly before: string; readonly message: string } | null = null;

const statusLine = (): HTMLElement | null => $('#barcodeScannerStatus');

/**
 * The word names what a press will do, the pressed state what is so now: a light that is on shows
 * 关灯 and "true".
 */
function draw(): void {
  if (!key) return;
  const isOn = torch?.on ?? false;
  const isBusy = Boolean(torch?.pending);
  const word = isOn ? '关灯' : '开灯';
  key.hidden = !torch;
  key.disabled = !torch || isBusy;
  key.title = word;
  key.ariaLabel = `扫描闪光灯：${word}`;
  key.ariaPressed = String(isOn);
  key.ariaBusy = String(isBusy);
  setHtml(key, rawHtml(icon(isOn ? 'torchOn' : 'torch')));
}

function restoreStatus(): void {
  const line = statusLine();
  // If the line has changed since the failure, the newer text stays.
  if (note && line?.textContent === note.message) line.textContent = note.before;
  note = null;
}

function showFailure(message: string): void {
  // Must come before the line is read: at a second failure in a row the first message would
  // otherwise be kept as the original text.
  restoreStatus();
  const line = statusLine();
  if (!line) return;
  note = { before: line.textContent, message };
  line.textContent = message;
}

const setTorch = (track: MediaStreamTrack, on: boolean): Promise<void> =>
  track.applyConstraints({ advanced: [{ torch: on }] });

const hasEnded = ({ readyState }: MediaStreamTrack): boolean => readyState === 'ended';

/** Some phones promise a light that never shines: what counts is what the camera says afterwards. */
async function change(own: AttachedTorch, wanted: boolean): Promise<void> {
  const isAttached = (): boolean => torch === own;
  try {
    await setTorch(own.track, wanted);
    if (!isAttached()) return;
    // An advanced constraint that can't be met is passed over without an error, so a fulfilled
    // request proves nothing. The throw leads to the same handling as a refusal.
    if (own.track.getSettings().torch !== wanted) throw new Error('Torch setting was not applied');
    own.on = wanted;
    restoreStatus();
  } catch {
    if (!isAttached()) return;
    const { torch: reported } = own.track.getSettings();
    // The camera doesn't say how its light is, so it is asked to go dark, and the light counts as
    // off. If it does answer, that counts: after a failed switch-off it may still be on.
    if (reported === undefined) await setTorch(own.track, false).catch(() => {});
    if (!isAttached()) return;
    own.on = reported ?? false;
    showFailure(wanted ? failures.on : failures.off);
  }
}

function switchTorch(wanted: boolean): void {
  const own = torch;
  if (!own || own.pending || hasEnded(own.track)) return;
  own.pending = change(own, wanted).finally(() => {
    // Cleared before drawing, since the key shows itself busy for as long as this is set.
    own.pending = null;
    if (torch === own) draw();
  });
  draw();
}

/** Whether the light can be switched both ways, and is on or off at all. */
function hasTorch(track: MediaStreamTrack): boolean {
  const { torch: can } = track.getCapabilities();
  const isOffered = Array.isArray(can) ? can.includes(true) && can.includes(false) : can === true;
  return isOffered && typeof track.getSettings().torch === 'boolean' && !hasEnded(track);
}

function attach(track: MediaStreamTrack): void {
  // The former camera is let go first, even when the new one turns out to have no light.
  release();
  restoreStatus();
  try {
    if (!hasTorch(track)) return;
  } catch {
    // An old phone that can't tell.
    return;
  }
  torch = { track, on: track.getSettings().torch === true, pending: null };
  track.addEventListener('ended', release);
  draw();
  // Comes after the torch is set, because switching works on the attached one.
  if (torch.on) switchTorch(false);
}

function release(): void {
  const own = torch;
  // Cleared before anything else, so that the key vanishes at once and a pending switch finds
  // itself detached.
  torch = null;
  draw();
  if (!own) return;
  const { track, pending } = own;
  track.removeEventListener('ended', release);
  const switchOff = (): Promise<void> | undefined =>
    hasEnded(track) ? undefined : setTorch(track, false).catch(() => {});
  // Asking for darkness only after the pending switch has settled keeps a late "on" from having
  // the last word. Whether the track has ended is checked after that wait.
  if (pending) void pending.then(switchOff);
  else void switchOff();
}

export function startBarcodeTorch(): void {
  const title = $('#barcodeScannerTitle');
  if (!isAndroidApp() || !title) return;
  key = document.createElement('button');
  key.type = 'button';
  key.id = 'toggleBarcodeTorch';
  key.className = 'key icon-only toggle';
  key.addEventListener('click', () => switchTorch(!torch?.on));
  title.after(key);
  title.parentElement?.classList.add('barcode-scanner-torch-heading');
  window.addEventListener('pagehide', release);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) release();
  });
  window.VarnoBarcodeTorch = { attach, release };
  draw();
}
