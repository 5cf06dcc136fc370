/*
 * Holds the feedback settings the page works with and turns whatever lies in storage into a
 * complete record within its limits. Stored values and changes both pass through
 * `feedbackSettings`, and the result is copied into the one shared `settings` object that other
 * modules read directly. Until `readSettings` has run, that object holds the defaults.
 */
import { readJson, writeJson } from '../../core/storage';
import type { FeedbackSettings, SoundChoice } from '../services';

const storageKey = 'lumatraInteractionFeedbackV1';

/**
 * The tuple type promises a first entry, so it can serve as default and fallback unchecked. The
 * order matters beyond that: a tone's pitch comes from the position in this list.
 */
export const soundChoices: readonly [SoundChoice, ...SoundChoice[]] = [
  { id: 'bamboo', name: '竹筒轻扣', nativeIndex: 2, file: '/sounds/ui/varno_ui_bamboo.wav' },
  {
    id: 'bell',
    name: '清亮小铃',
    nativeIndex: 3,
    file: '/sounds/ui/varno_ui_bell.wav?v=20260907-distinct-feedback-v2',
  },
  { id: 'mechanical', name: '机械轻拨', nativeIndex: 4, file: '/sounds/ui/varno_ui_mechanical.wav' },
  { id: 'marimba', name: '木琴', file: '/sounds/ui/varno_ui_marimba.wav' },
  { id: 'duotone', name: '电子双音', file: '/sounds/ui/varno_ui_duotone.wav' },
  { id: 'kalimba', name: '拇指琴', file: '/sounds/ui/varno_ui_kalimba.wav' },
];

const defaults: FeedbackSettings = {
  soundEnabled: false,
  soundVolume: 50,
  soundChoice: soundChoices[0].id,
  hapticEnabled: false,
  hapticStrength: 50,
};

/** An unknown sound is the first one. */
export function soundChoice(id: unknown): SoundChoice {
  return soundChoices.find((choice) => choice.id === id) ?? soundChoices[0];
}

function within(least: number, most: number, value: unknown, otherwise: number): number {
  // `Number(null)` and `Number('')` are both 0 and would pass for a real value, so they become NaN
  // and get the fallback.
  const number = value === null || value === '' ? Number.NaN : Number(value);
  return Number.isFinite(number) ? Math.min(most, Math.max(least, number)) : otherwise;
}

export const volumeWithin = (value: unknown, otherwise = defaults.soundVolume): number =>
  within(0, 100, value, otherwise);
export const strengthWithin = (value: unknown, otherwise = defaults.hapticStrength): number =>
  within(1, 100, value, otherwise);

export function feedbackSettings(stored: unknown): FeedbackSettings {
  // Spreading null adds nothing, so a stored null needs no case of its own.
  const given: Partial<Record<keyof FeedbackSettings, unknown>> = {
    ...defaults,
    ...(typeof stored === 'object' ? stored : {}),
  };
  return {
    soundEnabled: Boolean(given.soundEnabled),
    soundVolume: volumeWithin(given.soundVolume),
    soundChoice: soundChoice(given.soundChoice).id,
    hapticEnabled: Boolean(given.hapticEnabled),
    hapticStrength: strengthWithin(given.hapticStrength),
  };
}

/** The page's one record, good for the page even where nothing can be stored. */
export const settings: FeedbackSettings = { ...defaults };

export const storedFeedbackSettings = (): FeedbackSettings => feedbackSettings(readJson(storageKey));

export function readSettings(): void {
  Object.assign(settings, storedFeedbackSettings());
}

export function changeSettings(changes: Partial<FeedbackSettings>): void {
  // Copies into the same object, so every importer sees the change. A volume of 130 is kept and
  // stored as 100.
  Object.assign(settings, feedbackSettings({ ...settings, ...changes }));
  writeJson(storageKey, settings);
}
