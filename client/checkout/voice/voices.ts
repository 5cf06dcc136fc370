/** The device has voices of its own, under names that differ from maker to maker. */

interface SpeechPreset {
  /**
   * Stored as the cashier's choice and used to look up the name parts below, so a changed key
   * loses both.
   */
  readonly key: string;
  readonly label: string;
  readonly gender: 'female' | 'male';
  /** Which of the fitting voices it takes, so that four presets sound like four people where there are as many. */
  readonly slot: number;
  /**
   * Multiplies the voice's normal pitch of 1, which keeps presets apart a little even when they
   * share one voice.
   */
  readonly pitch: number;
}

/**
 * Has a name of its own because it is also the preset for missing or unknown keys.
 */
const sofia: SpeechPreset = { key: 'female_sofia', label: 'Sofía', gender: 'female', slot: 0, pitch: 1.06 };

export const speechPresets: readonly SpeechPreset[] = [
  sofia,
  { key: 'female_valentina', label: 'Valentina', gender: 'female', slot: 1, pitch: 1 },
  { key: 'male_mateo', label: 'Mateo', gender: 'male', slot: 2, pitch: 0.94 },
  { key: 'male_tomas', label: 'Tomás', gender: 'male', slot: 3, pitch: 0.9 },
];

export const speechPreset = (key: string | undefined): SpeechPreset =>
  speechPresets.find((preset) => preset.key === key) ?? sofia;

/**
 * Written in lower case with and without accents, as voice names are lowered before comparing but
 * keep their accents.
 */
const nameParts: Readonly<Record<string, readonly string[]>> = {
  female_sofia: ['sofía', 'sofia'],
  female_valentina: ['valentina'],
  male_mateo: ['mateo'],
  male_tomas: ['tomás', 'tomas'],
};
/**
 * Used when no voice bears the preset's own name. Names stand in for gender, which the browser's
 * voices do not tell.
 */
const genderParts: Readonly<Record<SpeechPreset['gender'], readonly string[]>> = {
  female: ['elena', 'laura', 'maria', 'maría', 'sabina', 'paulina', 'monica', 'mónica', 'isabela'],
  male: ['raul', 'raúl', 'juan', 'jorge', 'diego', 'carlos', 'pablo'],
};

type Voice = Pick<SpeechSynthesisVoice, 'name' | 'lang'>;

const isOfLanguage = ({ lang }: Voice, tag: string): boolean => {
  // Some devices write "es_AR" and others "es-AR"; both become "es-ar". The hyphen in the test
  // below keeps "est" from passing as "es".
  const own = lang.toLowerCase().replaceAll('_', '-');
  return own === tag || own.startsWith(`${tag}-`);
};

export const speechAvailable = (): boolean =>
  'speechSynthesis' in window && typeof window.SpeechSynthesisUtterance === 'function';

/**
 * Without speech this is an empty list, so callers can count and choose without checking first.
 */
export const spanishSpeechVoices = (): SpeechSynthesisVoice[] =>
  speechAvailable() ? window.speechSynthesis.getVoices().filter((voice) => isOfLanguage(voice, 'es')) : [];

/** Argentine voices first, and among them those that sound like the preset's name. */
export function chooseSpeechVoice<Some extends Voice>(preset: SpeechPreset, voices: readonly Some[]): Some | null {
  const argentine = voices.filter((voice) => isOfLanguage(voice, 'es-ar'));
  const spanish = voices.filter((voice) => isOfLanguage(voice, 'es'));
  // Argentine voices are put in front, and as they are Spanish too, they appear a second time
  // further on.
  const matching = (parts: readonly string[] = []): Some[] =>
    [...argentine, ...spanish].filter(({ name }) => parts.some((part) => name.toLowerCase().includes(part)));
  // From the best fit to the loosest: the preset's name, its gender, any Argentine voice, any
  // Spanish one. The first pool that is not empty is used alone.
  const pools = [matching(nameParts[preset.key]), matching(genderParts[preset.gender]), argentine, spanish];
  const pool = pools.find(({ length }) => length > 0) ?? [];
  // The remainder wraps the slot round: slot 3 in a pool of two takes the second voice. An empty
  // pool gives NaN as the index, hence no voice and null.
  return pool[preset.slot % pool.length] ?? null;
}

/**
 * A customer is waiting for the amount, so after this time the caller goes on without a voice.
 */
const longestWaitMs = 900;

/** Browsers read their voices only when they are first asked for. */
export function waitForSpeechVoice(preset: SpeechPreset): Promise<SpeechSynthesisVoice | null> {
  const chosen = (): SpeechSynthesisVoice | null => chooseSpeechVoice(preset, spanishSpeechVoices());
  // Once the voices are loaded this answers at once, without a timer or a listener.
  const found = chosen();
  if (found) return Promise.resolve(found);
  return new Promise((resolve) => {
    const stop = new AbortController();
    // Ends the wait whichever way it comes, and takes away both the listener and the timer so that
    // nothing is left behind.
    const end = (voice: SpeechSynthesisVoice | null): void => {
      stop.abort();
      window.clearTimeout(timer);
      resolve(voice);
    };
    // Looks one last time, for browsers that load their voices without announcing it.
    const timer = window.setTimeout(() => end(chosen()), longestWaitMs);
    const look = (): void => {
      const voice = chosen();
      // A change that brings no Spanish voice does not end the wait; a later one may.
      if (voice) end(voice);
    };
    window.speechSynthesis.addEventListener?.('voiceschanged', look, { signal: stop.signal });
  });
}
