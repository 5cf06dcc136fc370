import type { MPChanges, MPRecordsSnapshot } from '../../../contract/payment-notices';
import { hasPhoneShell } from '../../core/host/mode';
import { consolePanel, isAccessRefused } from '../console-state/place';
import { showInterruption } from '../console-state/status';
import type { MPFollowing, MPHistory } from '../published';
import { showFold } from './history-fold';

/**
 * The phone reads the sums that the store's computer has kept. The movements themselves come once their list is
 * unfolded, and the poll of its own also follows a sync to its end.
 */

const betweenQuestionsMs = 20;
/** For a server that doesn't hold its answers. */
const shortestRoundMs = 1000;
const pauseAfterFailureMs = 10_000;

/** Which list was asked for: the shop and account, and the filters. */
interface Query {
  readonly scope: string;
  readonly filters: string;
}

let expanded = false;
let prepared: Query | null = null;
/** The query whose reply is on the screen. */
let accepted: Query | null = null;
let hasDetails = false;
let watchesSync = false;
let generation = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

const isSame = (a: Query | null, b: Query | null): boolean => a?.scope === b?.scope && a?.filters === b?.filters;

/** They don't choose other movements. */
const beside = new Set(['page', 'page_size', 'after', 'summary_only']);

function queryOf(query: URLSearchParams, scope: string): Query {
  const filters = [...query].filter(([name]) => !beside.has(name)).sort(([a], [b]) => (a < b ? -1 : 1));
  return { scope: JSON.stringify([scope, query.get('merchant') ?? '']), filters: JSON.stringify(filters) };
}

/** The comparison with the receipts reads long pages of its own. */
const isListQuery = (query: URLSearchParams): boolean => ['50', '30'].includes(query.get('page_size') ?? '');

function prepare(query: URLSearchParams, scope: string): number | undefined {
  if (!hasPhoneShell() || !isListQuery(query)) return undefined;
  query.set('page_size', '30');
  const next = queryOf(query, scope);
  if (prepared && prepared.scope !== next.scope) {
    expanded = false;
    watchesSync = false;
  }
  if (prepared && !isSame(prepared, next)) {
    query.set('page', '1');
    window.VarnoMPHistoryLoading?.resetForFilters();
    hasDetails = false;
  }
  query.set('summary_only', String(!expanded));
  prepared = next;
  drawFold();
  return Number(query.get('page')) || 1;
}

function accept(reply: MPRecordsSnapshot): void {
  if (!hasPhoneShell()) return;
  accepted = prepared;
  hasDetails = !reply.summary_only;
  if (!reply.syncing) watchesSync = false;
}

function pageBase(replyPage: number | undefined, page: number): number | undefined {
  if (!hasPhoneShell()) return undefined;
  if (!isSame(accepted, prepared)) return 0;
  return Number.isInteger(replyPage) && Number(replyPage) >= 1 ? replyPage : page;
}

function stop(): void {
  generation += 1;
  clearTimeout(timer);
}

function schedule(following: MPFollowing): void {
  stop();
  const own = generation;
  const isCurrent = (): boolean => own === generation && following.current();
  const step = (ms: number, run: () => unknown): void => {
    timer = setTimeout(() => isCurrent() && run(), ms);
  };
  const { snapshot, api, base, load, revoke } = following;
  const isWatching = watchesSync || snapshot?.syncing === true;
  const showSync = (isRunning: unknown): void => window.VarnoMPSyncAnimation?.set(isRunning);

  async function ask(): Promise<void> {
    const query = new URLSearchParams({ after: String(snapshot?.change_cursor ?? 0), wait: '20' });
    if (isWatching) query.set('syncing', 'true');
    const askedAt = performance.now();
    try {
      const reply = await api<MPChanges>(`${base}/changes?${query}`);
      if (!isCurrent()) return;
      if (typeof reply.syncing === 'boolean') showSync(reply.syncing);
      if (reply.changed || (isWatching && reply.syncing === false)) {
        watchesSync = false;
        void load();
      } else step(performance.now() - askedAt < shortestRoundMs ? shortestRoundMs : betweenQuestionsMs, ask);
    } catch (error) {
      if (!isCurrent()) return;
      showSync(false);
      if (isAccessRefused(error)) return revoke(error);
      showInterruption();
      // Not only for changes: if there are none, nothing else would say that all is well again.
      step(pauseAfterFailureMs, load);
    }
  }

  showSync(isWatching);
  step(betweenQuestionsMs, () => (snapshot?.has_more_events ? load() : ask()));
}

/** After every drawing of the list, which makes the fold anew. */
export function drawFold(): void {
  if (hasPhoneShell()) showFold(expanded, isSame(accepted, prepared));
}

function toggleFold(): void {
  expanded = !expanded;
  drawFold();
  if (expanded && !hasDetails) void window.VarnoMPBroadcast?.load();
}

export function startSummaryMode(): void {
  window.VarnoMPHistory = Object.freeze({
    enabled: hasPhoneShell,
    prepare,
    accepted: accept,
    pageBase,
    begin: () => {
      if (hasPhoneShell()) stop();
    },
    stop,
    syncStarted: () => {
      watchesSync = hasPhoneShell();
    },
    schedule,
  } satisfies MPHistory);
  if (!hasPhoneShell()) return;
  const panel = consolePanel();
  panel?.classList.add('mp-history-ready');
  panel?.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('#mpHistoryToggle')) toggleFold();
  });
}
