import { type MPRecordsSnapshot, type MultiSelectFilter, multiSelectFilters } from '../../../contract/payment-notices';

/**
 * What the store's computer is asked to choose by, and whether it did. An older one leaves out what it doesn't know, and
 * sums of other payments would be taken for those that were asked for.
 */

type Codes = readonly string[];
export type AskedFilters = Readonly<Record<MultiSelectFilter, Codes>>;

export interface AskedMethods {
  readonly channels: Codes;
  readonly sources: Codes;
}

/** Of an older computer anything may be missing. */
type AnyReply = { readonly [Field in keyof MPRecordsSnapshot]?: unknown };

/** Each code once, also where one choice stands for several. */
export const singleCodes = (choices: Codes): Codes =>
  [...new Set(choices.flatMap((choice) => choice.split(',')))].filter((code) => code !== '');

export function setCodes(query: URLSearchParams, name: string, codes: Codes): void {
  if (codes.length > 0) query.set(name, codes.join(','));
  else query.delete(name);
}

export function writeMethods(query: URLSearchParams, { channels, sources }: AskedMethods, tellsSources: boolean): void {
  setCodes(query, 'channel', channels);
  setCodes(query, 'method', sources);
  // Among the methods a bank account would be taken for every transfer.
  setCodes(query, 'funding_source', tellsSources || sources.includes('bank_account') ? sources : []);
}

const isSame = (applied: Codes, asked: Codes): boolean =>
  JSON.stringify([...applied].sort()) === JSON.stringify([...asked].sort());

const listOf = (value: unknown): Codes | null => (Array.isArray(value) ? value.map(String) : null);

const isApplied = (applied: unknown, asked: Codes): boolean => {
  const codes = listOf(applied);
  return codes !== null && isSame([...new Set(codes)], asked);
};

export const tellsSources = ({ funding_source_version }: AnyReply): boolean => Number(funding_source_version) >= 1;

const newerChannels = ['payment_link', 'checkout', 'point_tap'];

/** Why the reply can't be shown; empty when it is what was asked for. */
export function methodsRefusal(reply: AnyReply, { channels, sources }: AskedMethods): string {
  if (!tellsSources(reply)) {
    if (sources.includes('bank_account')) return '电脑还不支持银行账户资金来源，请更新电脑后再试。';
  } else if (!isSame(listOf(reply.selected_funding_sources) ?? [], sources)) {
    return '电脑还没有按资金来源筛选，请更新电脑后再试。';
  }
  if (channels.length === 0) return '';
  const isNewer = Number(reply.collection_channel_version) >= 2;
  if (!isNewer && channels.some((channel) => newerChannels.includes(channel))) {
    return '电脑还不支持这三种收款方式，请更新电脑后再试。';
  }
  const isChosen = reply.channel_multi_select === true && isApplied(reply.selected_channels, channels);
  return isChosen ? '' : '电脑还没有按收款方式筛选，请更新电脑后再试。';
}

/** One of each kind is understood by every computer. */
export function filtersRefusal(reply: AnyReply, asked: AskedFilters): string {
  if (multiSelectFilters.every((name) => asked[name].length <= 1)) return '';
  const { filter_multi_select, selected_filters: selected } = reply;
  if (filter_multi_select !== true || typeof selected !== 'object' || selected === null) {
    return '电脑还不能同时按多项筛选，请每类只选一项，或更新电脑后再试。';
  }
  const applied = new Map<string, unknown>(Object.entries(selected));
  const isChosen = multiSelectFilters.every((name) => isApplied(applied.get(name), asked[name]));
  return isChosen ? '' : '电脑没有按所选条件筛选，请减少选项，或更新电脑后再试。';
}

export const allowsLists = ({ filter_multi_select_supported, multi_select_filters }: AnyReply): boolean =>
  filter_multi_select_supported === true && (listOf(multi_select_filters) ?? []).length > 0;
