import type {
  FundingSource,
  MPAccount,
  MPPaymentDetail,
  MPPaymentRecord,
  MPRecordsSnapshot,
} from '../../contract/payment-notices';
import type { FundingFacts } from './console-state/funding';
import type { MPView } from './console-state/state';
import type { ContextModel } from './movement/context';
import type { DeductionsModel } from './movement-money/deductions';
import type { ReleaseModel } from './movement-money/release';
import type { CollectedModel } from './totals/collected';
import type { DirectionModel } from './totals/directions';
import type { MoneyParts } from './totals/raised-cents';

/**
 * The global objects through which the rooms of the payments reach one another. Each may be absent: some exist only in
 * the phone app. Whoever builds one keeps its type here.
 */

/** Filters of which several values may be chosen at once. */
export interface MPChosenFilters {
  /** Writes what is chosen into the query. */
  apply(query: URLSearchParams, scope: string): void;
  /** Refuses, by an error for the user, a reply that applied something else. */
  accepted(reply: MPRecordsSnapshot): void;
  reset(): void;
}

/** Times of day beside the dates. */
export interface MPTimeRange {
  apply<Range extends URLSearchParams | { start: string; end: string }>(range: Range): Range;
}

/** What the summary's poll needs of the console. */
export interface MPFollowing {
  readonly snapshot: MPRecordsSnapshot | null;
  /** False once nobody is to hear of changes any more. */
  readonly current: () => boolean;
  readonly api: <Reply>(path: string) => Promise<Reply>;
  readonly base: string;
  readonly load: () => Promise<void>;
  readonly revoke: (error: unknown) => void;
}

/** The phone reads sums first, and the movements only once their list is unfolded. */
export interface MPHistory {
  readonly enabled: () => boolean;
  /** Answers the page that is asked for, when the phone has chosen it. */
  readonly prepare: (query: URLSearchParams, scope: string) => number | undefined;
  readonly accepted: (reply: MPRecordsSnapshot) => void;
  /** The page from which the next or the previous one is counted. */
  readonly pageBase: (replyPage: number | undefined, page: number) => number | undefined;
  readonly begin: () => void;
  readonly stop: () => void;
  /** A sync was asked for: its end is awaited. */
  readonly syncStarted: () => void;
  readonly schedule: (following: MPFollowing) => void;
}

/** Shows on the phone's list that it is being read, or couldn't be. `load` is the number of the console's load. */
export interface MPHistoryLoading {
  readonly begin: (load: number) => void;
  readonly end: (load: number) => void;
  readonly fail: (load: number, status?: number) => void;
  readonly clear: () => void;
  /** Takes away rows and figures that other filters chose. */
  readonly resetForFilters: () => void;
}

export interface MPSyncAnimation {
  readonly set: (isRunning: unknown) => void;
}

/** What came in and what went out, as two cards. */
export interface MPDirectionSummary {
  /** Fills `mpStats`; false when the reply has no sums that agree. */
  mount(snapshot: MPRecordsSnapshot, currency: string, options: { mode: MPView }): boolean;
  model(snapshot: MPRecordsSnapshot, currency: string, direction: string): DirectionModel | null;
  /** The channels of one direction, as markup. */
  chart(model: DirectionModel): string;
}

/** The ways in which money came, as markup. */
interface MPPaymentSummary {
  model(byChannel: MPRecordsSnapshot['by_channel'], currency: string): CollectedModel | null;
  render(
    fallback: string,
    byChannel: MPRecordsSnapshot['by_channel'],
    currency: string,
    channels?: MPRecordsSnapshot['channels'],
  ): string;
}

/** Writes the cents of every amount on the payments' screens small and raised. */
interface MPMoneyDecimals {
  readonly parts: (text: unknown) => MoneyParts | null;
  readonly enhance: (page: Document) => void;
  readonly install: (window: Window) => void;
}

/** Where the money of a payment came from. */
export interface MPFundingSource {
  readonly code: (facts?: FundingFacts | null) => FundingSource;
  readonly label: (facts?: FundingFacts | null) => string;
  /** The picture as markup; empty where there is none. */
  readonly icon: (code: string) => string;
  readonly labels: Readonly<Record<string, string>>;
}

/** What a movement is called, in the phone's list and on its own page. */
export interface MPActivityItem {
  readonly title: string;
  /** What was done, where the title is the other party's name; else empty. */
  readonly description: string;
  readonly kind: string;
  /** Where the money came from. */
  readonly method: string;
  /** Empty for a payment that simply went through. */
  readonly status: string;
}

/** The phone's list of movements, as markup. */
export interface MPActivity {
  /** The same movements by day, newest first. */
  model(
    records: readonly Partial<MPPaymentRecord>[],
    options?: { now?: number; showCounterparty?: boolean },
  ): readonly { readonly items: readonly MPActivityItem[] }[];
  render(records: readonly MPPaymentRecord[], options?: { now?: number; showCounterparty?: boolean }): string;
  /** Fits its amounts to the screen, and takes away pictures that can't be shown. */
  install(window: Window): void;
}

export interface MPDetailOptions {
  accounts?: readonly MPAccount[];
  onUnauthorized?: (message: string) => void;
  /** What the list knows of the movement; null when that belongs to another shop by now. */
  preview?: MPPaymentRecord | null;
  previewScope?: string;
}

/** The phone's page of one movement. */
export interface MPDetail {
  open(merchantId: string, id: string, options?: MPDetailOptions): Promise<void>;
  /** Answers whether a page was open. */
  close(reason?: string): boolean;
  isOpen(): boolean;
  money(minor: number, currency: string): string;
}

type Payment = Partial<MPPaymentDetail>;

/**
 * Draws one movement, the whole of it, into the body of the phone's page or of the computer's dialog. The dialog's owner
 * opens it, reads the movement and hands both over.
 */
export type DrawMovement = (body: HTMLElement | null, payment: Payment | null) => void;

/** What kind of movement it is. */
export interface MPDetailContext {
  readonly model: (payment: Payment) => ContextModel;
  readonly mount: DrawMovement;
  readonly mountDesktop: DrawMovement;
}

/** What was kept of an income. */
export interface MPDeductions {
  /** "6.05%"; null where there is nothing to take a share of. */
  readonly percent: (part: unknown, whole: unknown) => string | null;
  readonly model: (payment?: Payment | null) => DeductionsModel | null;
  readonly mount: DrawMovement;
}

/** When an income can be spent. */
export interface MPReleaseTiming {
  readonly model: (payment?: Payment | null, options?: { now?: number }) => ReleaseModel | null;
  readonly feeRate: (payment?: Payment | null) => string | null;
  readonly mount: DrawMovement;
}

/** Where it was taken. */
export interface MPDetailLocations {
  readonly display: (payment: Payment, kind: 'store' | 'pos') => string;
  readonly mount: DrawMovement;
  readonly mountDesktop: DrawMovement;
}

declare global {
  interface Window {
    VarnoMPHistory?: MPHistory;
    VarnoMPHistoryLoading?: MPHistoryLoading;
    VarnoMPSyncAnimation?: MPSyncAnimation;
    VarnoMPTimeRange?: MPTimeRange;
    VarnoMPMethodMulti?: MPChosenFilters;
    VarnoMPFiltersMulti?: MPChosenFilters;
    VarnoMPDirectionSummary?: MPDirectionSummary;
    VarnoMPPaymentSummary?: MPPaymentSummary;
    VarnoMPMoneyDecimals?: MPMoneyDecimals;
    VarnoMPFundingSource?: MPFundingSource;
    VarnoMPActivity?: MPActivity;
    VarnoMPDetail?: MPDetail;
    VarnoMPDetailContext?: MPDetailContext;
    VarnoMPDeductions?: MPDeductions;
    VarnoMPReleaseTiming?: MPReleaseTiming;
    VarnoMPCardDetail?: { readonly mount: DrawMovement };
    VarnoMPDetailLocations?: MPDetailLocations;
  }
}
