/*
 * Keeps five kinds of copies in text storage, filed by the present context, and wraps the requests
 * that fill them. A request runs through `GuardedReads`, which hands the reply to a `keep`
 * callback; that cuts it down to its copy and gives it to `RosterRecords`. `cached` goes the
 * opposite way and applies the same copying rules again. `reads.outdate` makes reads under way
 * stale after a change, a refusal or `invalidate`. Shortcuts and payment depend on the kept
 * cashiers, whose resource they are checked against.
 */
import type { CashierList } from '../../../contract/cashier';
import { peoplePaths, type StaffWorkspaceReply, type TeamPeopleList } from '../../../contract/people';
import type { Id } from '../../../contract/values';
import { errorMessage, errorStatus } from '../../core/requests/error';
import type {
  CopyOptions,
  RosterBackupResult,
  RosterCopies,
  RosterKind,
  SettingReplies,
  TeamBackup,
  TeamRequest,
} from '../services';
import { cashiersCopy, paymentCopy, peopleCopy, shortcutsCopy } from './copies';
import { type Fetch, GuardedReads, type TeamBackupContext } from './reads';
import { RosterRecords, type TextStorage } from './records';

/** Copies of who works in the shop and how its tills are set up, each for one account, database and set of rights. */

export interface TeamBackupOptions {
  storage: TextStorage;
  /**
   * Called again whenever it is needed, so a change of account or shop counts at once. Null means
   * that there is no account or shop to keep anything for.
   */
  context: () => TeamBackupContext | null;
  readContext: (signal?: AbortSignal) => Promise<StaffWorkspaceReply>;
  readPeople: (storeId: Id, signal?: AbortSignal) => Promise<TeamPeopleList>;
  readCashiers: (signal?: AbortSignal) => Promise<CashierList>;
  /** Milliseconds, as the limit of each read. */
  now?: () => number;
  timeout?: number;
}

export type TeamBackupStore = Omit<TeamBackup, 'copyNote' | 'showPeople' | 'matchesPerson'> & {
  /** When the copy was made, in milliseconds. */
  savedAt(kind: RosterKind): number | null;
};

/**
 * `forget` goes through this list, so a kind that is missing here would outlive a refusal.
 */
const kinds: readonly RosterKind[] = ['people', 'cashiers', 'shortcuts', 'payment', 'summaries'];
const longestSummary = 500;

const otherStore = '门店已经切换，请重新打开店内人员。';
const storeMismatch = '人员门店身份不一致';
const scopeChanged = '账号或门店刚刚变化，请重新读取。';
const emptySummary = '收银员的当天记录没有读到。';
const unknownState = '门店的人员资料暂时读不到。';

/**
 * JSON keeps the three parts apart whatever characters they hold, and `String` lets cashier 1 and
 * cashier '1' share an entry.
 */
const summaryKey = (cashierId: number | string, period: string, kind: string): string =>
  JSON.stringify([String(cashierId), period, kind]);

/** The whole list of a store, which no filter has shortened. */
function isWholeList(path: string, storeId: Id): boolean {
  // The base only lets `URL` parse a relative path; no request goes to it.
  const { pathname, searchParams } = new URL(path, 'http://store');
  // An empty filter counts as none: `search=&status=` still names the whole list, `search=ana`
  // doesn't.
  const isFiltered = ['search', 'job_key', 'status'].some((name) => searchParams.get(name));
  return pathname === peoplePaths.profiles && searchParams.get('store_id') === storeId && !isFiltered;
}

export function create(options: TeamBackupOptions): TeamBackupStore {
  const { readContext, readPeople, readCashiers } = options;
  const records = new RosterRecords(options.storage, options.now ?? Date.now);
  // `cached` and `forget` use `reads` themselves, which works because they are called only after
  // this constant is set.
  const reads = new GuardedReads(options.context, options.timeout ?? 30_000, {
    has: (kind) => cached(kind) !== null,
    drop: (key, kind) => records.remove(key, kind),
    forget,
  });
  /** Their first page of people came along, so they needn't be asked for. */
  const seeded = new WeakSet<StaffWorkspaceReply>();

  // The database is looked up at each copy, since the kept cashiers may change. Reading a setting
  // back therefore reads the cashiers' copy too.
  const shortcuts = (config: SettingReplies['shortcuts']) => shortcutsCopy(config, cashierDatabase());
  const payment = (policy: RosterCopies['payment']) => paymentCopy(policy, cashierDatabase());
  const settings: { [Kind in keyof SettingReplies]: (reply: SettingReplies[Kind]) => RosterCopies[Kind] } = {
    shortcuts,
    payment,
  };
  /** Checks what is kept by the rules for what was sent: whoever reads it can rely on its form. */
  const copies: { [Kind in RosterKind]: (data: RosterCopies[Kind]) => RosterCopies[Kind] } = {
    // The copy carries its own `store_id`, so it can be checked again without asking which store
    // is open.
    people: (list) => peopleCopy(list, list.store_id),
    cashiers: cashiersCopy,
    shortcuts,
    payment,
    // Passed through as they are; `cachedSummary` looks at the type of the single text it hands
    // out.
    summaries: (summaries) => summaries,
  };
  const cashierDatabase = (): Id => cached('cashiers')?.resource_id ?? '';

  // No context, no record and a record that fails its check all give null, so callers treat a
  // damaged copy like a missing one.
  function cached<Kind extends RosterKind>(kind: Kind): RosterCopies[Kind] | null {
    try {
      const context = reads.present();
      const record = context && records.read(context, kind);
      // Another form fails the check.
      return record ? copies[kind](record.data as RosterCopies[Kind]) : null;
    } catch {
      return null;
    }
  }

  // Reads the record without the check that `cached` makes, so a time alone doesn't prove that the
  // copy is usable.
  function savedAt(kind: RosterKind): number | null {
    const context = reads.present();
    return (context && records.read(context, kind)?.saved_at) || null;
  }

  // Files the copy under the context of this moment and throws when there is none.
  function keep<Kind extends RosterKind>(kind: Kind, data: RosterCopies[Kind]): RosterCopies[Kind] {
    records.write(reads.require(), kind, data);
    return data;
  }

  // The copy is made before anything is written, so a list that breaks the rules throws while the
  // earlier copy is untouched.
  const rememberPeople = (list: TeamPeopleList, storeId: Id) => keep('people', peopleCopy(list, storeId));
  const rememberCashiers = (list: CashierList) => keep('cashiers', cashiersCopy(list));

  function rememberSetting<Kind extends keyof SettingReplies>(
    kind: Kind,
    reply: SettingReplies[Kind],
  ): RosterCopies[Kind] {
    return keep(kind, settings[kind](reply));
  }

  /** An answer is worth more than its copy, unless the copy is what was asked for. */
  function keepIfPossible(write: () => unknown, { requireBackup = false }: CopyOptions = {}): void {
    try {
      write();
    } catch (error) {
      // Otherwise the error ends here, and the caller still gets the answer that couldn't be kept.
      if (requireBackup) throw error;
    }
  }

  async function settingRequest<Kind extends keyof SettingReplies>(
    kind: Kind,
    fetch: Fetch<SettingReplies[Kind]>,
    copy: CopyOptions = {},
  ): Promise<SettingReplies[Kind]> {
    // Without a key there is nowhere to file a copy, so the request goes straight through, with no
    // guard and no abort signal.
    if (!options.context()?.key && !copy.requireBackup) return fetch();
    // Overlapping calls for one kind share a read by its name. `isRefusedAlone` limits a 403 to
    // this kind's copy, where one about the cashiers takes all copies away.
    return reads.read({
      name: kind,
      fetch,
      kind,
      isRefusedAlone: true,
      keep: (reply) => keepIfPossible(() => rememberSetting(kind, reply), copy),
    });
  }

  async function summaryRequest(
    cashierId: number | string,
    period: string,
    kind: string,
    fetch: Fetch<string>,
    copy?: CopyOptions,
  ): Promise<string> {
    const key = summaryKey(cashierId, period, kind);
    return reads.read({
      name: `summary:${key}`,
      fetch,
      kind: 'summaries',
      isRefusedAlone: true,
      keep: (text) => {
        // Stands outside `keepIfPossible`, so an empty answer fails the request even when no copy
        // was demanded.
        if (typeof text !== 'string' || !text) throw new Error(emptySummary);
        const kept = cached('summaries');
        // Earlier entries are carried over only within the same period; otherwise false is spread,
        // which adds nothing. An answer for 2027-01-02 thus drops all entries of 2027-01-01.
        const items = { ...(kept?.period === period && kept.items), [key]: text.slice(0, longestSummary) };
        keepIfPossible(() => keep('summaries', { period, items }), copy);
      },
    });
  }

  function cachedSummary(cashierId: number | string, period: string, kind: string): string | null {
    const kept = cached('summaries');
    const text = kept?.period === period ? kept.items[summaryKey(cashierId, period, kind)] : null;
    return typeof text === 'string' ? text : null;
  }

  const contextRequest = (fetch: Fetch<StaffWorkspaceReply> = readContext): Promise<StaffWorkspaceReply> =>
    reads.read({
      name: 'context',
      fetch,
      kind: 'people',
      // A reply about another resource fails before anything acts on it. A ready store may bring
      // its people along, one without a team loses its copy of them, and other states leave the
      // copy alone.
      keep: (reply, context) => {
        if (String(reply.resource_id) !== context.resource) throw new Error(storeMismatch);
        if (reply.state === 'ready') seed(reply, context);
        else if (reply.state === 'not_enabled') records.remove(context.key, 'people');
      },
    });

  // Takes the people only when version, resource and store all match; otherwise the reply stays
  // unmarked and `backupPeople` asks for the list.
  function seed(reply: StaffWorkspaceReply, { resource }: TeamBackupContext): void {
    const { store_id, initial_people: first } = reply;
    const isOwn =
      first?.version === 1 && String(first.resource_id) === resource && String(first.store_id) === String(store_id);
    if (!store_id || !isOwn) return;
    keepIfPossible(() => {
      rememberPeople(first.data, store_id);
      // Comes after the copy has succeeded. Marked earlier, a reply whose people couldn't be kept
      // would make `backupPeople` skip its request.
      seeded.add(reply);
    });
  }

  const cashiersRequest = (fetch: Fetch<CashierList> = readCashiers, copy?: CopyOptions): Promise<CashierList> =>
    reads.read({
      name: 'cashiers',
      fetch,
      kind: 'cashiers',
      keep: (list) => {
        // A list that can't be copied fails the request, whereas a failed write is forgiven unless
        // the copy was required.
        const kept = cashiersCopy(list);
        keepIfPossible(() => keep('cashiers', kept), copy);
      },
    });

  function peopleApi(api: TeamRequest, resourceId: Id, storeId: Id): TeamRequest {
    return async <Reply>(path: string, body?: object): Promise<Reply> => {
      const context = reads.require();
      if (context.resource !== String(resourceId)) throw new Error(otherStore);
      // Taken before the request, so that a change made while it runs shows. Only a read is held
      // to this; a write needs just the same key, or two saves at once would refuse each other.
      const isUnchanged = reads.hold(context);
      const isSameScope = (): boolean => reads.present()?.key === context.key;
      try {
        const reply = await api<Reply>(path, body);
        // What was written has been written, whatever else changed in the store meanwhile.
        if (body ? !isSameScope() : !isUnchanged()) throw new Error(scopeChanged);
        // Reads that began before this change may still carry the old list.
        if (body) reads.outdate(context.key);
        // The path says what the reply is.
        else if (isWholeList(path, String(storeId)))
          keepIfPossible(() => rememberPeople(reply as TeamPeopleList, storeId));
        return reply;
      } catch (error) {
        // A late refusal meant for an earlier account must not wipe the copies of the present one.
        if ([401, 403].includes(errorStatus(error)) && isSameScope()) forget();
        throw error;
      }
    };
  }

  /** Whoever leaves an account or store calls these two when there may be none any more. */
  function forget(): void {
    const context = reads.present();
    if (!context) return;
    // Without this, a read still on its way could put back what is removed below.
    reads.outdate(context.key);
    for (const kind of kinds) records.remove(context.key, kind);
  }

  // Leaves the stored copies in place, unlike `forget`.
  function invalidate(): void {
    const context = reads.present();
    if (context) reads.outdate(context.key);
  }

  async function backupPeople(): Promise<void> {
    const workspace = await contextRequest();
    // For a store without a team `contextRequest` has already removed the copy, so the job counts
    // as done with nobody in it.
    if (workspace.state === 'not_enabled' || seeded.has(workspace)) return;
    if (workspace.state !== 'ready') throw new Error(unknownState);
    const { store_id } = workspace;
    await reads.read({
      name: 'people',
      kind: 'people',
      fetch: (signal) => readPeople(store_id, signal),
      // Not wrapped in `keepIfPossible`: a backup whose list wasn't kept has to count as failed.
      keep: (list) => rememberPeople(list, store_id),
    });
  }

  // Reports failures in its result. The two jobs are judged apart, so a workspace of another store
  // gives `people: false` with `cashiers: true` and one error.
  async function backup(): Promise<RosterBackupResult> {
    try {
      reads.require();
    } catch (error) {
      return { complete: false, people: false, cashiers: false, error: errorMessage(error) };
    }
    const jobs = await Promise.allSettled([backupPeople(), cashiersRequest(readCashiers, { requireBackup: true })]);
    const [people, cashiers] = jobs.map(({ status }) => status === 'fulfilled');
    const errors = jobs.flatMap((job) => (job.status === 'rejected' ? [errorMessage(job.reason)] : []));
    // Counted from the copies as they stand now, so after a failed job the number may belong to an
    // earlier backup.
    const kept = cached('people');
    return {
      complete: errors.length === 0,
      people: people === true,
      cashiers: cashiers === true,
      ...(errors.length > 0 && { error: errors.join('；') }),
      people_count: (kept?.items.length ?? 0) + (kept?.legacy_pending.length ?? 0),
      cashier_count: cached('cashiers')?.items.length ?? 0,
    };
  }

  return {
    cached,
    savedAt,
    rememberPeople,
    rememberCashiers,
    rememberSetting,
    settingRequest,
    summaryRequest,
    cachedSummary,
    contextRequest,
    cashiersRequest,
    peopleApi,
    forget,
    invalidate,
    backup,
  };
}
