/*
 * Builds one page with the payments for a test file and plays the server behind it. A test queues
 * replies in `answers`; the page's requests reach `api`, which notes each in `asked` and then
 * takes the next reply of its kind. `freshPage` has to run before every test: the page, the
 * queues, the mocks and `mpConsole` are shared, and it puts them back. Time is faked, so whatever
 * waits for a timer moves only when `pass` is called.
 */
import { vi } from 'vitest';
import type { MPChanges, MPPaymentEvent, MPRecordsSnapshot } from '../../contract/payment-notices';
import { ApiError } from '../core/requests/error';
import type { ApiOptions } from '../core/requests/options';
import { provide, type Services, services } from '../core/services';
import { state } from '../core/state';
import type { ProjectedDatabaseResource } from '../database/services';
import dialog from './console/dialog.html?raw';
import panel from './console/panel.html?raw';
import { startConsole } from './console/start';
import { type MPNoticeSettings, mpConsole } from './console-state/state';
import { startFeed } from './feed/start';
import queryBar from './query-bar/panel.html?raw';

/** For page tests: the page with the payments, and a server that answers what the test tells it. */

export const payment = (changes: Partial<MPPaymentEvent> = {}): MPPaymentEvent => ({
  id: '1001',
  merchant_id: '7',
  timestamp: '2026-03-09T15:04:05Z',
  direction: 'income',
  status: 'approved',
  status_label: '成功',
  amount_minor: 150_000,
  income_minor: 150_000,
  refunded_minor: 0,
  fee_minor: null,
  net_minor: null,
  currency: 'ARS',
  channel: 'qr',
  channel_label: '二维码',
  method: 'account_money',
  method_label: 'MP钱包',
  external_reference: '',
  payment_method: '',
  payment_type_id: '',
  provider_payment_type: '',
  operation_type: '',
  description: '',
  counterparty_name: '',
  counterparty_name_source: '',
  counterparty_avatar_data: '',
  funding_source: 'account_money',
  sequence: 1,
  ...changes,
});

const profile = {
  display_name: '',
  official_name: '',
  alias: 'super.sol',
  cvu: '',
  avatar_data: '',
  avatar_url: '',
  sources: { alias: 'provider', cvu: 'provider' },
} as const;
export const account = (id: string, name: string) => ({ id, name, notification_url: '', profile });

/**
 * A reply in which nothing is wrong and nothing was paid; a test names only what differs. A key
 * given as `undefined` still replaces the default, which is how `{ items: undefined }` makes a
 * reply without a list.
 */
export const snapshot = (changes: Partial<MPRecordsSnapshot> = {}): MPRecordsSnapshot => ({
  items: [],
  accounts: [account('7', '永兴超市')],
  summary_only: false,
  total: 0,
  page: 1,
  page_size: 50,
  has_more: false,
  events: [],
  event_sequence: 0,
  has_more_events: false,
  change_cursor: 1,
  totals: { ARS: { amount_minor: 0, count: 0 } },
  by_channel: [],
  by_method: [],
  daily: [],
  summary_version: 1,
  by_direction: [],
  by_direction_channel: [],
  channels: {},
  methods: {},
  statuses: {},
  stores: {},
  pos_terminals: {},
  location_note: '',
  configured: true,
  complete: true,
  stale: false,
  syncing: false,
  last_synced: '',
  last_error: null,
  delivery: { mode: 'polling' },
  picture_domain: '',
  demonstration: false,
  filter_multi_select: true,
  filter_multi_select_supported: true,
  multi_select_filters: [],
  selected_filters: { direction: [], status: [], store: [], pos: [] },
  channel_multi_select: true,
  selected_channels: [],
  collection_channel_version: 2,
  funding_source_version: 1,
  selected_funding_sources: [],
  ...changes,
});

/**
 * A function is for an answer that comes late: the test settles its promise when it wants to.
 */
type Answer<Reply> = Partial<Reply> | ApiError | (() => Promise<Partial<Reply>>);

/** What the server says next; without an answer left it holds the question. */
export const answers: { records: Answer<MPRecordsSnapshot>[]; changes: Answer<MPChanges>[] } = {
  records: [],
  changes: [],
};
export const refused = (status: number, message: string): ApiError => new ApiError(status, { message });

/** The questions of the test, in order: "records" and "changes", with what they asked for. */
export const asked: { name: string; query: URLSearchParams }[] = [];
export const askedNames = (): string[] => asked.map(({ name }) => name);

async function api(path: string, { signal }: ApiOptions = {}): Promise<unknown> {
  const [address = '', query = ''] = path.split('?');
  const name = address.split('/').at(-1) ?? '';
  // Noted before the answer is looked for, so a question that is held or refused counts as well.
  asked.push({ name, query: new URLSearchParams(query) });
  // Whatever isn't called "records" takes from the queue for changes.
  const answer = name === 'records' ? answers.records.shift() : answers.changes.shift();
  if (answer instanceof Error) throw answer;
  if (!answer) {
    // A held question ends only when its signal is aborted, with the signal's own reason. Without
    // a signal it stays open for good, so a test that awaits it would hang.
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  }
  const reply = typeof answer === 'function' ? await answer() : answer;
  // An answer can arrive after the question was given up; then it fails, as a real request would.
  signal?.throwIfAborted();
  return name === 'records' ? snapshot(reply) : { changed: false, cursor: 1, syncing: false, ...reply };
}

export const notice = vi.fn<Services['notice']>();
export const said = vi.fn<Services['announcePayment']>();
export const sync = vi.fn<Services['syncOfficialRecords']>();

export const settings = (changes: Partial<MPNoticeSettings> = {}): MPNoticeSettings => ({
  speech: true,
  notifications: true,
  lang: 'es-AR',
  voice: '',
  rate: 1,
  template: '',
  channels: ['qr', 'transfer', 'point', 'payment_link', 'online'],
  ...changes,
});
let chosenSettings = settings();
let hasSaved = false;

/** What the device has kept for every shop. */
export function keepSettings(changes: Partial<MPNoticeSettings>, saved = false): void {
  chosenSettings = settings(changes);
  hasSaved = saved;
  // Set at once, and kept for `loadNoticeSettings` to put back, so a change in the middle of a
  // test needs no new load.
  mpConsole.settings = chosenSettings;
}

/**
 * Takes effect without telling the page: `currentScope` asks for the shop each time. The cast is
 * there because only the `id` is filled in.
 */
export function chooseShop(id: string): void {
  provide({ selectedDatabaseResource: () => ({ id }) as ProjectedDatabaseResource });
}

/** Only one window is open. */
const locks = {
  // Grants the lock straight away. It takes the work as the third argument, so the caller has to
  // pass options.
  request: (_name: string, _options: unknown, work: (lock: object) => unknown) => Promise.resolve(work({})),
};

/** The page's own listeners can't be taken away, so all tests of a file share one page. */
function startPage(): void {
  // `requestAnimationFrame` isn't in the list, so frames still pass by themselves and `pass`
  // doesn't drive them.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  document.body.innerHTML = `<section id="mpBroadcast" class="tab-panel">${panel}${queryBar}</section>${dialog}`;
  // Defined rather than assigned, because `navigator` offers these only for reading.
  Object.defineProperty(navigator, 'locks', { configurable: true, value: locks });
  Object.defineProperty(navigator, 'userActivation', { configurable: true, value: { hasBeenActive: true } });
  Object.assign(state, { account: { id: 'a' }, dashboard: null });
  provide({
    api: api as Services['api'],
    notice,
    announcePayment: said,
    syncOfficialRecords: sync,
    loadNoticeSettings: () => {
      mpConsole.settings = chosenSettings;
    },
    hasSavedAnnouncements: () => hasSaved,
    stopAnnouncements: () => {},
    renderNoticeSettings: () => {},
    renderReconcileView: () => {},
    forgetReconcileResults: () => {},
    updateMiniWindow: () => {},
    closeMiniWindow: () => {},
  });
  startFeed();
  startConsole();
}

/** A page that was just loaded: nobody has opened the payments. Time stands still until the test lets it pass. */
export function freshPage(): void {
  // The page outlives a test, so whatever a test sets outside the lists below has to be put back
  // here.
  state.databaseAccess = null;
  chooseShop('shop 1');
  // Only the first call in a test file finds no panel and builds the page; a second start would
  // add every listener twice.
  if (!document.querySelector('#mpBroadcast')) startPage();
  vi.setSystemTime('2026-03-09T18:00:00-03:00');
  // Hidden before the reset, so that `isConsoleVisible` is already false while the console is
  // emptied.
  showPanel(false);
  services.resetConsole();
  Object.assign(mpConsole, { view: 'console', scope: '', page: 1, currency: 'ARS', queryMode: 'amount' });
  answers.records = [];
  answers.changes = [];
  // Emptied in place, since the tests hold this very array. The two queues may be replaced, as
  // they are read through `answers`.
  asked.length = 0;
  // Forgets the calls and also any behaviour that a test gave the mock.
  for (const mock of [notice, said, sync]) mock.mockReset();
  keepSettings({});
}

export function showPanel(isShown = true): void {
  document.querySelector('#mpBroadcast')?.classList.toggle('active', isShown);
}

export const pass = async (ms: number): Promise<void> => {
  // The async form lets promises settle between the timers, so `pass(0)` is enough to see an
  // answer that is ready.
  await vi.advanceTimersByTimeAsync(ms);
};
