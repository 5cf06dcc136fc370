/*
 * Plays the calendar's recording through one audio element at a time and keeps the controls and
 * captions in step with it. A press goes to toggle, which pauses, gives up a pending start, or
 * starts; a start that the network address fails is tried again from a downloaded copy. The
 * element's own events, not toggle, update the controls, so they also follow a pause or an end
 * that comes from elsewhere. Starts are asynchronous, so after a wait the code asks whether its
 * start still counts before it touches shared state.
 */
import { holdCurrent } from '../../core/current';
import { clearAudioStatus, showAudioFailure, showPlayback } from './controls';
import { clearSubtitle, showSubtitleAt } from './subtitle';

export const AUDIO_URL = 'calendar-user-audio.mp3?v=20261006-wheat-life-v1';

/** The element in use. Those before it say nothing any more. */
let player: HTMLAudioElement | null = null;
/**
 * Belongs to the current element; aborting it removes all of that element's listeners at once.
 */
let listening = new AbortController();
/** Address of the recording held in memory, where the browser couldn't play it from the network. */
let downloaded = '';
/**
 * Raised by each start and each cancellation, so that a start which was waiting can tell that it
 * has been overtaken.
 */
let generation = 0;
let isStarting = false;
let frame = 0;

/** Plays, pauses, or gives up a start that still goes on. Answers whether it plays now. */
export async function toggle(): Promise<boolean> {
  if (isStarting) {
    cancelStart();
    return false;
  }
  // An element that has failed can't be resumed and is replaced. A copy already in memory is
  // preferred to the network.
  const current = player && !player.error ? player : newPlayer(downloaded || AUDIO_URL);
  if (!current.paused && !current.ended) {
    current.pause();
    return false;
  }
  // Before the length is known, duration is NaN and the comparison is false, so the position stays
  // as it is.
  if (current.ended || current.currentTime >= current.duration) current.currentTime = 0;
  generation++;
  isStarting = true;
  const isCurrent = holdCurrent(() => generation);
  try {
    const started = await startPlaying(current, isCurrent);
    if (isCurrent()) return true;
    started?.pause();
  } catch (error) {
    if (isCurrent()) fail(error);
  } finally {
    // A start that was overtaken must not clear the flag, which may belong to a newer one by now.
    if (isCurrent()) isStarting = false;
  }
  return false;
}

function cancelStart(): void {
  generation++;
  isStarting = false;
  forgetPlayer();
  rest();
  clearAudioStatus();
}

/** The element that plays, or null when nobody waits for it any more. */
async function startPlaying(current: HTMLAudioElement, isCurrent: () => boolean): Promise<HTMLAudioElement | null> {
  try {
    await current.play();
    return current;
  } catch (error) {
    // Giving up pauses the element, which makes a pending play() reject. That is no failure to
    // report.
    if (!isCurrent()) return null;
    // A download can't make up for a missing touch or an interrupted play, so these go to the
    // caller.
    if (['NotAllowedError', 'AbortError'].includes(nameOf(error))) throw error;
  }
  const recording = await download();
  if (!isCurrent()) return null;
  const before = downloaded;
  downloaded = URL.createObjectURL(recording);
  const copy = newPlayer(downloaded);
  // The old address is released only after newPlayer has let go of the element that used it.
  if (before) URL.revokeObjectURL(before);
  await copy.play();
  return copy;
}

async function download(): Promise<Blob> {
  const reply = await fetch(AUDIO_URL, { cache: 'reload' });
  if (!reply.ok) throw new DOMException(`${reply.status}`, 'AudioFetchFailed');
  const recording = await reply.blob();
  if (recording.size === 0) throw new DOMException('', 'AudioEmpty');
  return recording;
}

function forgetPlayer(): void {
  // Listeners go first, so that the pause below doesn't show the controls as paused.
  listening.abort();
  player?.pause();
  player = null;
}

function newPlayer(address: string): HTMLAudioElement {
  forgetPlayer();
  listening = new AbortController();
  const { signal } = listening;
  const element = new Audio(address);
  player = element;
  element.addEventListener(
    'play',
    () => {
      clearAudioStatus();
      showPlayback('playing');
      follow(element);
    },
    { signal },
  );
  element.addEventListener(
    'pause',
    () => {
      // Browsers also send `pause` when the recording runs out; `ended` is already true then.
      showPlayback(element.ended ? 'hidden' : 'paused');
      follow(element);
    },
    { signal },
  );
  element.addEventListener('seeked', () => follow(element), { signal });
  element.addEventListener(
    'ended',
    () => {
      rest();
      element.currentTime = 0;
    },
    { signal },
  );
  element.addEventListener(
    'error',
    () => {
      // During a start play() rejects as well, and the download may still save it, so nothing is
      // reported here.
      if (!isStarting) fail(element.error);
    },
    { signal },
  );
  return element;
}

/** Keeps the captions in step. */
function follow(element: HTMLAudioElement): void {
  // Several events lead here; dropping the pending frame keeps a single loop running.
  cancelAnimationFrame(frame);
  if (element !== player) return;
  showSubtitleAt(element.currentTime);
  if (!element.paused && !element.ended) frame = requestAnimationFrame(() => follow(element));
}

function rest(): void {
  cancelAnimationFrame(frame);
  showPlayback('hidden');
  clearSubtitle();
}

function fail(error: unknown): void {
  rest();
  // A MediaError has no name by this test, so its numeric code is reported instead.
  const name = nameOf(error);
  showAudioFailure(
    name === 'NotAllowedError' ? '请再次点击日历播放音频。' : '日历音频没能播放，请检查网络后再试。',
    name || String(player?.error?.code ?? 'unknown'),
  );
}

const nameOf = (error: unknown): string => (error instanceof Error || error instanceof DOMException ? error.name : '');
