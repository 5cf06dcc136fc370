/*
 * Keeps one product under edit in step with the database. Opening makes a session that shows the
 * copy's state and starts a check; the check reads the latest product, compares it with the base,
 * and either puts it into the editor or stops in a phase where the user decides. Each change that
 * a check can't vouch for raises a revision, and a save compares revisions to learn whether the
 * last check still covers it. Nearly every step waits for something, so the session asks after
 * each wait whether it is still live and allowed.
 */
import type { CurrencyTest } from '../../core/current';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { ApiError, errorStatus } from '../../core/requests/error';
import { type ComparedField, differences, isToldFigure, localChanges, survivesReplacement } from './compare';
import type {
  BackupFirstOptions,
  BackupFirstPhase,
  BackupFirstPreview,
  BackupFirstProduct,
  EditorInputs,
  LatestProduct,
} from './services';

/**
 * One product that is edited from the phone's copy while the database is asked for its latest version. A save goes on
 * only when the last check covers what stands in the editor.
 */

const longestCheckMs = 15_000;
/** Another try can't help against these. */
const refusals = [401, 403, 404, 409];

interface AcceptOptions {
  same?: boolean;
  replace?: boolean;
  /** The user hasn't been asked. */
  automatic?: boolean;
}

const pick = (inputs: EditorInputs, isWanted: (name: string) => boolean): EditorInputs =>
  Object.fromEntries(Object.entries(inputs).filter(([name]) => isWanted(name)));

class EditingSession {
  readonly #scope: string;
  readonly #localOnly: boolean;
  #base: BackupFirstPreview['base'];
  /** The inputs as they stood before the user changed any. */
  #initial: EditorInputs;
  #phase: BackupFirstPhase = 'checking';
  #error = '';
  #latest: LatestProduct | null = null;
  #changes: ComparedField[] = [];
  #replaced: string[] = [];
  #overtaken: string[] = [];
  #stagingBlocked = false;
  #isEnded = false;

  /**
   * One controller for the whole session: ending it aborts whatever read is under way.
   */
  readonly #reading = new AbortController();
  #check: Promise<boolean> | null = null;
  #accepting: Promise<unknown> = Promise.resolve();

  /** Raised by each change that an earlier check can't vouch for. */
  #revision = 0;
  /** The same when the last check began, when the latest product was asked for, and when the accepted one was. */
  #checkedRevision = 0;
  #readRevision = 0;
  /**
   * Below every revision, so that nothing counts as verified before the first product is accepted.
   */
  #verifiedRevision = -1;
  #replacements = 0;

  constructor(
    private readonly options: BackupFirstOptions,
    readonly barcode: string,
    { base, localOnly }: BackupFirstPreview,
    private readonly isWanted: CurrencyTest = () => true,
  ) {
    this.#scope = options.scope();
    this.#base = base;
    this.#localOnly = localOnly;
    this.#initial = options.capture();
  }

  isLive(): boolean {
    const { options } = this;
    // The scope is compared with the one noted at the start, so a session doesn't outlive a change
    // of it, even with the same barcode on screen.
    return !this.#isEnded && this.#scope === options.scope() && options.current(this.barcode) && this.isWanted();
  }

  #mayGoOn = (): boolean => this.isLive() && this.options.allowed();

  end(): void {
    this.#isEnded = true;
    this.#reading.abort();
  }

  requireVerification(): void {
    this.#revision += 1;
  }

  check(): Promise<boolean> {
    if (!this.#mayGoOn()) return Promise.resolve(false);
    // Callers that come during a check share its promise and its one read. It is cleared at the
    // end, so the next call asks the database anew.
    this.#check ??= this.#readAndCompare().finally(() => {
      this.#check = null;
    });
    return this.#check;
  }

  /** What a running check has read may be older than what it must vouch for by now. */
  async checkAgain(): Promise<boolean> {
    const isAccepted = await this.check();
    // A joined check may have begun before the last change: begun at revision 0 with the revision
    // now at 1, it is followed by a second one.
    return this.#revision === this.#checkedRevision ? isAccepted : this.check();
  }

  async #readAndCompare(): Promise<boolean> {
    this.#checkedRevision = this.#revision;
    this.#enter('checking');
    try {
      const isAccepted = await this.#compareWithLatest();
      // The page looks for its connection anew, and nobody may edit from the copy until it has one.
      if (this.#phase === 'checking') throw new Error('连接刚刚变化，请重新核对');
      return isAccepted;
    } catch (error) {
      if (this.isLive()) {
        const message = error instanceof Error ? error.message : String(error);
        this.#enter(refusals.includes(errorStatus(error)) ? 'blocked' : 'failed', message);
      }
      return false;
    }
  }

  async #compareWithLatest(): Promise<boolean> {
    // Noted before the read. If the revision rises while the answer is on its way, the product is
    // accepted under the older number and a save must check again.
    const revision = this.#revision;
    const latest = await withinAnswerLimit((signal) => this.options.read(signal, this.barcode), longestCheckMs, {
      signal: this.#reading.signal,
      tooLate: '最新资料核对超时',
    });
    // A product that is being put in changes the base when it is done; comparing earlier would
    // measure against the old one.
    await this.#accepting;
    if (!this.#mayGoOn()) return false;
    this.#refuseOtherProduct(latest);
    this.#latest = latest;
    this.#readRevision = revision;
    this.#changes = differences(this.#base, latest.snapshot);
    return this.#decide(latest);
  }

  #refuseOtherProduct({ snapshot }: LatestProduct): void {
    // Barcode and gid must both fit: a barcode may by now belong to another product, whose values
    // must not get into this form. The 409 is among the refusals and so blocks the session.
    const isSame = String(snapshot.barcode) === this.barcode && Number(snapshot.gid) === Number(this.#base.gid);
    if (!isSame || !snapshot.updated_at) throw new ApiError(409, { message: '商品身份已变化，请重新查询' });
  }

  #decide({ details }: LatestProduct): boolean | Promise<boolean> {
    if (this.#localOnly) {
      this.#enter('local');
      return false;
    }
    if (this.options.autoReplaceChanges) {
      const isStale = this.#isStale();
      // A sale moves the stock of a product that nobody has changed: what is being typed still fits it.
      const replace = isStale || !this.#changes.every(isToldFigure);
      // Never a replacement, even when stale: with only a part told, everything typed goes back
      // over the new values.
      if (details.inventory_only) return this.accept({}, { automatic: true });
      // With nothing but told figures changed, replace is false here: the new figures are written
      // and typed inputs are kept.
      if (isStale || this.#changes.length > 0) return this.accept({}, { automatic: true, replace });
    } else if (this.#changes.length > 0) {
      this.#enter('changed');
      return false;
    }
    return this.accept({}, { automatic: true, same: true });
  }

  #isStale(): boolean {
    const { updated_at, editor_version } = this.#base;
    const { snapshot, details } = this.#latest ?? {};
    // Settles it before the versions are looked at; those count only when both sides have a whole
    // number.
    if (String(updated_at) !== String(snapshot?.updated_at)) return true;
    return (
      Number.isInteger(editor_version) && Number.isInteger(details?.version) && editor_version !== details?.version
    );
  }

  /** One after another: two at once would write into each other's values. */
  accept(choices: Record<string, string>, how: AcceptOptions = {}): Promise<boolean> {
    const accepted = this.#accepting.then(() => this.#accept(choices, how));
    // The queue swallows the error so that a failed acceptance doesn't stop the next one; the
    // caller still gets it through the promise returned.
    this.#accepting = accepted.catch(() => {});
    return accepted;
  }

  async #accept(choices: Record<string, string>, { same, replace, automatic }: AcceptOptions): Promise<boolean> {
    const latest = this.#latest;
    if (!latest || !this.#mayGoOn()) return false;
    if (this.#localOnly) {
      this.#enter('local');
      return false;
    }
    // Copied before the wait, like the changes below: they must belong to the product that is
    // being put in.
    const revision = this.#readRevision;
    const changes: readonly string[] = this.#changes;
    const typed = this.#localChanges();
    // Without replace, a typed value stays unless "latest" was chosen for it. With replace it must
    // also be a field that survives one.
    const mayStay = (name: string): boolean => choices[name] !== 'latest' && (!replace || survivesReplacement(name));
    const kept = pick(typed, mayStay);
    const captured = await this.options.apply(latest, kept, { same, replace, isCurrent: this.#mayGoOn });
    if (!this.#mayGoOn()) return false;
    // Has to come before the typed inputs are compared again: from here on "typed" means different
    // from what the database gave.
    this.#initial = this.#initialAfter(captured ?? this.options.capture(), kept, same ? {} : latest.snapshot);
    this.#base = { ...this.#base, ...latest.snapshot, editor_version: latest.details.version };
    this.#verifiedRevision = revision;
    this.#changes = [];
    // A save that was pressed earlier sees this number move and stops, since the user hasn't seen
    // the new values.
    if (replace) this.#replacements += 1;
    // Typed inputs that still differ from the new starting texts. If he typed 120 and the database
    // says 120 too, nothing was lost or overtaken.
    const given = Object.keys(this.#localChanges(typed)).filter((name) => !isToldFigure(name));
    const isNewer = (name: string): boolean => changes.includes(name) || this.#overtaken.includes(name);
    // Earlier names are looked up as well, because a later check finds no difference in them any
    // more and would otherwise drop the warning. An acceptance he made himself clears the list.
    this.#overtaken = automatic ? given.filter((name) => name in kept && isNewer(name)) : [];
    // What an earlier version took away is still missing, unless he has typed it again.
    const missing = this.#replaced.filter((name) => !(name in typed));
    this.#replaced = [...missing, ...(replace ? given.filter((name) => !(name in kept)) : [])];
    this.#enter('ready');
    return true;
  }

  /** What was typed and not written anew still counts as typed. */
  #initialAfter(captured: EditorInputs, kept: EditorInputs, written: object): EditorInputs {
    // For a kept field that wasn't written, the captured text is the typed one; taken as the
    // start, it would no longer count as a change. A written field starts at the new value: with
    // 110 typed over a new 120, the start is 120.
    const before = pick(this.#initial, (name) => name in kept && !Object.hasOwn(written, name));
    return { ...captured, ...before };
  }

  #localChanges(inputs = this.options.capture()): EditorInputs {
    return localChanges(this.#initial, inputs, this.options.sameInput);
  }

  async beforeSave(): Promise<boolean> {
    if (!this.#mayGoOn()) return false;
    if (this.#isRefusing()) {
      this.show();
      return false;
    }
    // The phone already holds an unsent change of this product, so the save needs no check.
    if (this.#localOnly) return true;
    const replacements = this.#replacements;
    // What must still be true after each wait for the save to go on: the right to edit, the same
    // values on screen, and no open question.
    const isSameAsPressed = (): boolean =>
      this.#mayGoOn() && replacements === this.#replacements && !this.#isRefusing();
    if (this.#check) {
      await this.#check;
      if (!isSameAsPressed()) return false;
    }
    // A check just waited for may already cover the save, which spares a second read.
    if (this.options.saveVerifiedVersion && this.#isVerified()) return true;
    await this.check();
    // A failed check has verified nothing, so the revision at which it began counts instead.
    // Raised from 1 to 2 meanwhile, it stops the save either way.
    const covered = this.#phase === 'failed' ? this.#checkedRevision : this.#verifiedRevision;
    if (!isSameAsPressed() || this.#revision !== covered) return false;
    if (this.#phase !== 'failed') return this.#phase === 'ready';
    // After a failed check the changes can only wait on the phone. Without canStage the result is
    // undefined, which doesn't block.
    this.#stagingBlocked = this.options.canStage?.(this.#localChanges()) === false;
    if (this.#stagingBlocked) this.show();
    return !this.#stagingBlocked;
  }

  #isRefusing(): boolean {
    return this.#phase === 'blocked' || this.#phase === 'changed';
  }

  #isVerified(): boolean {
    const { updated_at, editor_version = -1 } = this.#base;
    // A missing version becomes -1 and fails here, so a copy without one needs a check before its
    // first save.
    const hasVersion = Boolean(updated_at) && Number.isInteger(editor_version) && editor_version >= 0;
    return this.#phase === 'ready' && hasVersion && this.#revision === this.#verifiedRevision;
  }

  #enter(phase: BackupFirstPhase, error = ''): void {
    this.#phase = phase;
    this.#error = error;
    // Belongs to a single attempt to save, so each new phase clears it.
    this.#stagingBlocked = false;
    this.show();
  }

  show(): void {
    const isProblem = this.#phase === 'blocked' || this.#phase === 'failed';
    // A problem is shown even when editing isn't allowed at the moment, as that may be the very
    // cause of the failure.
    const isShown = isProblem ? this.isLive() : this.#mayGoOn();
    if (!isShown) return;
    const isAsked = this.#changes.length + this.#overtaken.length + this.#replaced.length > 0;
    // The form is read only when there are names to sort by what is typed.
    const typed = isAsked ? this.#localChanges() : {};
    this.options.show({
      phase: this.#phase,
      error: this.#error,
      base: this.#base,
      latest: this.#latest?.snapshot,
      changes: [...this.#changes],
      conflicts: this.#changes.filter((name) => name in typed),
      localOnly: this.#localOnly,
      partial: this.#latest?.details.inventory_only === true,
      stagingBlocked: this.#stagingBlocked,
      replaced: this.#replaced.filter((name) => !(name in typed)),
      overtaken: this.#overtaken.filter((name) => name in typed),
    });
  }
}

/** Products are edited one after another: the next one ends the session of the last. */
export function createBackupFirstProduct(options: BackupFirstOptions): BackupFirstProduct {
  let session: EditingSession | null = null;

  function reset(): void {
    // Whatever the old session still waits for finds it no longer live and changes nothing.
    session?.end();
    session = null;
    options.hide?.();
  }

  return {
    async open(value, { isCurrent = () => true } = {}) {
      const barcode = String(value);
      if (!options.allowed() || !isCurrent()) return false;
      const preview = await options.openBackup(barcode);
      // Without a copy to show, the session that was there before is left alone.
      if (!preview?.base) return false;
      // Closed or left for another product meanwhile, whose session must stay.
      if (!options.current(barcode)) return true;
      reset();
      session = new EditingSession(options, barcode, preview, isCurrent);
      // Not awaited: the copy can be edited at once, and the result arrives as a phase.
      void session.check();
      return true;
    },
    reset,
    requireVerification(barcode) {
      if (session?.barcode !== String(barcode) || !session.isLive()) return false;
      session.requireVerification();
      return true;
    },
    // The default stands for having no session; a session's own false is inside its promise and
    // stays false.
    beforeSave: async () => session?.beforeSave() ?? true,
    accept: async (choices = {}) => session?.accept(choices) ?? false,
    retry: async () => session?.checkAgain() ?? false,
    refresh: () => session?.show(),
    hasSession: () => session !== null,
  };
}
