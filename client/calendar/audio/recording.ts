import { whenParsed } from '../../core/dom';
import { cueIndexAt, cues, expandTimedCues, splitCaptionText } from './captions';
import { AUDIO_URL, toggle } from './playback';
import { fitSubtitle } from './subtitle';

/** A press on the calendar's title tells of a shop's year. */
export function publishRecording(): void {
  window.VarnoCalendarEasterEgg = { AUDIO_URL, cues, cueIndexAt, expandTimedCues, splitCaptionText, toggle };
  whenParsed(() => {
    document.addEventListener('click', ({ target }) => {
      const pressed =
        target instanceof Element && target.closest('#calendarAudioToggle, #calendarAudioPlaybackControl');
      if (pressed) void toggle();
    });
    window.addEventListener('resize', fitSubtitle);
    loadCaptionFont();
  });
}

/** So that the first caption needn't wait for it. */
function loadCaptionFont(): void {
  const line = document.getElementById('calendarEasterSubtitle');
  if (!line) return;
  document.fonts.load(`26px ${getComputedStyle(line).fontFamily}`, cues[0]?.text).catch(() => {
    // the device has others
  });
  void document.fonts.ready.then(fitSubtitle);
}
