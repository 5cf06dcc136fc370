/*
 * Plays a short sound for a tap by the first of three ways that works: the Android host, an audio
 * file or a synthesised tone. `playTapSound` settles loudness and choice, then asks the three in
 * that order, and each answers false to hand over to the next. Audio elements are kept per choice
 * and one audio context is shared, so later taps reuse them.
 */
import type { SoundChoice } from '../services';
import { settings, soundChoice, soundChoices, volumeWithin } from './settings';

const players = new Map<string, HTMLAudioElement>();
let tones: AudioContext | null = null;

const canPlayFiles = (): boolean => typeof window.Audio === 'function';
const canPlayTones = (): boolean => typeof window.AudioContext === 'function';
const hostPlays = (): boolean => typeof window.VarnoAndroid?.playTapSound === 'function';

export function soundSupported(): boolean {
  return hostPlays() || canPlayFiles() || canPlayTones();
}

/** Answers whether a sound was started. */
export function playTapSound(volume?: number, choiceId: string = settings.soundChoice): boolean {
  // A missing volume and an unusable one both end at the current setting. Zero means mute and
  // stops before any of the three ways is tried.
  const loudness = volumeWithin(volume ?? settings.soundVolume, settings.soundVolume);
  if (loudness === 0) return false;
  const choice = soundChoice(choiceId);
  return playInHost(choice, loudness) || (canPlayFiles() && playFile(choice, loudness)) || playTone(choice, loudness);
}

function playInHost({ nativeIndex }: SoundChoice, volume: number): boolean {
  if (nativeIndex === undefined) return false;
  try {
    // Just a literal `true` counts as played, so a host that returns nothing leads on to the file.
    // A volume of 0.4 would round to 0, hence the least value of 1.
    return window.VarnoAndroid?.playTapSound?.(Math.max(1, Math.round(volume)), nativeIndex) === true;
  } catch {
    return false;
  }
}

function playerOf({ id, file }: SoundChoice): HTMLAudioElement {
  const known = players.get(id);
  if (known) return known;
  const player = new Audio(file);
  player.preload = 'auto';
  players.set(id, player);
  return player;
}

/**
 * Volume 50 sets the player to 0.04 + 0.46 × 0.25 = 0.155, and volume 100 to 0.5.
 */
function playFile(choice: SoundChoice, volume: number): boolean {
  try {
    const player = playerOf(choice);
    // Stopping and rewinding makes a quick second tap start the sound afresh instead of letting
    // the first run on.
    player.pause();
    player.currentTime = 0;
    // The ear hears small volumes as louder than they are.
    player.volume = 0.04 + 0.46 * (volume / 100) ** 2;
    player.play().catch(() => {
      // before the first touch the browser allows no sound
    });
    // The browser's refusal arrives later through the promise, so it no longer leads to a tone.
    return true;
  } catch {
    return false;
  }
}

function playTone(choice: SoundChoice, volume: number): boolean {
  if (!canPlayTones()) return false;
  try {
    // A closed context can't be resumed, so a new one takes its place.
    if (!tones || tones.state === 'closed') tones = new AudioContext();
    const context = tones;
    if (context.state === 'suspended') {
      context.resume().then(
        () => soundTone(context, choice, volume),
        () => {
          // stays silent until the browser allows sound
        },
      );
      // Answers before the context has resumed; the tone follows once it has.
      return true;
    }
    if (context.state !== 'running') return false;
    soundTone(context, choice, volume);
    return true;
  } catch {
    return false;
  }
}

/** A short falling tick; each choice has a pitch of its own. */
function soundTone(context: AudioContext, choice: SoundChoice, volume: number): void {
  const start = context.currentTime;
  const place = soundChoices.indexOf(choice);
  const tone = context.createOscillator();
  const loudness = context.createGain();
  tone.type = 'triangle';
  // The first choice falls from 320 to 270 Hz within 45 ms, the sixth from 500 to 425 Hz.
  tone.frequency.setValueAtTime(320 + 36 * place, start);
  tone.frequency.exponentialRampToValueAtTime(270 + 31 * place, start + 0.045);
  // An exponential ramp can neither start from nor reach zero, so 0.0001 stands for silence. At
  // volume 1 the peak would be 0.00055 and is lifted to 0.001.
  loudness.gain.setValueAtTime(0.0001, start);
  loudness.gain.exponentialRampToValueAtTime(Math.max(0.001, 0.055 * (volume / 100)), start + 0.006);
  loudness.gain.exponentialRampToValueAtTime(0.0001, start + 0.07);
  tone.connect(loudness).connect(context.destination);
  tone.start(start);
  // Ends 5 ms after the fade, so the tone isn't cut off while it can be heard.
  tone.stop(start + 0.075);
}

/** So that the first tap is heard at once. */
export function preloadSound(): void {
  if (hostPlays() || !canPlayFiles()) return;
  try {
    playerOf(soundChoice(settings.soundChoice)).load();
  } catch {
    // it loads when it is played
  }
}
