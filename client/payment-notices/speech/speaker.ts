/** What is to be said, and how. */
interface Speech {
  readonly text: string;
  readonly lang: string;
  readonly rate: number;
  /** The name of a voice, or "". */
  readonly voice: string;
}

interface Voice {
  readonly name: string;
  readonly lang: string;
}

/** Says one text after the other. */
export interface Speaker {
  /** None until the browser has loaded them; then `followVoices` tells. */
  readonly voices: () => readonly Voice[];
  readonly followVoices: (tell: () => void) => void;
  readonly speak: (speech: Speech, onFailure: (reason: string) => void) => void;
  readonly stop: () => void;
}

/** The one that was chosen, or else one that speaks the language; undefined leaves it to the system. */
export function chooseVoice<Known extends Voice>(
  voices: readonly Known[],
  { voice, lang }: Pick<Speech, 'voice' | 'lang'>,
): Known | undefined {
  const speaksIt = (known: Known): boolean => known.lang.toLowerCase().startsWith(lang.slice(0, 2));
  return voices.find(({ name }) => name === voice) ?? voices.find(speaksIt);
}

const slowest = 0.5;
const fastest = 2;

/** Browsers forget what they are saying once nobody holds it, and then never tell how it ended. */
const beingSaid = new Set<SpeechSynthesisUtterance>();

const browser: Speaker = {
  voices: () => speechSynthesis.getVoices(),
  followVoices: (tell) => speechSynthesis.addEventListener?.('voiceschanged', tell),
  speak(speech, onFailure) {
    const utterance = new SpeechSynthesisUtterance(speech.text);
    utterance.lang = speech.lang;
    utterance.rate = Math.min(fastest, Math.max(slowest, Number(speech.rate) || 1));
    utterance.voice = chooseVoice(speechSynthesis.getVoices(), speech) ?? null;
    utterance.onend = () => beingSaid.delete(utterance);
    utterance.onerror = ({ error }) => {
      beingSaid.delete(utterance);
      if (error !== 'canceled' && error !== 'interrupted') onFailure(error);
    };
    beingSaid.add(utterance);
    speechSynthesis.speak(utterance);
  },
  stop: () => speechSynthesis.cancel(),
};

/** The page's own voice; null in a browser without one. Tests put theirs here. */
export const page: { speaker: Speaker | null } = { speaker: 'speechSynthesis' in window ? browser : null };
