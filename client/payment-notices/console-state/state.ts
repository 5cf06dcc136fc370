import type { MPRecordsSnapshot } from '../../../contract/payment-notices';

export type MPView = 'console' | 'records' | 'rates' | 'reconcile' | 'settings';

/** How this device announces the payments of one shop. */
export interface MPNoticeSettings {
  speech: boolean;
  notifications: boolean;
  lang: 'es-AR' | 'zh-CN';
  /** The name of a voice, or "". */
  voice: string;
  rate: number;
  /** With {amount}, {currency}, {channel} and {method}. */
  template: string;
  channels: string[];
}

/** What the page with the payments knows. There is one. */
interface MPConsole {
  view: MPView;
  /** Null until the first reply, and once access has ended. */
  snapshot: MPRecordsSnapshot | null;
  /** The account and shop that all of this belongs to. */
  scope: string;
  /** Raised by every load, by closing and by a new scope: what began under another number is dropped. */
  generation: number;
  /** The newest event that was heard of. Null: whatever comes next is old, and not announced. */
  announcedUpTo: number | null;
  /** Since the last question for payments failed. */
  isInterrupted: boolean;
  page: number;
  currency: string;
  queryMode: 'amount' | 'reference';
  /** The dates for which the provider was last asked without being told to. */
  autoSyncedRange: string;
  /** Null until `loadNoticeSettings` ran for the scope. */
  settings: MPNoticeSettings | null;
}

export const mpConsole: MPConsole = {
  view: 'console',
  snapshot: null,
  scope: '',
  generation: 0,
  announcedUpTo: null,
  isInterrupted: false,
  page: 1,
  currency: 'ARS',
  queryMode: 'amount',
  autoSyncedRange: '',
  settings: null,
};
