/*
 * Checks the sentence that `spokenText` makes of a template, a payment and a language. Each case
 * lays its changes over one payment of 8490 ARS by QR and over the default settings.
 */
import { expect, test } from 'vitest';
import type { SpokenPayment } from '../inner-services';
import { defaultSettings } from './settings';
import { spokenText } from './spoken-text';

const payment: SpokenPayment = {
  income_minor: 849_000,
  currency: 'ARS',
  channel: 'qr',
  channel_label: '二维码',
  method: 'account_money',
  method_label: 'MP钱包',
};
const usual = defaultSettings().template;
const whole = '{amount} {currency}, {channel}, {method}';
/** From a newer server. */
const newChannel = { channel: 'carrier_pigeon', channel_label: '信鸽' } as unknown as SpokenPayment;
const newMethod = { method: 'barter', method_label: '以物易物' };

// 849_000 hundredths are said as 8.490 or 8,490 by language, without cents as they are zero;
// 12_345_678 keeps its 78. In the last case a label looks like a placeholder and is said as it
// stands, because the template is filled in a single pass.
test.each<[lang: 'es-AR' | 'zh-CN', template: string, changes: SpokenPayment, expected: string]>([
  ['es-AR', usual, {}, 'Mercado Pago: 8.490 ARS, QR, Dinero disponible'],
  ['es-AR', whole, { channel: 'transfer', method: 'bank_transfer' }, '8.490 ARS, Transferencia, Cuenta bancaria'],
  ['es-AR', whole, { funding_source: 'credit_card' }, '8.490 ARS, QR, Tarjeta de crédito'],
  ['es-AR', whole, { ...newChannel, ...newMethod }, '8.490 ARS, 信鸽, 以物易物'],
  ['es-AR', '{amount} {currency}', { income_minor: 12_345_678 }, '123.456,78 ARS'],
  ['zh-CN', '{amount} {currency}', { income_minor: 12_345_678 }, '123,456.78 ARS'],
  ['es-AR', 'Cobrado', {}, 'Cobrado'],
  ['zh-CN', usual, {}, 'Mercado Pago: 8,490 ARS, 二维码, MP钱包'],
  ['zh-CN', '{method} {channel}', { method_label: '{channel}' }, '{channel} 二维码'],
])('in %s, "%s" with %o is said "%s"', (lang, template, changes, expected) => {
  expect(spokenText({ ...payment, ...changes }, { ...defaultSettings(), lang, template })).toBe(expected);
});
