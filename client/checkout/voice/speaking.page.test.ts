/*
 * Tests the spoken total on a till page, from the settings' controls to the utterance handed to
 * the browser. A fake speech synthesis takes the place of the browser's: it offers whatever the
 * voices variable holds at that moment and collects what it is asked to say. Each test opens the
 * page itself, after setting other voices or a desktop platform where it needs them. The choice of
 * a voice for each preset is also checked directly, without a page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SpeechPack } from '../../../contract/checkout';
import { element, pretendHost } from '../../ui/page-under-test';
import { openTillPage } from '../till-under-test';
import { speakCheckoutTotal } from './speaking';
import { startVoice } from './start';
import { chooseSpeechVoice, speechPresets } from './voices';

type Voice = Pick<SpeechSynthesisVoice, 'name' | 'lang'>;

/**
 * Filled by the fake speak and emptied before each test; the array itself must stay the same one,
 * because speak holds on to it.
 */
const spoken: SpeechSynthesisUtterance[] = [];
let voices: Voice[] = [];
/**
 * A real EventTarget, so that the code can listen for voiceschanged and a test can send it. Voices
 * are read through a function, which lets a test replace the list while a call is waiting.
 */
const synthesis = Object.assign(new EventTarget(), {
  getVoices: () => voices,
  cancel: () => {},
  // Records the utterance and fires none of its events, so the messages for start, end and error
  // do not appear in these tests.
  speak: (utterance: SpeechSynthesisUtterance) => void spoken.push(utterance),
});
/**
 * Takes just the text; the voice, language, rate and pitch that the code assigns later become
 * plain properties that can be compared.
 */
class Utterance {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
}

const status = (): string | null => element('#outageSpeechStatus').textContent;
const speakerSwitch = () => element<HTMLInputElement>('#outageSpeakTotal');
/**
 * Unless a test passes its own api, requests through it fail, as for a shop without a speech pack.
 */
const open = (api = async (): Promise<never> => Promise.reject(new Error('没有语音包'))): void => {
  openTillPage({ api: api as never });
  startVoice();
};

beforeEach(() => {
  // The settings live in local storage, and a switch left on by one test would make the next one
  // speak.
  localStorage.clear();
  spoken.length = 0;
  voices = [{ name: 'Elena', lang: 'es_AR' }];
  vi.stubGlobal('speechSynthesis', synthesis);
  vi.stubGlobal('SpeechSynthesisUtterance', Utterance);
});
afterEach(() => {
  vi.unstubAllGlobals();
  delete window.LumatraPlatform;
  pretendHost();
});

test('the till is silent until somebody wants it to speak, and remembers how', async () => {
  open();
  const before = status();
  // A switched-off till returns before it touches the status, so the text is the same as before
  // the call.
  expect([await speakCheckoutTotal(2100), status()]).toEqual([false, before]);
  speakerSwitch().click();
  const [rate, voice] = [
    element<HTMLInputElement>('#outageSpeechRate'),
    element<HTMLSelectElement>('#outageSpeechVoice'),
  ];
  // Setting values from code fires no event. The single change event sent below saves all three
  // controls, the voice included.
  rate.value = '1.5';
  voice.value = 'male_tomas';
  rate.dispatchEvent(new Event('change'));
  // Opening again restores the choices from storage, which is what shows that they were
  // remembered.
  open();
  expect(await speakCheckoutTotal(2100)).toBe(true);
  expect(spoken).toMatchObject([{ text: 'veintiún pesos.', lang: 'es_AR', rate: 1.5, pitch: 0.9 }]);
  expect(element('#outageSpeechRateValue').textContent).toBe('1.5×');
});

test('of two totals in a row only the last is heard and told', async () => {
  open();
  speakerSwitch().click();
  // With no voices both calls have to wait, so the second is made before the first can speak.
  voices = [];
  const totals = [speakCheckoutTotal(100), speakCheckoutTotal(200)];
  voices = [{ name: 'Diego', lang: 'es-MX' }];
  // Wakes both waiting calls. The first finds a voice too, but is no longer the newest and gives
  // up without a message.
  synthesis.dispatchEvent(new Event('voiceschanged'));
  expect(await Promise.all(totals)).toEqual([false, true]);
  expect(spoken.map(({ text }) => text)).toEqual(['dos pesos.']);
});

test('without a Spanish voice the cashier is told where he looks', async () => {
  voices = [{ name: 'Anna', lang: 'de-DE' }];
  open();
  speakerSwitch().click();
  // No voiceschanged event comes, so this call waits its full 900 ms before it gives up.
  expect(await speakCheckoutTotal(100)).toBe(false);
  expect(element('#outagePaymentMessage').textContent).toBe(status());
  expect(status()).toContain('没有能播报金额的西班牙语声音');
});

test.each<[string, Voice[], (string | undefined)[]]>([
  ['one voice for all', [{ name: 'Elena', lang: 'es-AR' }], ['Elena', 'Elena', 'Elena', 'Elena']],
  [
    'Argentina first, then who sounds right',
    [
      { name: 'Jorge', lang: 'es-ES' },
      { name: 'Tomas', lang: 'es-AR' },
      { name: 'Elena', lang: 'es-ar-x' },
      { name: 'Esther', lang: 'est' },
    ],
    ['Elena', 'Elena', 'Jorge', 'Tomas'],
  ],
  ['nobody', [{ name: 'Juan', lang: 'en-US' }], [undefined, undefined, undefined, undefined]],
])('voices: %s', (_, installed, chosen) => {
  // In the second row Elena's "es-ar-x" still counts as Argentine, while "est" is another language
  // and not Spanish. Mateo finds nobody of his name and takes Jorge from the male names; Tomás
  // finds his namesake.
  expect(speechPresets.map((preset) => chooseSpeechVoice(preset, installed)?.name)).toEqual(chosen);
});

test('on the desktop the shop says whether there is a pack; the phone’s help is hidden there', async () => {
  const none: SpeechPack = { installed: false, download_available: false, supported: false, size_bytes: 0 };
  window.LumatraPlatform = { clientIdentity: () => ({ platform: 'WINDOWS' }) } as never;
  open(async () => none as never);
  const download = element<HTMLButtonElement>('#downloadOutageWindowsSpeechPack');
  // The status is written after the keys are set, so once this text is there the checks below can
  // run at once.
  await vi.waitFor(() => expect(element('#outageWindowsSpeechPackStatus').textContent).toContain('没有可下载'));
  expect([download.disabled, element('#outageWindowsSpeechPack').hidden]).toEqual([true, false]);
  expect(element('#openOutageVoicePackHelp').hidden).toBe(true);
});
