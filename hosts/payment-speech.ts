import type { AndroidBridge } from '../client/core/host/bridges';

interface PaymentSpeech {
  text: string;
  lang: string;
  rate: number;
}

/** What the app has said since the page was opened; the newest comes last. */
export const spoken: PaymentSpeech[] = [];

/** In a desktop browser that has voices it can be heard too. */
export const paymentSpeech = {
  speakMPReceipt(request) {
    const speech = readSpeech(request);
    if (!speech) return false;
    spoken.push(speech);
    const utterance = new SpeechSynthesisUtterance(speech.text);
    utterance.lang = speech.lang;
    utterance.rate = Math.min(2, Math.max(0.5, speech.rate));
    speechSynthesis.speak(utterance);
    return true;
  },
  stopMPReceiptSpeech: () => speechSynthesis.cancel(),
} satisfies AndroidBridge;

function readSpeech(request: string): PaymentSpeech | undefined {
  try {
    const { text, lang, rate } = JSON.parse(request);
    const isWhole = typeof text === 'string' && text !== '' && typeof lang === 'string' && Number.isFinite(rate);
    return isWhole ? { text, lang, rate } : undefined;
  } catch {
    // The app hands nothing to its voice that it can't read.
    return undefined;
  }
}
