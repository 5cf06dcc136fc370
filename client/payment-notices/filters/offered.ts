import { type PaymentStatus, paymentChannels } from '../../../contract/payment-notices';
import { channelLooks } from '../console-state/channels';
import { fundingLooks } from '../console-state/funding';
import { filterSelect, type PhoneFilterName, titleOf } from './chosen';

/** What can be chosen in one of the phone's filters. */
interface OfferedChoice {
  readonly code: string;
  readonly name: string;
  /** As the provider's own app calls it. */
  readonly note?: string;
}

/** Without the two that say too little for anybody to look for them. */
const channels: readonly OfferedChoice[] = paymentChannels
  .filter((code) => code !== 'online' && code !== 'unknown')
  .map((code) => ({ code, name: channelLooks[code].name, note: channelLooks[code].spanish }));

const sources: readonly OfferedChoice[] = Object.entries(fundingLooks).map(([code, { label, spanish }]) => ({
  code,
  name: label,
  note: spanish,
}));

/** "" stands for those that nobody here knows. */
const statusOrder: readonly string[] = [
  'approved',
  'pending',
  'in_process',
  'authorized',
  'in_mediation',
  '',
  'rejected',
  'cancelled',
  'refunded',
  'charged_back',
] satisfies (PaymentStatus | '')[];

/** Several statuses that have one name stand where the first of them would. */
function rankOf({ code }: OfferedChoice): number {
  const ranks = code.split(',').map((status) => statusOrder.indexOf(status));
  return Math.min(...ranks.map((rank) => (rank < 0 ? statusOrder.indexOf('') : rank)));
}

/** Whoever looks for a status means its name: those that share one are one choice. */
export function statusChoices(listed: readonly OfferedChoice[]): OfferedChoice[] {
  const codes = new Map<string, string>();
  for (const { code, name } of listed) codes.set(name, [codes.get(name), code].filter(Boolean).join(','));
  return [...codes].map(([name, code]) => ({ code, name })).sort((a, b) => rankOf(a) - rankOf(b));
}

/** Marks the option that makes a select hold several codes. */
export const severalMark = 'data-mp-multi';

function choicesOfSelect(name: PhoneFilterName): readonly OfferedChoice[] {
  const listed = [...(filterSelect(name)?.options ?? [])]
    .filter((option) => option.value && option.value !== 'failures' && !option.hasAttribute(severalMark))
    // The provider's terminals are "radios" to whoever translates their names by machine.
    .map(({ value, text }) => ({ code: value, name: name === 'pos' ? text.replaceAll('收音机', '刷卡机') : text }));
  return name === 'status' ? statusChoices(listed) : listed;
}

export function offeredChoices(name: PhoneFilterName): readonly OfferedChoice[] {
  if (name === 'channel') return channels;
  const offered = name === 'funding' ? sources : choicesOfSelect(name);
  for (const choice of offered) knownNames.set(`${name} ${choice.code}`, choice.name);
  return offered;
}

/** Also of what is no longer offered. */
const knownNames = new Map<string, string>(channels.map(({ code, name }) => [`channel ${code}`, name]));

export const nameOfChoice = (name: PhoneFilterName, code: string): string =>
  knownNames.get(`${name} ${code}`) ?? `${titleOf(name)} ${code.split(':').at(-1)}`;
