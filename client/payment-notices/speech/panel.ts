/*
 * Builds the settings for announcements and accounts and reads them back. The first rendering
 * writes the whole form from mpConsole.settings and adds its listeners; later ones refresh only
 * the account details, so that unsaved input survives. Saving and testing both put the form's
 * values into mpConsole.settings, where announcePayment finds them, but only saving also writes
 * them to the device. showVoices refills the voice list by itself, since browsers may load their
 * voices late.
 */
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { icon } from '../../ui/look/icons';
import { showRangeProgress } from '../../ui/settings/range-progress';
import { openAccountForm } from '../account/connection-form';
import { fundingLooks } from '../console-state/funding';
import { type MPNoticeSettings, mpConsole } from '../console-state/state';
import { announcePayment } from './announcements';
import { defaultSettings, isRemembered, keepSettings, longestTemplate } from './settings';
import { page } from './speaker';

/**
 * The type is only asserted, not checked: whoever names another control must be sure that the id
 * belongs to one.
 */
const field = <Control extends HTMLElement = HTMLInputElement>(id: string): Control | null => $<Control>(`#${id}`);

/**
 * The leading space lets the mark follow directly on the closing quote of the attribute before it.
 */
const chosen = (isChosen: boolean, mark: 'selected' | 'checked'): Markup => (isChosen ? rawHtml(` ${mark}`) : html``);

/**
 * A further language needs more than an entry here: saveNoticeSettings and readSettings turn
 * everything but zh-CN into es-AR.
 */
const languages = { 'es-AR': '西班牙语', 'zh-CN': '中文' } as const;

function languageOptions(settings: MPNoticeSettings): Markup[] {
  return Object.entries(languages).map(
    ([lang, label]) => html`<option value="${lang}"${chosen(lang === settings.lang, 'selected')}>${label}</option>`,
  );
}

function voiceOptions(voice: string): Markup {
  // Matches the start of the language tag in either case: es-MX and zh-TW are listed, en-US is
  // not.
  const names = (page.speaker?.voices() ?? []).filter(({ lang }) => /^(?:es|zh)/i.test(lang)).map(({ name }) => name);
  // The browser may not have loaded it yet; saving the settings must not take it away.
  const offered = voice && !names.includes(voice) ? [voice, ...names] : names;
  // The empty name matches no voice, so chooseVoice then goes by the language.
  return html`<option value="">系统默认声音</option>${offered.map(
    (name) => html`<option value="${name}"${chosen(name === voice, 'selected')}>${name}</option>`,
  )}`;
}

/**
 * Empty until a snapshot has come. Channels that readSettings would filter out are marked as
 * lasting only while the page is open.
 */
function channelTicks({ channels }: MPNoticeSettings): Markup[] {
  return Object.entries(mpConsole.snapshot?.channels ?? {}).map(
    ([channel, label]) =>
      html`<label class="tick"><input type="checkbox" data-mp-speech-channel="${channel}"${chosen(channels.includes(channel), 'checked')}><i>${rawHtml(icon('check'))}</i><span>${label}${!isRemembered(channel) && html`<small>仅本次打开有效</small>`}</span></label>`,
  );
}

/**
 * The id links the switch to saveNoticeSettings, which reads it back by that name.
 */
const switchHtml = (id: string, label: string, isOn: boolean): Markup =>
  html`<label class="switch"><input type="checkbox" role="switch" id="${id}"${chosen(isOn, 'checked')}><i aria-hidden="true"></i><span>${label}</span></label>`;

function announcementsHtml(settings: MPNoticeSettings): Markup {
  const channels = channelTicks(settings);
  // Without channels the whole fieldset is left out, and saveNoticeSettings then finds no ticks
  // and keeps the former channels.
  return html`<section class="card mp-settings-card"><h3>播报与提醒</h3><div class="mp-settings-switches">${switchHtml('mpSpeechEnabled', '新到账语音播报', settings.speech)}${switchHtml('mpNotifyEnabled', '新到账弹窗提醒', settings.notifications)}</div><div class="mp-settings-fields"><label class="field"><span class="cap">播报语言</span><select class="box" id="mpSpeechLanguage">${languageOptions(settings)}</select></label><label class="field"><span class="cap">声音</span><select class="box" id="mpSpeechVoice">${voiceOptions(settings.voice)}</select></label><label class="field"><span class="cap">语速<output id="mpSpeechRateValue"></output></span><input class="range" type="range" id="mpSpeechRate" min="0.5" max="2" step="0.1" value="${settings.rate}"></label></div><label class="field"><span class="cap">播报模板</span><textarea class="box" id="mpSpeechTemplate" rows="2" maxlength="${longestTemplate}">${settings.template}</textarea><span class="sub">{amount} 金额 · {currency} 币种 · {channel} 收款渠道 · {method} 资金来源</span></label>${
    channels.length > 0 &&
    html`<fieldset class="mp-settings-channels"><legend>播报哪些收款</legend>${channels}</fieldset>`
  }<div class="mp-settings-keys"><button class="key main" type="button" id="mpSaveSettings">保存播报设置</button><button class="key" type="button" id="mpTestSpeech">${rawHtml(icon('speaker', 'small'))}试听一次</button></div><p class="note">设置仅对当前终端、当前门店生效，在柏砚前台运行时播报。历史补查不补播；语音正在播放时按顺序接续，不额外增加静默间隔。</p></section>`;
}

/** Only the owner has the provider's access token. */
const isOwner = (): boolean => services.selectedDatabaseResource()?.is_owner === true;

/**
 * The paragraphs for accounts and delivery start empty and are filled by showAccounts; the last
 * container stays empty until openConnection puts the form there.
 */
const accountCard = (): Markup =>
  html`<section class="card mp-settings-card"><h3>账户与官方通知</h3><p class="mp-settings-accounts" id="mpSettingsAccounts"></p><p class="note" id="mpSettingsDelivery"></p><div class="mp-settings-keys"><button class="key" type="button" id="mpConnectAccount"${!isOwner() && rawHtml(' disabled')}>连接收款账户</button></div>${!isOwner() && html`<p class="note">只有店主可以连接收款账户。</p>`}<div id="mpAccountForm"></div></section>`;

function accountNames(): Markup {
  const accounts = mpConsole.snapshot?.accounts ?? [];
  if (accounts.length === 0) return html`还没有连接收款账户`;
  // The separator stands before each name but the first, so two accounts read A、B with nothing
  // trailing.
  return html`${accounts.map(
    ({ name, notification_url }, index) =>
      html`${index > 0 && '、'}${name}${notification_url && html` <small>${notification_url}</small>`}`,
  )}`;
}

/** They may be others by now, while what is typed beside them stays. */
function showAccounts(): void {
  setHtml(field('mpSettingsAccounts'), accountNames());
  const delivery = field('mpSettingsDelivery');
  // Without a snapshot, or in another mode than webhook, the text says that no verified notice has
  // come.
  const isNotified = mpConsole.snapshot?.delivery.mode === 'webhook';
  if (delivery) delivery.textContent = isNotified ? '已收到并验证官方通知。' : '还没有收到经过验证的官方通知。';
}

/**
 * Runs once after the form is built, because the slider reports only later moves. The figure is
 * shown with a decimal comma: 1.5 becomes 1,5.
 */
function showRate(): void {
  const rate = field('mpSpeechRate');
  const value = field<HTMLOutputElement>('mpSpeechRateValue');
  if (!rate || !value) return;
  showRangeProgress(rate);
  value.textContent = `${rate.value.replace('.', ',')} 倍`;
}

/** What the form says is in force at once. Answers whether the device keeps it, if it is to. */
function saveNoticeSettings(persist = true): boolean {
  // Needed for the channels, the one setting that can't be read from the form while no ticks are
  // shown.
  const former = mpConsole.settings ?? defaultSettings();
  const ticks = [...document.querySelectorAll<HTMLInputElement>('[data-mp-speech-channel]')];
  const settings: MPNoticeSettings = {
    speech: field('mpSpeechEnabled')?.checked === true,
    notifications: field('mpNotifyEnabled')?.checked === true,
    lang: field('mpSpeechLanguage')?.value === 'zh-CN' ? 'zh-CN' : 'es-AR',
    voice: field('mpSpeechVoice')?.value ?? '',
    rate: Number(field('mpSpeechRate')?.value),
    template: field('mpSpeechTemplate')?.value.trim().slice(0, longestTemplate) ?? '',
    // Before the first answer of the server there is nothing to choose from.
    channels:
      ticks.length > 0
        ? ticks.filter(({ checked }) => checked).map(({ dataset }) => dataset.mpSpeechChannel ?? '')
        : former.channels,
  };
  // Set before anything is stored, so the choices hold for the open page even if the device
  // refuses them.
  mpConsole.settings = settings;
  // Without persist nothing is written and the answer is true. An empty scope can't be stored
  // under and counts as a failure.
  if (!persist || keepSettings(mpConsole.scope, settings)) return true;
  services.notice('播报设置没能保存在这台设备上：存储空间已满或被禁用。', true);
  return false;
}

function testSpeech(): void {
  // announcePayment reads mpConsole.settings, so the form has to be taken over first, or the
  // former voice and template would be heard.
  saveNoticeSettings(false);
  // The sample has neither direction nor status, so it is not refused. The speech switch isn't
  // consulted either: the test can be heard while announcements are off.
  announcePayment(
    {
      income_minor: 540_000,
      currency: 'ARS',
      channel: 'qr',
      channel_label: '扫码',
      method: 'debit_card',
      method_label: fundingLooks.debit_card.label,
    },
    true,
  );
}

function openConnection(): void {
  const container = field('mpAccountForm');
  // showAccounts is handed over so that the names can be redrawn without rebuilding the form
  // around them.
  if (container) openAccountForm(container, showAccounts);
}

/** What is typed stays while the payments are read anew in the background. */
export function renderNoticeSettings(content: HTMLElement): void {
  // This switch stands for the whole form: while it exists, neither the markup nor the listeners
  // are set again.
  if (!field('mpSpeechEnabled')) {
    const settings = mpConsole.settings ?? defaultSettings();
    setHtml(content, html`<div class="mp-settings">${announcementsHtml(settings)}${accountCard()}</div>`);
    showRate();
    field('mpSpeechRate')?.addEventListener('input', showRate);
    // Success is told only if the device kept the settings; saveNoticeSettings reports a failure
    // itself. The arrow function also keeps the click event from being passed as persist.
    field('mpSaveSettings')?.addEventListener('click', () => saveNoticeSettings() && services.notice('播报设置已保存'));
    field('mpTestSpeech')?.addEventListener('click', testSpeech);
    field('mpConnectAccount')?.addEventListener('click', openConnection);
  }
  showAccounts();
}

export function showVoices(): void {
  const voices = field<HTMLSelectElement>('mpSpeechVoice');
  // A voice picked on the form goes before the saved one, as it may not have been saved yet.
  if (voices) setHtml(voices, voiceOptions(voices.value || mpConsole.settings?.voice || ''));
}
