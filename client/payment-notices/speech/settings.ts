import type { PaymentChannel } from '../../../contract/payment-notices';
import { isRecord } from '../../core/json-record';
import { readJson, writeJson } from '../../core/storage';
import type { MPNoticeSettings } from '../console-state/state';

export const longestTemplate = 240;

/** Those by which customers pay who may be standing at the till. Only they are remembered. */
const usualChannels: readonly string[] = [
  'qr',
  'point',
  'point_tap',
  'transfer',
  'online',
] satisfies readonly PaymentChannel[];

export const isRemembered = (channel: string): boolean => usualChannels.includes(channel);

export const defaultSettings = (): MPNoticeSettings => ({
  speech: false,
  notifications: true,
  lang: 'es-AR',
  voice: '',
  rate: 1,
  // Understood in either language and short: the cashier waits for the amount, and the next payment for its turn.
  template: 'Mercado Pago: {amount} {currency}, {channel}, {method}',
  channels: [...usualChannels],
});

/** The way to the shop doesn't matter: whoever comes through the internet tomorrow hears of the same payments. */
const keyOf = (scope: string): string => `varno-payment-announcements:${scope}`;

export function readSettings(scope: string): MPNoticeSettings {
  const usual = defaultSettings();
  const stored = readJson(keyOf(scope));
  if (!isRecord(stored)) return usual;
  const { channels, template, lang } = stored;
  return {
    ...usual,
    ...stored,
    channels: Array.isArray(channels) ? channels.filter(isRemembered) : usual.channels,
    template: typeof template === 'string' ? template.slice(0, longestTemplate) : usual.template,
    lang: lang === 'zh-CN' ? lang : 'es-AR',
  };
}

/** Somebody has chosen here that he wants to hear or see them. */
export function areAnnouncementsKept(scope: string): boolean {
  const stored = readJson(keyOf(scope));
  return isRecord(stored) && (stored.speech === true || stored.notifications === true);
}

/** Answers whether they were kept. */
export const keepSettings = (scope: string, settings: MPNoticeSettings): boolean =>
  scope !== '' && writeJson(keyOf(scope), settings);
