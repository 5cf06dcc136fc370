/*
 * Shows the caption that belongs to a moment of the recording and fades it in and out. The player
 * calls showSubtitleAt frame by frame; the line is rewritten when the cue changes, and in between
 * only the position of its fading moves. The index shown and its animation are shared state, and
 * showCue changes them together. Between cues the index is -1 and the line is empty and hidden
 * from assistive technology.
 */
import { $ } from '../../core/dom';
import { motionIsOff } from '../../ui/motion/preference';
import { cueIndexAt, cues } from './captions';

const largest = 26;
const letterSpacing = 0.025;
const longestFade = 220;

let shownIndex = -1;
let fading: Animation | null = null;

const captionLine = (): HTMLElement | null => $('#calendarEasterSubtitle');

/** All captions share one size: the largest at which the widest of them fits. */
export function fitSubtitle(): void {
  const line = captionLine();
  const context = document.createElement('canvas').getContext('2d');
  // A line without width, such as a hidden one, would give a useless size, so the old one stays.
  if (!line?.clientWidth || !context) return;
  context.font = `${largest}px ${getComputedStyle(line).fontFamily}`;
  // Canvas text is measured without letter spacing, which adds 26 × 0.025 = 0.65 px a character.
  const widest = Math.max(
    ...cues.map(({ text }) => context.measureText(text).width + largest * letterSpacing * text.length),
  );
  line.style.fontSize = `${Math.min(largest, Math.floor((largest * (line.clientWidth - 2)) / widest))}px`;
}

/** The caption of that moment. Its fading follows the recording, not a clock: it may stall, or jump. */
export function showSubtitleAt(time: number): void {
  showCue(cueIndexAt(time));
  const cue = cues[shownIndex];
  // Comes after showCue, which may just have made the animation. One second into a cue is 1000 ms.
  if (fading && cue) fading.currentTime = (time - cue.start) * 1000;
}

export const clearSubtitle = (): void => showCue(-1);

function showCue(index: number): void {
  if (index === shownIndex) return;
  fitSubtitle();
  shownIndex = index;
  // With fill `both` an old animation would go on holding its styles on the line.
  fading?.cancel();
  fading = null;
  const line = captionLine();
  if (!line) return;
  const cue = cues[index];
  line.textContent = cue?.text ?? '';
  line.classList.toggle('is-visible', Boolean(cue));
  line.ariaHidden = String(!cue);
  if (cue && !motionIsOff()) fading = fade(line, (cue.end - cue.start) * 1000);
}

function fade(line: HTMLElement, duration: number): Animation | null {
  if (typeof line.animate !== 'function') return null;
  // A 3 s cue fades for 220 ms at either end. One of 0.3 s fades for 100 ms, a third, so the
  // offsets stay in order.
  const edge = Math.min(longestFade, duration / 3) / duration;
  const animation = line.animate(
    [
      { offset: 0, opacity: 0, transform: 'translateY(6px)' },
      { offset: edge, opacity: 1, transform: 'translateY(0)' },
      { offset: 1 - edge, opacity: 1, transform: 'translateY(0)' },
      { offset: 1, opacity: 0, transform: 'translateY(-4px)' },
    ],
    { duration, fill: 'both' },
  );
  // Stays paused for good; showSubtitleAt sets its time.
  animation.pause();
  return animation;
}
