import type { MultiSelectFilter } from '../../../contract/payment-notices';
import { $ } from '../../core/dom';
import { channelTitle } from '../console-state/funding';

/** What the phone's list is narrowed to: any number of each kind at once. */

export const phoneFilterNames = ['direction', 'channel', 'funding', 'status', 'store', 'pos'] as const;
export type PhoneFilterName = (typeof phoneFilterNames)[number];

interface PhoneFilter {
  /** In whose place the key stands; on the phone nobody sees it. */
  readonly select: string;
  readonly key: string;
  readonly title: string;
  readonly most: number;
  /** The word for counting them. */
  readonly unit: '项' | '种';
}

export const phoneFilters: Readonly<Record<PhoneFilterName, PhoneFilter>> = {
  direction: { select: 'mpDirection', key: 'mpDirectionMultiButton', title: '收支', most: 2, unit: '项' },
  channel: { select: 'mpMethod', key: 'mpMethodMultiButton', title: '', most: Infinity, unit: '种' },
  funding: { select: 'mpMethod', key: 'mpFundingMultiButton', title: '资金来源', most: Infinity, unit: '种' },
  status: { select: 'mpStatus', key: 'mpStatusMultiButton', title: '状态', most: 10, unit: '项' },
  store: { select: 'mpStore', key: 'mpStoreMultiButton', title: '门店', most: 20, unit: '项' },
  pos: { select: 'mpPos', key: 'mpPosMultiButton', title: '刷卡机', most: 20, unit: '项' },
};

/** Channels and sources of money are known here; the others come with the replies, and so does whether they are lists. */
export const isListedFilter = (name: PhoneFilterName): name is MultiSelectFilter =>
  name !== 'channel' && name !== 'funding';

/** Codes in the order in which they were chosen. One choice may stand for several, with commas. */
type PhoneChoices = Record<PhoneFilterName, readonly string[]>;

export const phoneChoices: PhoneChoices = { direction: [], channel: [], funding: [], status: [], store: [], pos: [] };

export const filterSelect = (name: PhoneFilterName): HTMLSelectElement | null =>
  $<HTMLSelectElement>(`#${phoneFilters[name].select}`);

export const titleOf = (name: PhoneFilterName): string =>
  name === 'channel' ? channelTitle(phoneChoices.direction.join(',')) : phoneFilters[name].title;

export const allLabelOf = (name: PhoneFilterName): string => `全部${titleOf(name)}`;
