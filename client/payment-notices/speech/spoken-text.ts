import { channelLooks, channelOf } from '../console-state/channels';
import { fundingOf } from '../console-state/funding';
import type { MPNoticeSettings } from '../console-state/state';
import type { SpokenPayment } from '../inner-services';

/** Without the sign of the currency, which voices read in many ways. */
const amountText = (minor: number, lang: MPNoticeSettings['lang']): string =>
  new Intl.NumberFormat(lang, { maximumFractionDigits: 3, useGrouping: 'always' }).format(minor / 100);

/** The labels are Chinese, which a Spanish voice garbles or skips: what it knows, it says in its own words. */
function waysText(payment: SpokenPayment, lang: MPNoticeSettings['lang']): { channel?: string; method?: string } {
  const { channel_label: channel, method_label: method } = payment;
  if (lang === 'zh-CN') return { channel, method };
  const { spoken, spanish } = channelLooks[channelOf(payment.channel)];
  return { channel: spoken ?? (spanish || channel), method: fundingOf(payment).spanish || method };
}

export function spokenText(payment: SpokenPayment, { template, lang }: MPNoticeSettings): string {
  const values: Readonly<Record<string, string | undefined>> = {
    amount: amountText(payment.income_minor ?? payment.amount_minor ?? 0, lang),
    currency: payment.currency,
    ...waysText(payment, lang),
  };
  return template.replace(/\{(amount|currency|channel|method)\}/g, (_place, name: string) => values[name] ?? '');
}
