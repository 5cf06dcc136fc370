/*
 * Runs the speech settings, the announcements and the settings panel together in a page, with a
 * speaker that records what it is asked to say. The services are registered once for all tests,
 * while the page, the storage, the shop and the snapshot are set anew before each one. Tests then
 * act through `services` and the page's elements, and read the outcome from the texts given to
 * `speak`, the calls of `notice` and `mpConsole.settings`.
 */
import { beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { element, pretendHidden } from '../../ui/page-under-test';
import { mpConsole } from '../console-state/state';
import { chooseShop, freshPage, notice, payment, snapshot } from '../console-under-test';
import { defaultSettings } from './settings';
import { chooseVoice, page, type Speaker } from './speaker';
import { startSpeech } from './start';

/**
 * Does nothing by default, so no failure is reported unless a test gives it an implementation that
 * calls the second argument.
 */
const speak = vi.fn<Speaker['speak']>();
const speaker: Speaker = {
  voices: () => [
    { name: 'Paulina', lang: 'es-MX' },
    { name: 'Ting-Ting', lang: 'zh-CN' },
    { name: 'Anna', lang: 'de-DE' },
  ],
  followVoices: () => {},
  speak,
  stop: () => {},
};
const said = (): string[] => speak.mock.calls.map(([{ text }]) => text);
/**
 * Has to match the scope that `takeOver` sets, or the stored settings would be looked for under
 * another key.
 */
const settingsOf = (shop: string): string => `varno-payment-announcements:${shop}|a`;

/** The page takes over the chosen shop. */
function takeOver(shop: string): void {
  chooseShop(shop);
  // `loadNoticeSettings` reads by this scope, so it is set before the call below.
  mpConsole.scope = `${shop}|a`;
  services.loadNoticeSettings();
}

function openSettings(): HTMLElement {
  const content = element('#mpViewContent');
  services.renderNoticeSettings(content);
  return content;
}

const input = (id: string): HTMLInputElement => element<HTMLInputElement>(`#${id}`);

beforeAll(() => {
  freshPage();
  // `startSpeech` hands `showVoices` to the speaker it finds at that moment, so this one has to be
  // in place first.
  page.speaker = speaker;
  startSpeech();
});

beforeEach(() => {
  freshPage();
  // A reset drops the implementation a test has given as well as the recorded calls; otherwise a
  // failing speaker would stay for the next test.
  speak.mockReset();
  page.speaker = speaker;
  // Emptied before `takeOver` reads it, so that each test begins with the default settings.
  localStorage.clear();
  takeOver('shop 1');
  mpConsole.snapshot = snapshot({ channels: { qr: '二维码', transfer: '转账', pix: 'Pix' } });
});

describe('what the device has kept', () => {
  test.each([
    ['another language is Spanish', { lang: 'de-DE' }, { lang: 'es-AR' }],
    ['a long template is cut', { template: 'a'.repeat(300) }, { template: 'a'.repeat(240) }],
    ['no list of channels is the usual one', { channels: 'qr' }, { channels: defaultSettings().channels }],
    ['unknown channels are forgotten', { channels: ['qr', 'pix', 4] }, { channels: ['qr'] }],
    ['what isn’t a record counts for nothing', 7, {}],
  ])('%s', (_what, stored, expected) => {
    localStorage.setItem(settingsOf('shop 1'), JSON.stringify(stored));
    services.loadNoticeSettings();
    // Compared as a whole: whatever a case doesn't name must have come out as the default. A
    // number in place of a record therefore gives the defaults alone.
    expect(mpConsole.settings).toEqual({ ...defaultSettings(), ...expected });
  });
});

describe('a payment', () => {
  const template = '{amount} {currency}';
  test('is said as the settings want it', () => {
    // The default settings have speech switched off, and the payment is said all the same:
    // `announcePayment` doesn't go by that switch.
    services.announcePayment(payment());
    mpConsole.settings = { ...defaultSettings(), template, lang: 'zh-CN' };
    services.announcePayment(payment());
    expect(said()).toEqual(['Mercado Pago: 1.500 ARS, QR, Dinero disponible', '1,500 ARS']);
  });

  test.each([
    ['was paid out', { direction: 'expense' as const }, '这是一笔支出，不作到账播报'],
    ['hasn’t arrived', { status: 'pending' as const }, '这笔交易尚未成功到账，不能播报成功'],
  ])('that %s is never said; whoever asks for it hears why', (_what, record, refusal) => {
    // Without the second argument the refusal is silent. With `true`, as below, the same payment
    // brings one notice with the reason, and still nothing is said.
    services.announcePayment(payment(record));
    expect(notice).not.toHaveBeenCalled();
    services.announcePayment(payment(record), true);
    expect(notice.mock.calls).toEqual([[refusal, true]]);
    expect(said()).toEqual([]);
  });

  test('isn’t said in a window that nobody sees', () => {
    pretendHidden(true);
    services.announcePayment(payment());
    // Put back before the expectation, so that a failing one can't leave the page hidden for later
    // tests.
    pretendHidden(false);
    expect(said()).toEqual([]);
  });

  test('that can’t be said is shown together with the reason', () => {
    mpConsole.settings = { ...defaultSettings(), template };
    speak.mockImplementation((_speech, fail) => fail('not-allowed'));
    services.announcePayment(payment());
    // No speaker at all is another case than one that fails, and has its own reason in the notice.
    page.speaker = null;
    services.announcePayment(payment());
    expect(notice.mock.calls).toEqual([
      ['1.500 ARS（请先点一下页面，浏览器才能播报出声）', true],
      ['1.500 ARS（这个浏览器不能播报语音）', true],
    ]);
  });

  test('is handed to the phone app with the speed as it is kept', () => {
    // `false` means that the phone couldn't say it. The browser's speaker isn't tried in its
    // place; the text is shown instead.
    const speakMPReceipt = vi.fn(() => false);
    Object.assign(window, { VarnoAndroid: { speakMPReceipt } });
    mpConsole.settings = { ...defaultSettings(), template, rate: 3 };
    services.announcePayment(payment());
    // Removed before the expectations, or a failure here would send the payments of later tests to
    // the phone app too.
    Reflect.deleteProperty(window, 'VarnoAndroid');
    expect(speakMPReceipt.mock.calls).toEqual([['{"text":"1.500 ARS","lang":"es-AR","rate":3}']]);
    expect(said()).toEqual([]);
    expect(notice.mock.calls).toEqual([['1.500 ARS（手机没能播报出声，请检查语音设置）', true]]);
  });
});

// The name comes before the language: Anna is chosen for es-AR although her voice is de-DE. A name
// that isn't in the list falls back to the language, and where no voice speaks that either, none
// is chosen.
test.each([
  ['the chosen voice', 'Anna', 'es-AR', 'Anna'],
  ['else one that speaks the language', 'gone', 'zh-CN', 'Ting-Ting'],
  ['else the system’s', '', 'fr-FR', undefined],
])('the browser speaks with %s', (_what, voice, lang, expected) => {
  expect(chooseVoice(speaker.voices(), { voice, lang })?.name).toBe(expected);
});

describe('the settings', () => {
  test('are kept for one shop and found again there', () => {
    openSettings();
    input('mpSpeechEnabled').checked = true;
    input('mpSpeechVoice').value = 'Ting-Ting';
    element<HTMLInputElement>('[data-mp-speech-channel="transfer"]').checked = false;
    element('#mpSaveSettings').click();
    const saved = { speech: true, voice: 'Ting-Ting', channels: ['qr'] };
    expect(mpConsole.settings).toMatchObject(saved);
    takeOver('shop 2');
    // Shop 2 has kept nothing, so it gets the defaults and not what shop 1 saved a moment ago.
    expect([services.hasSavedAnnouncements(), mpConsole.settings?.speech]).toEqual([false, false]);
    takeOver('shop 1');
    expect([services.hasSavedAnnouncements(), mpConsole.settings]).toEqual([true, expect.objectContaining(saved)]);
  });

  test('stay as they are being typed while payments come in; the accounts beside them follow', () => {
    const content = openSettings();
    input('mpSpeechTemplate').value = 'Entró {amount}';
    mpConsole.snapshot = snapshot({ accounts: [], delivery: { mode: 'webhook' } });
    // Drawn a second time into the same element: the typed template has to survive this, while
    // accounts and delivery are taken from the new snapshot.
    services.renderNoticeSettings(content);
    expect(input('mpSpeechTemplate').value).toBe('Entró {amount}');
    expect(element('#mpSettingsAccounts').textContent).toBe('还没有连接收款账户');
    expect(element('#mpSettingsDelivery').textContent).toBe('已收到并验证官方通知。');
  });

  test('can be tried without being kept', () => {
    openSettings();
    input('mpSpeechTemplate').value = '{amount} {channel} {method}';
    element('#mpTestSpeech').click();
    expect(said()).toEqual(['5.400 QR Tarjeta de débito']);
    // Reads the storage again: had the trial been saved, its template would come back here in
    // place of the default.
    services.loadNoticeSettings();
    expect(mpConsole.settings).toEqual(defaultSettings());
  });

  test('that the device can’t keep are in force, and that is said', () => {
    openSettings();
    input('mpSpeechEnabled').checked = true;
    // The methods of `localStorage` live on the prototype, so that is where the full storage is
    // imitated.
    const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('full', 'QuotaExceededError');
    });
    element('#mpSaveSettings').click();
    full.mockRestore();
    expect(notice.mock.calls).toEqual([[expect.stringContaining('没能保存'), true]]);
    expect(mpConsole.settings?.speech).toBe(true);
  });

  test('saved before anything was read keep the channels', () => {
    // Without a snapshot, saving has to leave the channels as they were and not store an empty
    // choice.
    mpConsole.snapshot = null;
    openSettings();
    element('#mpSaveSettings').click();
    expect(mpConsole.settings?.channels).toEqual(defaultSettings().channels);
  });
});
