/*
 * Writes the state of the recording into the page: the title that toggles it, the key beside it
 * and the status line. Nothing is remembered here, so the caller passes the full state and
 * repeated calls do no harm. Elements that are absent are passed over.
 */
import { $ } from '../../core/dom';

/** What the title and the key beside it say of the recording. */
type Playback = 'playing' | 'paused' | 'hidden';

export function showPlayback(playback: Playback): void {
  const plays = playback === 'playing';
  const title = $('#calendarAudioToggle');
  title?.classList.toggle('is-playing', plays);
  // The title is updated before the key is looked for, so it stays right on a page without the
  // key.
  title?.setAttribute('aria-pressed', String(plays));

  const control = $('#calendarAudioPlaybackControl');
  if (!control) return;
  control.classList.toggle('hidden', playback === 'hidden');
  control.setAttribute('aria-pressed', String(plays));
  control.setAttribute('aria-label', plays ? '暂停日历音频' : '继续播放日历音频');
  const write = (part: string, text: string): void => {
    const element = control.querySelector(`.calendar-audio-playback-${part}`);
    if (element) element.textContent = text;
  };
  write('icon', plays ? 'Ⅱ' : '▶');
  write('label', plays ? '暂停' : '继续');
}

/** `cause` stays on the line for whoever looks for the reason. */
export function showAudioFailure(text: string, cause: string): void {
  const line = $('#calendarAudioStatus');
  if (!line) return;
  line.dataset.audioError = cause;
  line.classList.add('error');
  // Role and urgency are set before the text, so that the new text is announced as an alert.
  line.setAttribute('role', 'alert');
  line.setAttribute('aria-live', 'assertive');
  line.textContent = text;
}

/**
 * Empties the line and makes it polite again, but leaves the cause of the last failure in its
 * dataset.
 */
export function clearAudioStatus(): void {
  const line = $('#calendarAudioStatus');
  if (!line) return;
  line.textContent = '';
  line.classList.remove('error');
  line.setAttribute('role', 'status');
  line.setAttribute('aria-live', 'polite');
}
