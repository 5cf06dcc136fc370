/*
 * Keeps the speech settings of this device: the switch, the preset and the rate. The controls on
 * the page are the working copy, and other code asks them through the small readers here. Binding
 * first restores the controls from storage and then listens; each change writes all three values
 * back and renders the status anew. Controls missing from the page are tolerated and give the
 * defaults.
 */
import { $, setOptionalTextContent } from '../../core/dom';
import { readText, writeText } from '../../core/storage';
import { showRangeProgress } from '../../ui/settings/range-progress';
import { spanishSpeechVoices, speechAvailable, speechPreset, speechPresets } from './voices';

/** Whether the till speaks, whose voice it has and how fast: a matter of this device. */

const stored = {
  isOn: 'varno-checkout-speech-v1',
  voice: 'varno-checkout-voice-v1',
  rate: 'varno-checkout-speech-rate-v1',
} as const;

const switchBox = (): HTMLInputElement | null => $('#outageSpeakTotal');
const voiceList = (): HTMLSelectElement | null => $('#outageSpeechVoice');
const rateSlider = (): HTMLInputElement | null => $('#outageSpeechRate');

/**
 * A page without the switch counts as switched off.
 */
export const isSpeechOn = (): boolean => switchBox()?.checked === true;
/**
 * Without a list, or with a key that is unknown, this is the default preset and not undefined.
 */
export const chosenPreset = (): ReturnType<typeof speechPreset> => speechPreset(voiceList()?.value);

/** Between half and double speed. */
export function speechRateValue(): number {
  // An empty value counts as 1. A 3 is cut to 2, a 0.1 raised to 0.5, and a text that is no number
  // gives 1.
  const rate = Number(rateSlider()?.value || 1);
  return Number.isFinite(rate) ? Math.min(2, Math.max(0.5, rate)) : 1;
}

export const rateText = (): string => `${speechRateValue().toFixed(1)}×`;
export const setSpeechStatus = (text: string): void => setOptionalTextContent('outageSpeechStatus', text);

function renderSpeechRate(): void {
  setOptionalTextContent('outageSpeechRateValue', rateText());
  const slider = rateSlider();
  if (slider) showRangeProgress(slider);
}

export function renderSpeechSettings(): void {
  const isOn = isSpeechOn();
  // Disabled controls keep their values, so switching speech on again brings back the same voice
  // and speed.
  for (const control of [voiceList(), rateSlider()]) if (control) control.disabled = !isOn;
  renderSpeechRate();
  setSpeechStatus(isOn ? readiness() : '默认关闭；请先在手机中下载西班牙语语音包，播报无需连接 varnopos。');
}

/**
 * As many as there are presets; with fewer, some presets have to share a voice.
 */
const enoughVoices = 4;

/**
 * Goes from the worst case to the best: no speech at all, no Spanish voice, too few voices, ready.
 */
function readiness(): string {
  if (!speechAvailable()) return '这台设备不能播报语音。';
  const { length: count } = spanishSpeechVoices();
  const { label } = chosenPreset();
  if (count === 0) return '没有找到西班牙语声音，请先在系统里安装。';
  if (count < enoughVoices) return `已有 ${count} 个西班牙语声音，当前使用 ${label}，建议继续下载女声和男声。`;
  return `将用 ${label} 的声音播报，语速 ${rateText()}。`;
}

function saveSpeechSettings(): void {
  writeText(stored.isOn, isSpeechOn() ? '1' : '0');
  writeText(stored.voice, chosenPreset().key);
  writeText(stored.rate, String(speechRateValue()));
  renderSpeechSettings();
}

/**
 * Speech is on only if exactly "1" was stored, so a device without stored settings starts silent.
 */
function restore(): void {
  const [box, list, slider] = [switchBox(), voiceList(), rateSlider()];
  if (box) box.checked = readText(stored.isOn) === '1';
  if (list) {
    // The options must be there before the value is set, because a select ignores a value that it
    // has no option for.
    list.replaceChildren(...speechPresets.map(({ key, label }) => new Option(label, key)));
    // Goes through the preset lookup, so that a stored key no longer in use selects the default
    // and not an empty entry.
    list.value = speechPreset(readText(stored.voice)).key;
  }
  if (slider) slider.value = readText(stored.rate) || '1';
}

export function bindSpeechSettings(): void {
  restore();
  for (const control of [switchBox(), voiceList(), rateSlider()]) {
    control?.addEventListener('change', saveSpeechSettings);
  }
  // While the slider is dragged only its display follows; the change event at the end saves the
  // rate.
  rateSlider()?.addEventListener('input', renderSpeechRate);
  // Asking for the voices makes the browser read them.
  renderSpeechSettings();
  // With the switch off, the rendering above returns its text without asking for voices, so they
  // are asked for here.
  spanishSpeechVoices();
  // Voices may arrive after the page is bound, and the status then has to count them again.
  if (speechAvailable()) window.speechSynthesis.addEventListener?.('voiceschanged', renderSpeechSettings);
}
