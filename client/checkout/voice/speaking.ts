/*
 * Speaks the total due, first with a voice of the device and, failing that, on the desktop with
 * sound fetched from the shop's server. Each call takes a number from a shared counter, and after
 * each wait it compares that number with the newest one. A call that has been overtaken falls
 * silent and reports nothing. If neither way works, the newest call tells the cashier to say the
 * amount himself.
 */
import { checkoutPaths } from '../../../contract/checkout';
import type { Cents } from '../../../contract/values';
import { setOptionalTextContent } from '../../core/dom';
import { spanishAmountSpeech } from './spanish-amounts';
import { chosenPreset, isSpeechOn, rateText, setSpeechStatus, speechRateValue } from './speech-settings';
import { isWindowsClient } from './voice-pack';
import { speechAvailable, waitForSpeechVoice } from './voices';

/** Tells the customer in Spanish what is due. Whoever pays next interrupts the last amount. */

type Preset = ReturnType<typeof chosenPreset>;

/**
 * Counts the calls that got past the switch. A call is current as long as its own number equals
 * this one.
 */
let lastRequest = 0;

/** True when it can be heard. */
export async function speakCheckoutTotal(cents: Cents): Promise<boolean> {
  if (!isSpeechOn()) return false;
  lastRequest += 1;
  const request = lastRequest;
  // Read once, before any waiting, so that both ways of speaking use the same preset even if the
  // list is changed meanwhile.
  const preset = chosenPreset();
  if (await speakTotalOnDevice(cents, preset, request)) return true;
  if (await speakTotalThroughWindowsPack(cents, preset, request)) return true;
  // An overtaken call also ends up here with nothing spoken, and its failure message would cover
  // the status of the newer one.
  if (request === lastRequest) tellFailure('没有能播报金额的西班牙语声音，请直接告诉顾客金额。');
  return false;
}

/**
 * Written in two places, since the cashier may be looking at the payment and not at the speech
 * settings.
 */
function tellFailure(text: string): void {
  setSpeechStatus(text);
  setOptionalTextContent('outagePaymentMessage', text);
}

async function speakTotalOnDevice(cents: Cents, preset: Preset, request: number): Promise<boolean> {
  if (!speechAvailable()) return false;
  const voice = await waitForSpeechVoice(preset);
  // The wait for a voice can last close to a second, in which another total may have been asked
  // for.
  if (!voice || request !== lastRequest) return false;
  const utterance = new SpeechSynthesisUtterance(spanishAmountSpeech(cents));
  utterance.voice = voice;
  utterance.lang = voice.lang || 'es-AR';
  utterance.rate = speechRateValue();
  utterance.pitch = preset.pitch;
  utterance.volume = 1;
  // Cancelling an utterance can still fire its end or error event. Without this check the old
  // amount would overwrite the status of the new one.
  const ifNewest = (tell: () => void) => (): void => {
    if (request === lastRequest) tell();
  };
  utterance.onstart = ifNewest(() => setSpeechStatus(`${preset.label} 正在播报，语速 ${rateText()}。`));
  utterance.onend = ifNewest(() => setSpeechStatus(`播报完成：${preset.label}。`));
  utterance.onerror = ifNewest(() => tellFailure('金额没有播报成功，请直接告诉顾客。'));
  // The browser queues utterances, so without cancelling, the new amount would be heard after the
  // old one.
  window.speechSynthesis.cancel();
  window.speechSynthesis.speak(utterance);
  return true;
}

/** The desktop's own pack has two voices, and `female_sofia` is the one for all presets but Mateo. */
async function speakTotalThroughWindowsPack(cents: Cents, { key }: Preset, request: number): Promise<boolean> {
  if (!isWindowsClient() || request !== lastRequest) return false;
  const preset = key === 'male_mateo' ? key : 'female_sofia';
  // Cents are sent whole and not below zero, the same limits that the spoken text applies.
  const query = new URLSearchParams({ cents: String(Math.max(0, Math.round(cents))), preset });
  try {
    const reply = await fetch(`${checkoutPaths.speechPack}/speech?${query}`);
    if (!reply.ok || request !== lastRequest) return false;
    const sound = await reply.blob();
    // Reading the sound takes time as well; an overtaken call must not stop the player of a newer
    // one.
    if (request !== lastRequest) return false;
    await playOnce(sound);
    if (request === lastRequest) setSpeechStatus('正在用语音包播报金额。');
    return true;
  } catch {
    return false;
  }
}

let player: HTMLAudioElement | undefined;

/**
 * Resolves when playback has begun, not when it has ended. A refusal by the browser is passed on,
 * and the caller turns it into false.
 */
async function playOnce(sound: Blob): Promise<void> {
  // Pausing the previous sound also fires its pause event, which releases its address.
  player?.pause();
  const address = URL.createObjectURL(sound);
  const release = (): void => URL.revokeObjectURL(address);
  player = new Audio(address);
  // An object address keeps its blob in memory until it is revoked, so whichever of these events
  // comes first releases it.
  for (const end of ['ended', 'error', 'pause']) player.addEventListener(end, release, { once: true });
  try {
    await player.play();
  } catch (error) {
    // If playback never began, none of the events above need come.
    release();
    throw error;
  }
}
