/*
 * Puts together the reply to one question about payments. The request is read first, so bad
 * filters throw before any payment is counted; ChosenPayments then gives the counts by kind, from
 * which the total and the summary are made, and the numbers of one page, which are read into
 * records singly. Reading state, accounts, terminals and new events are added around that. All of
 * it runs synchronously, so nothing else in the same process changes the data halfway.
 */
import type { Database } from 'better-sqlite3';
import {
  collectionChannelVersion,
  fundingSourceVersion,
  type MPRecordsSnapshot,
  multiSelectFilters,
  summaryVersion,
} from '../../../contract/payment-notices';
import type { Day } from '../../../contract/values';
import { fieldsOf } from '../../requests/input';
import { readPage } from '../../sales/pages';
import { storedAccounts } from './accounts';
import { readingState } from './book';
import { ChosenPayments } from './chosen-payments';
import { channelLabels, methodLabels, statusChoices } from './labels';
import { announcedAfter, recordOfNumber } from './movements';
import { type PaymentsQuery, readPaymentsQuery } from './query';
import { summaryOf } from './summary';

/** What the question is told besides what the page sent. */
interface RecordsAsked {
  query: unknown;
  /** Where the provider sends its notices; null for those who aren't told. */
  noticesUrl: string | null;
  syncing: boolean;
  demonstration: boolean;
  pictureDomain: string;
  /**
   * Used only to tell whether the provider has been read far enough for the range.
   */
  today: Day;
}

const mostEvents = 100;

export function paymentRecords(db: Database, asked: RecordsAsked): MPRecordsSnapshot {
  const fields = fieldsOf(asked.query);
  const query = readPaymentsQuery(fields);
  const { page, page_size, offset } = readPage(fields, 50);
  const summary_only = fields.flag('summary_only');
  const chosen = new ChosenPayments(db, query);
  const counted = chosen.byKind();
  // Taken from the counts by kind, so the total covers all pages and needs no further query.
  const total = counted.reduce((sum, { count }) => sum + count, 0);
  // Without items the page isn't queried, while total and has_more are still told.
  const numbers = summary_only ? [] : chosen.page(page_size, offset);
  // position serves as the change cursor and, when no events are left over, as the event_sequence
  // to ask from next.
  const state = readingState(db);
  const { known } = state;
  const accounts = storedAccounts(db, asked.noticesUrl);
  const places = placesFor(db, query);
  return {
    items: numbers.flatMap((number) => recordOfNumber(db, number) ?? []),
    accounts,
    summary_only,
    total,
    page,
    page_size,
    has_more: offset + page_size < total,
    ...newEvents(db, fields.optionalWhole('after', { min: 0 }), state.position),
    change_cursor: state.position,
    ...summaryOf(chosen, counted, query.selected.direction),
    summary_version: summaryVersion,
    channels: channelChoices,
    methods: methodLabels,
    statuses: statusChoices,
    ...places,
    location_note: Object.keys(places.stores).length > 0 ? '' : '收款账户还没有门店和刷卡机资料。',
    configured: accounts.length > 0,
    complete:
      known !== null && known.first <= query.range.first && isReadUntil(known.last, query.range.last, asked.today),
    stale: state.error !== null,
    syncing: asked.syncing,
    last_synced: state.last_synced,
    last_error: state.error === null ? null : { message: state.error },
    delivery: { mode: state.is_notified ? 'webhook' : 'polling' },
    picture_domain: asked.pictureDomain,
    demonstration: asked.demonstration,
    filter_multi_select: true,
    filter_multi_select_supported: true,
    multi_select_filters: [...multiSelectFilters],
    selected_filters: query.selected,
    channel_multi_select: true,
    selected_channels: query.channels,
    collection_channel_version: collectionChannelVersion,
    funding_source_version: fundingSourceVersion,
    selected_funding_sources: query.fundingSources,
  };
}

/** What lies ahead is nothing that could be missing. */
const isReadUntil = (known: Day, last: Day, today: Day): boolean => known >= last || known >= today;

/** Nobody looks for payments by a way that isn't known. */
const channelChoices = Object.fromEntries(Object.entries(channelLabels).filter(([channel]) => channel !== 'unknown'));

/** Pages that have just been opened know no position, and hear of nothing old. */
function newEvents(
  db: Database,
  after: number | undefined,
  newest: number,
): Pick<MPRecordsSnapshot, 'events' | 'event_sequence' | 'has_more_events'> {
  // One more than is told is fetched, just to learn whether others wait.
  const events = after === undefined ? [] : announcedAfter(db, after, mostEvents + 1);
  const has_more_events = events.length > mostEvents;
  const told = events.slice(0, mostEvents);
  // With 101 or more waiting, 100 are told and the sequence is that of the last one, so the next
  // question goes on from there; the newest position would skip the rest. Otherwise it's the
  // newest position, which saveReading also raises for changes without an event.
  return { events: told, event_sequence: (has_more_events && told.at(-1)?.sequence) || newest, has_more_events };
}

interface Terminal {
  store_id: string;
  store_name: string;
  pos_id: string;
  pos_name: string;
}

/** The stores of the chosen account, and the terminals of the chosen stores. */
function placesFor(
  db: Database,
  { merchant, selected }: PaymentsQuery,
): Pick<MPRecordsSnapshot, 'stores' | 'pos_terminals'> {
  const terminals = db
    .prepare<[string, string], Terminal>(
      'SELECT * FROM payment_terminals WHERE ? IN (merchant_id, ?) ORDER BY store_name, pos_name',
    )
    .all(merchant, '');
  // Only the terminals are narrowed by the chosen stores; the stores themselves aren't, so that
  // another can still be chosen.
  const offered = terminals.filter(({ store_id }) => selected.store.length === 0 || selected.store.includes(store_id));
  // A store with several terminals has as many rows, and becomes one entry here as the later row
  // replaces the earlier.
  return {
    stores: Object.fromEntries(terminals.map(({ store_id, store_name }) => [store_id, store_name])),
    pos_terminals: Object.fromEntries(offered.map(({ pos_id, pos_name }) => [pos_id, pos_name])),
  };
}
